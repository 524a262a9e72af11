/*
 * Turns a shot into the piece that shows it as a card. `contentOf` gathers what the card depends
 * on from the shot, the project and the board; `renderCard` makes the look from that and puts off
 * the markup until it is asked for. `cardMarkup` then assembles it from smaller functions: `media`
 * for the picture with its tags, `picture` for the grade around it, `ungraded` for the still or
 * clip itself. Anything new that a card shows has to pass through `contentOf`, or a change in it
 * will not alter the look.
 */
import { compactHtml as html, escapeMarkup, markup, type Markup } from '../../../../core/escape.ts';
import { hundredths } from '../../../../core/rounding.ts';
import { asText, cutText, safeColour } from '../../../../core/values.ts';
import { taggedCast } from '../../../../film/cast/presence.ts';
import { endFrameOf } from '../../../../film/endFrame.ts';
import { USUAL_SECONDS } from '../../../../core/lengths.ts';
import { shotTypeOf } from '../../../../film/shots/shotChoices.ts';
import type { IconName } from '../../common/iconDrawings.ts';
import '../../common/icons.ts';
import { drawnGrade } from '../grading/preview.ts';
import { toCardSrc, toSrc } from '../media.ts';
import { board, openProject, type BoardShot } from '../state.ts';
import { badgeTextFor } from './numbering.ts';
import type { Piece } from './pieces.ts';

/**
 * Cuts the description for the card; a longer one is shortened before it becomes part of the look,
 * so edits beyond the cut do not count as a change.
 */
const LONGEST_TEXT = 300;
/** Shorter codes fit on every card. */
const ROOM_FOR_CODE = 9;

/** Everything a card shows but its thumbnail. Its markup is made from nothing else, so an unchanged card need not be drawn again. */
type Content = ReturnType<typeof contentOf> & Pick<BoardShot, '_thumb'>;

/**
 * The result is compared as JSON, so it should hold plain values: a Map or a function in it would
 * not show its changes.
 */
function contentOf(shot: BoardShot, anchors: ReadonlyMap<string, string>) {
  const { id, type, status, title, duration, src, video, _cv } = shot;
  // Only a shot with both has something to switch between. One that has just a clip never plays
  // inside the card and gets the play button instead.
  const hasBoth = Boolean(src && video);
  // A duration above zero is rounded but shown as at least 0.01, so a tiny one does not turn into
  // 0; zero, negative or missing ones fall back to `USUAL_SECONDS`. The last frame and the grade
  // count only where there is a still to go with them.
  return {
    id, type, status, title, src, video, _cv, hasBoth,
    camera: shotTypeOf(shot),
    badge: badgeTextFor(shot),
    desc: cutText(shot.desc, LONGEST_TEXT),
    seconds: duration > 0 ? Math.max(0.01, hundredths(duration)) : USUAL_SECONDS,
    playsClip: hasBoth && board.videoShown.has(id),
    lastFrame: src && endFrameOf(shot),
    cast: taggedCast(openProject(), shot).map(({ name, color }) => ({ name, colour: safeColour(color, 'currentcolor') })),
    anchor: anchors.get(shot.insertAfter ?? '') ?? '',
    hasNotes: asText(shot.notes).trim() !== '',
    hasAudio: Boolean(shot.audio),
    grade: src ? drawnGrade(shot) : null,
  };
}

/**
 * With `hidden` set, the button waits unseen beside a picture as its replacement; without it, the
 * button is all there is to see.
 */
const missing = (id: string, word: string, picks = 'pickImg', hidden = false): Markup => html`
  <button class="thumb-miss glyph i-image" title="Choose image" data-click="${picks}" data-a0="s:${id}" ${hidden && html`hidden`}>${word}</button>`;

/** A picture with its full-size address to fall back on, and what stands in its place when that fails as well. */
const still = (id: string, name: string, address: string, master: string, picks?: string): Markup => html`
  <img class="${name}" ${address && html`src="${address}"`} data-master="${master}" data-error="imgErr" data-a0="@t" width="288" height="162"
    alt="" draggable="false" loading="lazy" decoding="async" fetchpriority="low">
  ${missing(id, 'FEHLT', picks, true)}`;

