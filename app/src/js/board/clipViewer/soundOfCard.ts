import { publish } from '../../common/operations.ts';
import { letGo } from '../../common/playing.ts';
import { toast } from '../../common/toast.ts';
import { afterRender, cardOf } from '../drawing/index.ts';
import { findShot } from '../lookups.ts';
import { toSrc } from '../media.ts';

/** The sound of one shot at a time, played on its card. */

let playing: { shotId: string; player: HTMLAudioElement } | undefined;

function mark(shotId: string, isPlaying: boolean): void {
  const chip = cardOf(shotId)?.querySelector('.card-audio');
  if (!chip) return;
  chip.classList.toggle('playing', isPlaying);
  chip.textContent = isPlaying ? '■' : '♪';
}

function stopShotAudio(): void {
  if (!playing) return;
  const { shotId, player } = playing;
  playing = undefined;
  letGo(player);
  mark(shotId, false);
}

function toggleShotAudio(shotId: string): void {
  const wasPlaying = playing?.shotId === shotId;
  stopShotAudio();
  if (wasPlaying) return;
  const sound = findShot(shotId)?.audio;
  if (!sound) return toast('No audio on this shot');
  const player = new Audio(toSrc(sound));
  playing = { shotId, player };
  /** Whatever is told of it once it was stopped is of no interest. */
  const whilePlaying = (work: () => void) => () => {
    if (playing?.player === player) work();
  };
  player.addEventListener('ended', whilePlaying(stopShotAudio));
  player.addEventListener('error', whilePlaying(() => {
    stopShotAudio();
    toast('✕ Audio could not be played');
  }));
  mark(shotId, true);
  player.play().catch(() => undefined);
}

// The card may have been drawn anew.
afterRender(() => playing && mark(playing.shotId, true));

publish({ toggleShotAudio, stopShotAudio });
