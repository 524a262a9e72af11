import { heldSeconds } from '../../../../core/lengths.ts';
import { publish } from '../../common/operations.ts';
import { letGo } from '../../common/playing.ts';
import { isCovered } from '../../common/surfaces.ts';
import { toast } from '../../common/toast.ts';
import { afterRender, cardOf } from '../drawing/index.ts';
import { toSrc } from '../media.ts';
import { filmReplaced } from '../persistence/disk.ts';
import { board, type BoardShot } from '../state.ts';
import { chooseScope, chosenScope, offerScopes, showPlaying, showPosition, showSeconds } from './bar.ts';
import { hidePreview, showPreview } from './preview.ts';
import { ALL, MAIN_LINE, shotsInScope } from './scope.ts';
import './video/index.ts';

/** The board played as a film of its stills, each as long as its shot, with the sound that is attached to it. */

let shots: BoardShot[] = [];
let index = 0;
/** Seconds into the shot, while nothing plays. */
let position = 0;
/** When the shot that plays would have begun without a pause, and the next look at the clock. */
let running: { since: number; frame: number } | undefined;
let sound: HTMLAudioElement | undefined;

const now = (): number => performance.now() / 1000;
const held = (): number => heldSeconds(shots[index]?.duration);

function readShots(): void {
  shots = board.project ? shotsInScope(board.project.acts, chosenScope()) : [];
}

function silence(): void {
  if (sound) letGo(sound);
  sound = undefined;
}

let marked: { shotId: string; card?: Element } | undefined;

function mark(shotId: string | undefined): void {
  marked?.card?.classList.remove('anim-active');
  marked = shotId === undefined ? undefined : { shotId, card: cardOf(shotId) };
  marked?.card?.classList.add('anim-active');
}

function highlight(shot: BoardShot | undefined, behavior: ScrollBehavior): void {
  mark(shot?.id);
  marked?.card?.scrollIntoView({ behavior, block: 'nearest', inline: 'center' });
}

function playShot(at: number, from: number): void {
  // What was edited meanwhile counts from here on.
  readShots();
  const shot = shots[at];
  if (!shot) return animaticReset();
  index = at;
  // The user may scroll at the same time.
  highlight(shot, 'instant');
  showPosition(shots, index, from);
  showPreview(shot, index + 1, shots.length);
  silence();
  if (shot.audio) {
    sound = new Audio(toSrc(shot.audio));
    sound.currentTime = from;
    // A sound that can't be played keeps no picture back.
    sound.play().catch(() => undefined);
  }
  running = { since: now() - from, frame: requestAnimationFrame(follow) };
}

/** Where the film goes on, whatever came or went before the shot that has just played. */
function next(): number {
  const played = shots[index]!.id;
  readShots();
  const at = shots.findIndex(({ id }) => id === played);
  return at < 0 ? index : at + 1;
}

function follow(): void {
  if (!running) return;
  // The bar can't be reached then.
  if (isCovered()) return animaticPause();
  // A card that was drawn anew has lost its highlight.
  if (!marked?.card?.isConnected) mark(marked?.shotId);
  const seconds = now() - running.since;
  showSeconds(seconds);
  if (seconds < held()) running.frame = requestAnimationFrame(follow);
  else playShot(next(), 0);
}

function animaticPlay(): void {
  readShots();
  if (!shots.length) return toast('No shots to play in this scope');
  showPlaying(true);
  const from = position;
  position = 0;
  playShot(shots[index] ? index : 0, from);
}

function animaticPause(): void {
  if (!running) return;
  position = Math.min(held(), Math.max(0, now() - running.since));
  cancelAnimationFrame(running.frame);
  running = undefined;
  sound?.pause();
  showPlaying(false);
  hidePreview();
}

function showStill(): void {
  readShots();
  index = Math.max(0, Math.min(index, shots.length - 1));
  showPosition(shots, index, position);
}

/** Stands still at the beginning of a shot. */
function standAt(at: number): void {
  animaticPause();
  silence();
  position = 0;
  index = at;
  showStill();
}

function animaticReset(): void {
  standAt(0);
  highlight(undefined, 'instant');
}

function animaticNext(): void {
  standAt(index + 1);
  highlight(shots[index], 'smooth');
}

function animaticJumpTo(shotId: string): void {
  readShots();
  const at = shots.findIndex(({ id }) => id === shotId);
  if (at < 0) return;
  const wasPlaying = Boolean(running);
  standAt(at);
  highlight(shots[at], 'smooth');
  if (wasPlaying) animaticPlay();
}

function animaticScrub(value: string): void {
  const seconds = Number(value);
  showSeconds(seconds);
  if (!running) position = seconds;
  else {
    running.since = now() - seconds;
    if (sound) sound.currentTime = seconds;
    // Once it has come to its end, it goes on only when told, and behind that it would begin anew.
    if (sound?.paused && seconds < sound.duration) sound.play().catch(() => undefined);
  }
}

function playScope(what: 'act' | 'layer', value: string): void {
  chooseScope(what, value);
  animaticReset();
}

afterRender(() => {
  mark(marked?.shotId);
  if (board.view !== 'timeline') return;
  offerScopes();
  if (!running) showStill();
});
filmReplaced.follow(animaticReset);

publish({
  animaticReset, animaticNext, animaticJumpTo, animaticScrub,
  animaticToggle: () => (running ? animaticPause() : animaticPlay()),
  playAct: (act: string) => playScope('act', act || ALL),
  playLayer: (layer: string) => playScope('layer', layer || MAIN_LINE),
});
