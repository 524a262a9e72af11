/*
 * Shows the reference pictures of one character in a single viewer, which is built on loading and
 * then only hidden and shown. It remembers whose pictures are open and at which position, but
 * reads the list from the project each time, so changes to the cast show at the next step or
 * render. `leave` is set exactly while the viewer is open.
 */
import { html } from '../../../../core/escape.ts';
import { ic } from '../../common/icons.ts';
import { publish } from '../../common/operations.ts';
import { addSheet, openSurface } from '../../common/surfaces.ts';
import { afterRender } from '../drawing/index.ts';
import { toSrc } from '../media.ts';
import { KEYS } from '../keys/shortcutTable.ts';
import { openProject } from '../state.ts';

/** The pictures of somebody of the cast one by one, as large as the window. A click anywhere closes them. */

const viewer = addSheet('viewer cast-viewer', 'Reference images', html`
  <img alt="">
  <p role="status"></p>
  <button class="viewer-step" title="Previous (←)" data-tip="Previous (←)" aria-label="Previous reference" data-click="charRefNav" data-stop data-a0="n:-1">${ic('chevron-left')}</button>
  <button class="viewer-step" title="Next (→)" data-tip="Next (→)" aria-label="Next reference" data-click="charRefNav" data-stop data-a0="n:1">${ic('chevron-right')}</button>`);
viewer.hidden = true;
viewer.dataset.click = 'closeCharRefPreview';

const image = viewer.querySelector('img')!;
const count = viewer.querySelector('p')!;

let shownId = '';
let index = 0;
let leave: (() => void) | undefined;

/**
 * Empty for somebody who has been deleted, which makes show close the viewer.
 */
const references = (): readonly string[] => openProject().characters.find(({ id }) => id === shownId)?.references ?? [];

function show(): void {
  const all = references();
  const path = all[index];
  // The picture at this position may have been removed while it was open.
  if (!path) return closeCharRefPreview();
  const address = toSrc(path);
  // The attribute is compared because the `src` property gives back the resolved address. Setting
  // it only on a change spares a reload at every render.
  if (image.getAttribute('src') !== address) image.src = address;
  count.textContent = `${index + 1} / ${all.length}`;
  for (const control of [count, ...viewer.querySelectorAll('button')]) control.hidden = all.length < 2;
}

function charRefPreview(id: string, wanted: number): void {
  shownId = id;
  const all = references();
  if (!all.length) return;
  // A position that no longer exists falls back to the first picture.
  index = all[wanted] ? wanted : 0;
  viewer.hidden = false;
  // Opening another picture while the viewer is open keeps the surface it has; a second one would
  // overwrite the only way to leave the first.
  leave ??= openSurface({ element: viewer, onEscape: closeCharRefPreview, keys: KEYS.castPictures });
  show();
}

function charRefNav(step: number): void {
  const { length } = references();
  if (length < 2) return;
  // The length is added because a remainder keeps its minus sign in JavaScript: from the first of
  // 3, a step back gives (0 - 1 + 3) % 3 = 2, the last.
  index = (index + step + length) % length;
  show();
}

function closeCharRefPreview(): void {
  viewer.hidden = true;
  image.removeAttribute('src');
  leave?.();
  // Lets the next opening register anew, and stops the hook below from drawing a closed viewer.
  leave = undefined;
}

afterRender(() => leave && show());

publish({ charRefPreview, charRefNav, closeCharRefPreview });
