/*
 * Builds one overlay when the module loads and reuses it for every shot. `showPreview` fills and
 * reveals it and `hidePreview` only takes the class away, so each call must set every field, or
 * the last shot's would remain.
 */
import { html } from '../../../../core/escape.ts';
import { heldSeconds } from '../../../../core/lengths.ts';
import { frameRatio } from '../drawing/index.ts';
import { applyGradeToEl, fitEffects } from '../grading/asInFilm.ts';
import { toThumbSrc } from '../media.ts';
import type { BoardShot } from '../state.ts';

/** The shot that plays, large over the board. Everything beneath can still be clicked. */

const preview = document.createElement('div');
preview.id = 'anim-preview';
preview.innerHTML = html`
  <div class="pv-frame">
    <div class="pv-img graded-still"><img alt=""><div></div></div>
    <p class="pv-empty">⊘ NO IMAGE FOR THIS SHOT</p>
    <footer><b class="pv-code"></b><p class="pv-desc"></p><span class="pv-meta"></span></footer>
  </div>`.toString();
document.body.append(preview);

const part = <T extends HTMLElement = HTMLElement>(name: string): T => preview.querySelector<T>(`.pv-${name}`)!;
/**
 * Taken by position: the picture has to stay the first child and the effects layer the second, as
 * the cast checks nothing.
 */
const [image, effects] = part('img').children as unknown as [HTMLImageElement, HTMLElement];
fitEffects(image);

export const hidePreview = (): void => preview.classList.remove('show');

export function showPreview(shot: BoardShot, position: number, count: number): void {
  const { src, code, desc, duration } = shot;
  preview.classList.add('show');
  preview.style.setProperty('--ratio', String(frameRatio()));
  part('img').hidden = !src;
  part('empty').hidden = Boolean(src);
  // Without a picture the old one stays loaded, but its box is hidden above.
  if (src) {
    image.src = toThumbSrc(shot);
    applyGradeToEl(image, effects, shot);
  }
  part('code').textContent = code || '—';
  part('desc').textContent = desc;
  // Uses the same `heldSeconds` as the player, so the figure matches the time the shot stays up.
  part('meta').textContent = `${position} / ${count} · ${heldSeconds(duration)}s`;
}