/**
 * Tries the cases in a fixed order: the playing clip, no still at all, a single still, and last
 * the first and last frame side by side.
 */
function ungraded(shot: Content): Markup {
  const { id, playsClip, video, _cv } = shot;
  // Also serves as the poster of the clip, so the card has a picture before the clip can play.
  const thumb = toCardSrc(shot);
  if (playsClip) {
    return html`
      <video class="card-video" src="${toSrc({ src: video, _cv })}" poster="${thumb}" controls autoplay loop muted playsinline
        data-click="" data-stop data-error="imgErr" data-a0="@t"></video>
      <span class="thumb-miss glyph i-film" hidden>CAN’T PLAY THIS CLIP</span>`;
  }
  const master = toSrc(shot);
  if (!master) return missing(id, 'ADD IMAGE');
  // The last frame has no thumbnail of its own here, so its full address stands for both, and a
  // click on its replacement picks a last frame, not a new still.
  const lastFrame = toSrc({ src: shot.lastFrame, _cv: shot._cv });
  if (!lastFrame) return still(id, 'card-thumb', thumb, master);
  return html`
    <div class="card-thumb fl-split">${still(id, '', thumb, master)}${still(id, '', lastFrame, lastFrame, 'pickLastFrame')}</div>`;
}

function picture(shot: Content): Markup {
  // A shot without a still has null as its grade and takes both defaults.
  const { filter = 'none', effects = '' } = shot.grade ?? {};
  const plain = ungraded(shot);
  // Without a filter and effects no wrapper is added. The effects are put in as finished markup,
  // not as text to be escaped.
  return filter === 'none' && !effects ? plain : html`<div class="graded" style="--filter:${filter}">${plain}${markup(effects)}</div>`;
}

/**
 * Both buttons are always there, and `on` marks the one that matches what the card shows now.
 */
const clipSwitch = ({ id, playsClip }: Content): Markup => html`
  <span class="clip-switch">
    <button class="glyph i-image ${!playsClip && 'on'}" title="Show the still image"
      data-click="showShotImage" data-stop data-a0="s:${id}"></button>
    <button class="glyph i-film ${playsClip && 'on'}" title="Play the video clip here"
      data-click="showShotVideo" data-stop data-a0="s:${id}"></button>
  </span>`;

const media = (shot: Content): Markup => html`
  <div class="card-media">
    ${picture(shot)}
    <span class="tags">
      ${shot.anchor && html`<b data-tip="Film order: plays right after main shot ${shot.anchor}">↪ ${shot.anchor}</b>`}
      <b data-tip="Duration: ${shot.seconds}s">${shot.seconds}s</b>
    </span>
    ${shot.hasAudio && html`<button class="card-audio" title="Play / stop this shot's audio" aria-label="Play audio"
      data-click="toggleShotAudio" data-stop data-a0="s:${shot.id}" data-a1="@t">♪</button>`}
    <span class="corner">
      ${shot.lastFrame && html`<b data-tip="First + last frame — the video morphs from the left frame to the right">F·L</b>`}
      ${shot.hasBoth && clipSwitch(shot)}
    </span>
  </div>`;

/**
 * The null character marks the place of the shot's id. It lets the controls be built and split
 * once for all cards, after which each card only has to join the parts.
 */
const control = (icon: IconName, tip: string, calls: string, name: string, more?: Markup): Markup => html`
  <button class="cbtn glyph i-${icon} ${name}" title="${tip}" data-click="${calls}" data-stop data-a0="s:\0" ${more}></button>`;

