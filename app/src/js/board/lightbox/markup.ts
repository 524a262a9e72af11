/*
 * Holds the viewer's fixed frame and the two templates for a shot's name and details. The frame is
 * built once with empty places, whose ids and classes the viewer's code looks up to fill them, so
 * both have to change together.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import { ic } from '../../common/icons.ts';
import type { BoardShot } from '../state.ts';

/**
 * The direction is added to an index by lightboxNav, so it has to arrive there as a number.
 */
const step = (direction: 1 | -1, icon: Markup, title: string): Markup => html`
  <button class="viewer-step" title="${title}" data-click="lightboxNav" data-a0="n:${direction}">${icon}</button>`;

/** The viewer without a shot. The arrows come last, so that the Tab key goes round among its buttons. */
export const LIGHTBOX = html`
  <header>
    <span id="lb-count"></span>
    <h2 id="lb-name"></h2>
    <div>
      <button class="button quiet" data-click="exportLightboxShot" data-a0="@t" title="Save this shot as PNG / JPG">⬇ PNG</button>
      <button class="button quiet" id="lb-video" data-click="exportLightboxVideo" data-a0="@t" title="Save this shot's video (MP4)">⬇ VIDEO</button>
      <button class="button quiet" data-click="closeLightbox" title="Close [ESC]">✕ CLOSE</button>
    </div>
  </header>
  <div class="lb-area">
    <div class="lb-picture"></div>
    <p class="lb-missing" role="status"></p>
    <b class="lb-tag" id="lb-has-audio">♪ AUDIO</b>
    <b class="lb-tag" id="lb-zoom" role="status"></b>
  </div>
  <footer>
    <div id="lb-words"></div>
    <p id="lb-desc"></p>
    <audio id="lb-audio" controls preload="metadata"></audio>
  </footer>
  ${step(-1, ic('chevron-left'), 'Previous (←)')}${step(1, ic('chevron-right'), 'Next (→)')}`;

/**
 * Empty pieces leave no separator behind: code "A1" and title "Rain" give "A1 · Rain", and number
 * "7" alone gives "7".
 */
export const nameOf = ({ code, num = '', title }: BoardShot): string => [code || num, title].filter(Boolean).join(' · ');

/**
 * The number stands in for a missing title only when there is no code. A shot with just number "7"
 * shows it in both lines, while code "A1" without a title leaves the heading empty.
 */
export const words = ({ code, num = '', title, model, status, type, src }: BoardShot): Markup => html`
  <p>${code || num}</p>
  <h3>${title || (code ? '' : num)}</h3>
  <p class="lb-meta">${model && html`<span>◇ ${model}</span>`}<span>● ${status.toUpperCase()}</span>
    <span>▢ ${type.toUpperCase()}</span><span title="${src}">${src}</span></p>`;
