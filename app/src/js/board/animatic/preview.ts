import { html } from '../../../../core/escape.ts';
import { heldSeconds } from '../../../../film/lengths.ts';
import { findOperation } from '../../common/operations.ts';
import { frameRatio } from '../drawing/index.ts';
import { toThumbSrc } from '../media.ts';
import type { BoardShot } from '../state.ts';

/** The shot that plays, large over the board. Everything beneath can still be clicked. */

const preview = document.createElement('div');
preview.id = 'anim-preview';
preview.innerHTML = html`
  <div class="pv-frame">
    <img class="pv-img" alt="">
    <p class="pv-empty">⊘ NO IMAGE FOR THIS SHOT</p>
    <div class="pv-grade-fx"></div>
    <footer><b class="pv-code"></b><p class="pv-desc"></p><span class="pv-meta"></span></footer>
  </div>`.toString();
document.body.append(preview);

const part = <T extends HTMLElement = HTMLElement>(name: string): T => preview.querySelector<T>(`.pv-${name}`)!;
const image = part<HTMLImageElement>('img');

export const hidePreview = (): void => preview.classList.remove('show');

export function showPreview(shot: BoardShot, position: number, count: number): void {
  const { src, code, desc, duration } = shot;
  preview.classList.add('show');
  preview.style.setProperty('--ratio', String(frameRatio()));
  image.hidden = !src;
  part('empty').hidden = Boolean(src);
  if (src) {
    image.src = toThumbSrc(shot);
    findOperation('applyGradeToEl')?.(image, part('grade-fx'), shot);
  } else {
    image.style.filter = 'none';
    part('grade-fx').replaceChildren();
  }
  part('code').textContent = code || '—';
  part('desc').textContent = desc;
  part('meta').textContent = `${position} / ${count} · ${heldSeconds(duration)}s`;
}
