import { subtitleText } from '../../../../../film/subtitleText.ts';
import { byId } from '../../../common/elements.ts';
import { ic } from '../../../common/icons.ts';
import { desk, deskChanged, goTo, playheadMoved } from '../desk.ts';
import { FRAME } from '../model/clips.ts';
import { programmeOf, type Programme } from '../model/programme.ts';
import { requestNow, subtitlesWanted } from '../options.ts';
import { keepInSight } from '../view.ts';
import { arePicturesReady, clearScreen, showPictures } from './screen.ts';
import { closeMixer, mix, restMeter, wakeMixer } from './sound.ts';
import { areSoundsReady, clearSounds, playSounds } from './voices.ts';

/** Plays the film as it will be rendered. One clock leads, and pictures and sounds follow it. */

const PATIENCE_MS = 400;
/** Whoever looks for a place passes many sounds by; those where the hand rests are made ready. */
const REST_MS = 150;
const FASTEST = 8;

let film: Programme | undefined;
const filmNow = (): Programme => (film ??= programmeOf(requestNow()));

/** 0 while nothing plays; less than that runs backwards. */
let speed = 0;
/** Where the film stood when the clock was set. */
let since = { time: 0, at: 0 };
let isWaiting = false;
let begunFrom = 0;
/** The playhead moves by the clock, not by a hand. */
let isLeading = false;

function showCaption(time: number): void {
  const cue = subtitlesWanted() && filmNow().cues.find(({ start, end }) => start <= time && time < end);
  byId('tl-caption').textContent = cue ? subtitleText(cue) : '';
}

let rest: ReturnType<typeof setTimeout> | undefined;

function show(time: number): void {
  showPictures(filmNow(), time, speed);
  clearTimeout(rest);
  if (speed > 0) playSounds(filmNow(), time, speed);
  else if (speed < 0) clearSounds();
  else rest = setTimeout(() => playSounds(filmNow(), time), REST_MS);
  showCaption(time);
}

function tick(): void {
  if (!speed) return;
  requestAnimationFrame(tick);
  const now = performance.now();
  if (isWaiting) {
    // The first frame stands until everything that is seen and heard can run.
    const isReady = arePicturesReady(filmNow(), since.time) && areSoundsReady(filmNow(), since.time);
    if (!isReady && now - since.at < PATIENCE_MS) return;
    isWaiting = false;
    since.at = now;
  }
  const { length, onTimeline } = filmNow();
  const time = since.time + ((now - since.at) / 1000) * speed;
  const isOver = speed > 0 ? time >= length : time <= 0;
  const shown = isOver ? (speed > 0 ? Math.max(0, length - FRAME) : 0) : time;
  isLeading = true;
  goTo(onTimeline(shown));
  isLeading = false;
  keepInSight(desk.playhead);
  if (isOver) return pause();
  show(time);
  mix();
}

function setSpeed(wanted: number): void {
  const wasStill = !speed;
  speed = wanted;
  const { onFilm, length } = filmNow();
  const time = onFilm(desk.playhead);
  since = { time: speed > 0 && time >= length - FRAME ? 0 : time, at: performance.now() };
  isWaiting = wasStill;
  showButton();
  if (!wasStill) return;
  begunFrom = desk.playhead;
  wakeMixer();
  clearTimeout(rest);
  showPictures(filmNow(), since.time, 0);
  if (speed > 0) playSounds(filmNow(), since.time);
  requestAnimationFrame(tick);
}

function showButton(): void {
  const button = byId('tl-play');
  button.innerHTML = ic(speed ? 'pause' : 'play').toString();
  button.ariaLabel = button.dataset.tip = speed ? 'Pause [Space]' : 'Play [Space]';
}

function pause(): void {
  if (!speed) return;
  speed = 0;
  showButton();
  playSounds(filmNow(), filmNow().onFilm(desk.playhead));
  restMeter();
  show(filmNow().onFilm(desk.playhead));
}

export const player = {
  isPlaying: (): boolean => speed !== 0,
  toggle: (): void => (speed ? pause() : setSpeed(1)),
  pause,
  /** Back to where the film was started. */
  stop(): void {
    if (!speed) return;
    pause();
    goTo(begunFrom);
  },
  /** Each press doubles the speed; the other way round it begins anew. */
  shuttle(direction: 1 | -1): void {
    const isSame = Math.sign(speed) === direction;
    setSpeed(isSame ? direction * Math.min(FASTEST, Math.abs(speed) * 2) : direction);
  },
  close(): void {
    speed = 0;
    clearTimeout(rest);
    showButton();
    clearSounds();
    clearScreen();
    closeMixer();
    restMeter();
    film = undefined;
  },
};

playheadMoved.follow(() => {
  if (!desk.isOpen || isLeading) return;
  if (!speed) return show(filmNow().onFilm(desk.playhead));
  // Whoever jumps while the film plays goes on from there.
  since = { time: filmNow().onFilm(desk.playhead), at: performance.now() };
});

deskChanged.follow(() => {
  film = undefined;
  if (!desk.isOpen) return;
  if (speed) since = { time: filmNow().onFilm(desk.playhead), at: performance.now() };
  else show(filmNow().onFilm(desk.playhead));
});