/** All controls of a card, cut where the shot's id belongs. The `overflow` ones give way to the menu on narrow cards. */
const CONTROLS = html`<div class="controls">
  ${control('refresh', 'Generate AI Image [⟳]', 'openSingleImageGen', 'cbtn-ai')}
  ${control('film', 'Generate AI Video (Seedance 2.0)', 'openSingleVideoGen', 'cbtn-vid')}
  ${control('palette', 'Draw / paint over image', 'openDrawingMode', 'overflow')}
  ${control('box', '3D Scene Editor', 'openSceneEditor', 'overflow')}
  ${control('copy', 'Duplicate to other layer', 'showDuplicateMenu', 'overflow', html`data-a1="@t"`)}
  ${control('pencil', 'Edit shot', 'editShot', 'overflow')}
  ${control('x', 'Delete', 'deleteShot', 'overflow danger')}
  <button class="cbtn glyph i-more more" title="More actions" data-click="openShotMenuAt" data-stop data-a0="@t" data-a1="s:\0"></button>
</div>`.toString().split('\0');

/**
 * Joining fills the id into every gap of `CONTROLS`: eight gaps make nine parts. The id is escaped
 * by hand there, because the joined string goes in as finished markup.
 */
function cardMarkup(shot: Content): string {
  const { id, title, desc, badge, cast, camera, seconds } = shot;
  // Selection is read from the board when the markup is made and is not part of the look, so
  // selecting a shot alone does not call for a new card.
  const isSelected = board.selection.has(id);
  // A card with a clip is either `plays` or `playable`, and one without has neither class. A badge
  // of ten characters counts as long and repeats its text as a tip, while one of nine does not.
  // With a title, the description moves into the tip of the heading; without one, it is the
  // heading.
  return html`<article class="card t-${shot.type} ${isSelected && 'selected'} ${shot.video && (shot.playsClip ? 'plays' : 'playable')}" data-sid="${id}" data-duration="${seconds}s" style="--seconds:${seconds}"
    data-a0="@e" data-a1="s:${id}" data-a2="@t" data-click="handleCardClick" data-drop="handleShotAudioDrop"
    data-dragover="handleShotDragOver" data-dragover-a0="@e" data-dragover-a1="@t"
    data-dragleave="handleShotDragLeave" data-dragleave-a0="@e" data-dragleave-a1="@t"
    data-dblclick="handleCardDblClick">
    <input type="checkbox" class="card-pick" title="Select / deselect shot" aria-label="Select shot" draggable="false"
      data-click="toggleSelectShot" data-pointerdown="" data-stop data-a0="s:${id}" ${isSelected && html`checked`}>
    ${badge.length > ROOM_FOR_CODE ? html`<span class="badge long" data-tip="${badge}">${badge}</span>` : html`<span class="badge">${badge}</span>`}
    <span class="status st-${shot.status}" data-tip="Status: ${shot.status.toUpperCase()}">${shot.status}</span>
    ${cast.length > 0 && html`<span class="cast">${cast.map(
      ({ name, colour }) => html`<i class="char-chip" style="--colour:${colour}" title="${name}"></i>`,
    )}</span>`}
    ${media(shot)}
    ${shot.video && !shot.playsClip && html`<button class="play" title="Play video fullscreen" aria-label="Play video"
      data-click="playShotVideo" data-stop data-a0="s:${id}"></button>`}
    <span class="card-code">${camera && html`<b data-tip="Shot type: ${camera}">${camera}</b>`}</span>
    <p class="card-heading ${title && 'has-title'}" ${title && html`data-tip="${desc}"`}>${title || desc}</p>
    <div class="card-actions">
      ${shot.hasNotes && html`<b class="note-mark glyph i-doc" data-tip="Notes attached"></b>`}
      ${markup(CONTROLS.join(escapeMarkup(id)))}
    </div>
  </article>`.toString();
}

/** A shot's card; what is selected is marked on the card itself. */
export function renderCard(shot: BoardShot, anchors: ReadonlyMap<string, string>): Piece {
  // Taken now, while the markup may be made later or not at all; the card is then drawn from the
  // same content that its look was made from.
  const content = contentOf(shot, anchors);
  // Cards get their thumbnails in place when these are ready.
  return { key: cardKey(shot.id), look: JSON.stringify(content), markup: () => cardMarkup({ ...content, _thumb: shot._thumb }) };
}

/**
 * The one place where the key of a card is formed. Code that looks for a card on the board by its
 * shot must use it too, or it will not find the element.
 */
export const cardKey = (shotId: string): string => `card ${shotId}`;
