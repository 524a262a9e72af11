/*
 * Plays the clips of the shown shots one at a time in an overlay and steps round through them.
 * playShotVideo opens the surface and voNav moves on; both end in show, which remembers the shot's
 * id, has play build a new video element with its sounds, and then fills the footer. endClip holds
 * what undoes the current clip, and leave what undoes the open surface. closeShotVideo runs both
 * and resets them, so a second call finds nothing left to undo.
 */
import { html } from '../../../../core/escape.ts';
import { isOwnSoundHeard } from '../../../../film/speech/ownSound.ts';
import { ic } from '../../common/icons.ts';
import { publish } from '../../common/operations.ts';
import { keepArrows, letGo } from '../../common/playing.ts';
import { addSheet, openSurface } from '../../common/surfaces.ts';
import { toast } from '../../common/toast.ts';
import { findShot } from '../lookups.ts';
import { toSrc, toThumbSrc } from '../media.ts';
import { KEYS } from '../keys/shortcutTable.ts';
import { shownShots } from '../shownShots.ts';
import type { BoardShot } from '../state.ts';
import { playAlong } from './soundtrack.ts';
import './soundOfCard.ts';

/** Clips one by one over the board, each with the sounds of its shot. */

const UNPLAYABLE =
  "⚠ This video can't be played here (codec not supported by the built-in player). The file is referenced at: ";

const viewer = addSheet('viewer clip-viewer', 'Video player', html`
  <div class="clip-box">
    <div class="clip-place"></div>
    <footer>
      <b></b><span></span><code></code>
      <button class="button quiet icon" title="Close [ESC]" data-click="closeShotVideo">✕</button>
    </footer>
  </div>
  <button class="viewer-step" title="Previous video (←)" data-click="voNav" data-a0="n:-1">${ic('chevron-left')}</button>
  <button class="viewer-step" title="Next video (→)" data-click="voNav" data-a0="n:1">${ic('chevron-right')}</button>`);
viewer.id = 'pq-video-overlay';
viewer.hidden = true;
viewer.dataset.click = 'closeShotVideo';
viewer.dataset.self = '';

const place = viewer.querySelector('.clip-place')!;
/**
 * Taken by position: the b, the span and the code of the footer. An element put before them would
 * shift all three.
 */
const [name, count, path] = viewer.querySelectorAll('footer > *');

let shownId = '';
/**
 * Undefined as long as the viewer is closed.
 */
let leave: (() => void) | undefined;
/**
 * Starts as a function that does nothing, so that play can call it before the first clip too.
 */
let endClip = (): void => undefined;

/**
 * Worked out at each call, because the shown shots and their clips can change while the viewer is
 * open.
 */
const clips = (): BoardShot[] => shownShots().filter(({ video }) => video);

/** Each clip has a player of its own: what an earlier one still reports reaches nobody. */
function play(shot: BoardShot): void {
  const { video: src, _cv, voAudio, audio } = shot;
  // Has to come before endClip is given its new value below; otherwise the sounds of the earlier
  // clip would play on with nothing left to stop them.
  endClip();
  const video = document.createElement('video');
  Object.assign(video, { controls: true, playsInline: true, muted: !isOwnSoundHeard(shot, () => voAudio.trim() !== ''), poster: toThumbSrc(shot) });
  video.addEventListener('error', () => {
    const words = document.createElement('p');
    words.textContent = UNPLAYABLE + src;
    video.replaceWith(words);
  });
  keepArrows(video);
  video.src = toSrc({ src, _cv });
  place.replaceChildren(video);
  const endSounds = playAlong(video, [voAudio, audio].filter((sound) => sound.trim()).map(toSrc));
  // If the error text has taken the video's place, remove has no effect, and the text stays until
  // the next clip replaces it.
  endClip = () => {
    endSounds();
    video.remove();
    letGo(video);
  };
  // Where the page may not play by itself, the user does.
  video.play().catch(() => undefined);
}

function show(shot: BoardShot): void {
  shownId = shot.id;
  play(shot);
  const others = clips();
  // A shot that is not among the shown ones gives -1 + 1 = 0, and the counter stays blank. The
  // second of five reads "2 / 5".
  const number = others.findIndex(({ id }) => id === shownId) + 1;
  const isOnlyOne = others.length < 2;
  name!.textContent = shot.code || 'VIDEO';
  count!.textContent = isOnlyOne || !number ? '' : `${number} / ${others.length}`;
  path!.textContent = shot.video;
  for (const arrow of viewer.querySelectorAll<HTMLElement>('.viewer-step')) arrow.hidden = isOnlyOne;
}

function playShotVideo(shotId: string): void {
  const shot = findShot(shotId);
  if (!shot?.video) return toast('No video on this shot');
  viewer.hidden = false;
  // Another clip may be started while the viewer is open. The surface is then kept, as a second
  // one would overwrite the function that closes the first.
  leave ??= openSurface({ element: viewer, onEscape: closeShotVideo, keys: KEYS.clip });
  show(shot);
}

function voNav(direction: 1 | -1): void {
  const others = clips();
  const number = others.findIndex(({ id }) => id === shownId);
  // Wraps at both ends. With three clips, next from index 2 gives 3 % 3 = 0; previous from index 0
  // gives -1, which at() reads as the last. A shot that is no longer listed counts as index 0.
  if (others.length > 1) show(others.at((Math.max(0, number) + direction) % others.length)!);
}

function closeShotVideo(): void {
  endClip();
  endClip = () => undefined;
  viewer.hidden = true;
  leave?.();
  leave = undefined;
}

publish({ playShotVideo, voNav, closeShotVideo });
