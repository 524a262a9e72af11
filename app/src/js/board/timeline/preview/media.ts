import { letGo } from '../../../common/playing.ts';
import { connect, type Bus } from './sound.ts';

/** Players that follow a clock. */

/** Less than that is made up by running a little faster or slower, the more the further off. */
const FAR = 0.35;
const NEAR = 0.02;
const MOST_HASTE = 0.15;
const SETTLING_MS = 350;
/** Exactly where a frame begins, rounding would decide between it and the one before. */
const INTO_FRAME = 0.01;

export type Player<Media extends HTMLMediaElement = HTMLMediaElement> = {
  readonly element: Media;
  readonly address: string;
  /** Stands still at a time of its file. */
  show(time: number): void;
  /** Runs through its file from that time on. */
  run(time: number, pace: number, volume: number): void;
  isReady(): boolean;
  isBroken(): boolean;
  end(): void;
};

export function playerOf<Media extends HTMLMediaElement>(element: Media, address: string, bus: Bus): Player<Media> {
  let begunAt = 0;
  let isBroken = false;
  let wanted: number | undefined;
  let setVolume: ((volume: number) => void) | undefined;
  element.preload = 'auto';
  element.preservesPitch = true;
  element.addEventListener('error', () => (isBroken = true));
  element.src = address;

  /** A second search before the first has found its frame would never show any. */
  function seek(time: number): void {
    const last = (element.duration || Infinity) - 0.03;
    const at = Math.max(0, Math.min(time, last));
    if (element.seeking || element.readyState === 0) wanted = time;
    else if (Math.abs(element.currentTime - at) > 0.004) element.currentTime = at;
  }
  const goOn = (): void => {
    const time = wanted;
    wanted = undefined;
    if (time !== undefined) seek(time);
  };
  element.addEventListener('seeked', goOn);
  element.addEventListener('loadedmetadata', goOn);

  return {
    element,
    address,
    isReady: () => isBroken || (element.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA && !element.seeking),
    isBroken: () => isBroken,
    show(time) {
      if (!element.paused) element.pause();
      setVolume?.(0);
      seek(time + INTO_FRAME);
    },
    run(time, pace, volume) {
      if (isBroken) return;
      if (pace < 0.06 || time >= (element.duration || Infinity)) return this.show(time);
      setVolume ??= connect(element, bus);
      setVolume(volume);
      if (element.paused) {
        if (Math.abs(element.currentTime - time) > FAR) seek(time);
        begunAt = performance.now();
        element.playbackRate = Math.min(16, pace);
        element.play().catch(() => undefined);
        return;
      }
      // Whatever has just begun to play is a little late, and catches up by itself.
      if (element.seeking || performance.now() - begunAt < SETTLING_MS) return;
      const late = time - element.currentTime;
      if (Math.abs(late) > FAR * Math.max(1, pace)) {
        begunAt = performance.now();
        return seek(time + 0.05);
      }
      const rate = Math.min(16, pace * (Math.abs(late) > NEAR ? 1 + Math.min(MOST_HASTE, Math.max(-MOST_HASTE, 1.5 * late)) : 1));
      if (Math.abs(element.playbackRate - rate) > 0.001) element.playbackRate = rate;
    },
    end() {
      element.remove();
      letGo(element);
    },
  };
}
