/*
 * Keeps one hidden viewer sheet on the page and fills it with a shot's still, words, sound and
 * place among the shown shots. Opening and stepping both end in the same drawing function, which
 * hands the picture itself to picturePlace and gets steps, clicks beside the picture and loading
 * failures back as callbacks. Two variables are shared: the id of the shot on view, and the
 * function that leaves the surface, which is set only while the viewer is open. A later render of
 * the board draws the same shot again or closes the viewer.
 */
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { keepArrows } from '../../common/playing.ts';
import { addSheet, openSurface } from '../../common/surfaces.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { afterRender } from '../drawing/index.ts';
import { findShot } from '../lookups.ts';
import { toSrc } from '../media.ts';
import { exportShotImage, exportShotVideo } from '../copies/saveCopies.ts';
import { KEYS } from '../keys/shortcutTable.ts';
import { shownShots } from '../shownShots.ts';
import type { BoardShot } from '../state.ts';
import { LIGHTBOX, nameOf, words } from './markup.ts';
import { picturePlace } from './picture.ts';

/** Stills one by one, as large as the window. */

const lightbox = addSheet('viewer', 'Image', LIGHTBOX);
lightbox.id = 'lightbox';
lightbox.hidden = true;
lightbox.setAttribute('aria-labelledby', 'lb-name');

const part = (selector: string): HTMLElement => lightbox.querySelector(selector)!;
const player = byId<HTMLAudioElement>('lb-audio');
keepArrows(player);

/**
 * Keeps its value after closing, so it does not tell whether the viewer is open; leave does.
 */
let shownId = '';
let leave: (() => void) | undefined;

const picture = picturePlace({
  area: part('.lb-area'),
  frame: part('.lb-picture'),
  tellZoom: (text) => (byId('lb-zoom').textContent = text),
  onMissing: (isMissing) => {
    part('.lb-picture').classList.toggle('missing', isMissing);
    part('.lb-missing').textContent = isMissing ? `⚠ IMAGE NOT FOUND — ${findShot(shownId)?.src}` : '';
  },
  onStep: lightboxNav,
  onLeave: closeLightbox,
});

function showSound(path: string): void {
  const address = toSrc(path);
  byId('lb-has-audio').hidden = player.hidden = !address;
  // Compares the attribute, since the src property would give a resolved address. An unchanged
  // sound is left alone, so a render does not interrupt it.
  if ((player.getAttribute('src') ?? '') === address) return;
  // Taking away the attribute alone would not stop a sound that is already playing.
  player.pause();
  if (address) player.src = address;
  else player.removeAttribute('src');
}

function show(shot: BoardShot): void {
  shownId = shot.id;
  picture.show(shot);
  const shots = shownShots();
  // A shot that is not among the shown ones gives -1 + 1 = 0, and the count stays blank. The third
  // of twelve reads "3 / 12".
  const place = shots.findIndex(({ id }) => id === shownId) + 1;
  byId('lb-count').textContent = place ? `${place} / ${shots.length}` : '';
  byId('lb-name').textContent = nameOf(shot);
  byId('lb-words').innerHTML = words(shot).toString();
  byId('lb-desc').textContent = shot.desc;
  byId('lb-video').hidden = !shot.video;
  showSound(shot.audio);
}

export function openLightbox(shotId: string): void {
  const shot = findShot(shotId);
  if (!shot) return;
  if (!shot.src) return toast('NO IMAGE');
  lightbox.hidden = false;
  // Called again while open, this keeps the surface it has and only changes the shot.
  leave ??= openSurface({ element: lightbox, onEscape: closeLightbox, keys: KEYS.lightbox });
  show(shot);
}

/** Goes to the next still, or the one before, round both ends. */
function lightboxNav(direction: 1 | -1): void {
  const stills = shownShots().filter(({ id, src }) => src || id === shownId);
  const place = stills.findIndex(({ id }) => id === shownId);
  // With five stills, the last goes to 5 % 5 = 0, the first; back from the first gives -1, which
  // at() reads as the last.
  if (place >= 0) show(stills.at((place + direction) % stills.length)!);
}

function closeLightbox(): void {
  if (!leave) return;
  lightbox.hidden = true;
  leave();
  leave = undefined;
  showSound('');
  picture.clear();
}

// A batch or the assistant may give the shot a new still, or take the shot away.
afterRender(() => {
  if (!leave) return;
  const shot = findShot(shownId);
  if (shot?.src) show(shot);
  else closeLightbox();
});

const BUSY = '⏳ SAVING…';

publish({
  openLightbox,
  lightboxNav,
  closeLightbox,
  exportLightboxShot: (button: HTMLButtonElement) => working(button, BUSY, exportShotImage(shownId)),
  exportLightboxVideo: (button: HTMLButtonElement) => working(button, BUSY, exportShotVideo(shownId)),
});
