import { byId } from '../../../common/elements.ts';
import { showGrade } from '../../grading/asInFilm.ts';
import { gradeFor } from '../../grading/preview.ts';
import { findShot } from '../../lookups.ts';
import { toSrc } from '../../media.ts';
import { opacityAt, ownVolumeAt, pace, playingAt, sourceTime, type Picture, type Programme } from '../model/programme.ts';
import { playerOf, type Player } from './media.ts';

/**
 * Shows the pictures of a moment, one over the other. What comes next on each track is there already, loaded and
 * invisible, so that a cut shows its first frame at once.
 */

const AHEAD = 3;
const MOST_IDLE = 4;

type Slot = { address: string; element: HTMLElement; effects: HTMLElement; player?: Player<HTMLVideoElement>; picture?: Picture };

let slots: Slot[] = [];
/** Looks again whether the pictures are there. */
let waiting = 0;

const broken = new Set<string>();
/** Clips of which the browser can play the sound at most; FFmpeg can show them, and the film does. */
const unseen = new Set<string>();

/** What can't be played is rendered as its still, too; without that there is nothing to show. */
const addressOf = ({ video, src }: Picture): { address: string; isVideo: boolean } => {
  const [clip, still] = [toSrc(video), toSrc(src)];
  if (clip && !broken.has(clip)) return { address: clip, isVideo: true };
  return { address: broken.has(still) ? '' : still, isVideo: false };
};

const named = (pictures: readonly Picture[], what: string): string[] => {
  const names = new Set(pictures.map(({ shotId }) => findShot(shotId)?.code ?? '—'));
  return names.size ? [`${[...names].join(', ')}: ${what}`] : [];
};

/** Black is also what a gap looks like. */
function tellLost(pictures: readonly Picture[]): void {
  const isUnseen = ({ video }: Picture): boolean => unseen.has(toSrc(video));
  const isLost = (picture: Picture): boolean => !addressOf(picture).address && !isUnseen(picture);
  byId('tl-lost').textContent = [
    ...named(pictures.filter(isLost), 'the picture is missing or damaged'),
    ...named(pictures.filter(isUnseen), 'this preview can’t play the clip’s format; the film will show it'),
  ].join(' · ');
}

function make(address: string, isVideo: boolean): Slot {
  const element = document.createElement(isVideo ? 'video' : 'img');
  const effects = document.createElement('div');
  const slot: Slot = { address, element, effects };
  if (element instanceof HTMLVideoElement) {
    element.playsInline = true;
    element.disablePictureInPicture = true;
    slot.player = playerOf(element, address, 'beds');
    element.addEventListener('loadedmetadata', () => {
      if (element.videoWidth) return;
      broken.add(address);
      unseen.add(address);
    });
    element.addEventListener('error', () => broken.add(address));
  } else {
    element.decoding = 'sync';
    element.src = address;
    element.addEventListener('error', () => broken.add(address));
    // Before it is due: a large still takes longer than a frame.
    element.decode().catch(() => undefined);
  }
  byId('tl-screen').append(element, effects);
  return slot;
}

function end(slot: Slot): void {
  slot.effects.remove();
  if (slot.player) slot.player.end();
  else slot.element.remove();
}

const isVisible = ({ element }: Slot): boolean => element.style.visibility === 'visible';
/** A picture that failed counts as complete before the page is told of it. */
const hasPicture = ({ address, element, player }: Slot): boolean =>
  player?.isReady() ?? (broken.has(address) || (element as HTMLImageElement).naturalWidth > 0);

/** Gives every picture a player: the one it has, one that has the same file open, or a new one. */
function assign(pictures: readonly Picture[]): Map<Picture, Slot> {
  const given = new Map<Picture, Slot>();
  const free = new Set(slots);
  const take = (picture: Picture, slot: Slot | undefined): void => {
    if (!slot) return;
    given.set(picture, slot);
    free.delete(slot);
  };
  const addresses = new Map(pictures.map((picture) => [picture, addressOf(picture)]));
  for (const picture of pictures) take(picture, [...free].find((slot) => slot.picture === picture && slot.address === addresses.get(picture)!.address));
  for (const picture of pictures) {
    const { address, isVideo } = addresses.get(picture)!;
    if (given.has(picture) || !address) continue;
    const slot = [...free].find((other) => other.address === address) ?? make(address, isVideo);
    if (!slots.includes(slot)) slots.push(slot);
    take(picture, slot);
  }
  for (const [picture, slot] of given) {
    // Each change of the film makes its pictures anew.
    if (slot.picture !== picture) showGrade(slot.element, slot.effects, gradeFor(findShot(picture.shotId) ?? {}));
    slot.picture = picture;
  }
  const idle = [...free].sort((a, b) => Number(isVisible(a)) - Number(isVisible(b)));
  for (const { player } of idle) player?.show(player.element.currentTime);
  const old = new Set(idle.slice(0, Math.max(0, idle.length - MOST_IDLE)));
  for (const slot of old) end(slot);
  slots = slots.filter((slot) => !old.has(slot));
  return given;
}

function place({ style, classList }: HTMLElement, { track, scale, x, y }: Picture, layer: number): void {
  const spot = track
    ? { left: `${x * 100}%`, top: `${y * 100}%`, width: `${scale * 100}%`, height: 'auto', translate: '-50% -50%' }
    : { left: '0', top: '0', width: '100%', height: '100%', translate: 'none' };
  Object.assign(style, spot, { zIndex: String(layer) });
  classList.toggle('above', track > 0);
}

/** What is seen soon: the next picture of each track. */
function coming({ pictures }: Programme, time: number): Picture[] {
  const next = new Map<number, Picture>();
  for (const picture of pictures) {
    const { startTime, track } = picture;
    if (startTime > time && startTime < time + AHEAD && startTime < (next.get(track)?.startTime ?? Infinity)) next.set(track, picture);
  }
  return [...next.values()];
}

/** Shows the film at a time of its own clock, standing still or running at a pace. */
export function showPictures(film: Programme, time: number, speed: number): void {
  const seen = playingAt(film.pictures, time).sort((a, b) => a.track - b.track || a.startTime - b.startTime);
  const next = coming(film, time);
  const given = assign([...seen, ...next]);
  for (const [layer, picture] of seen.entries()) {
    const slot = given.get(picture);
    if (!slot) continue;
    place(slot.element, picture, layer);
    const opacity = opacityAt(picture, time, film.isDipping);
    slot.element.style.opacity = opacity < 1 ? String(opacity) : '';
    slot.element.style.visibility = 'visible';
    const { player } = slot;
    if (!player) continue;
    if (speed > 0) player.run(sourceTime(picture, time), pace(picture, time) * speed, picture.isMuted || speed > 2 ? 0 : ownVolumeAt(picture, time));
    else player.show(sourceTime(picture, time));
  }
  for (const picture of next) {
    const slot = given.get(picture);
    if (!slot) continue;
    slot.element.style.visibility = 'hidden';
    slot.player?.show(sourceTime(picture, picture.startTime));
  }

  // What was seen before stays until the next picture is there, or the screen would flicker.
  const shown = new Set(seen.map((picture) => given.get(picture)));
  const isComplete = [...shown].every((slot) => !slot || hasPicture(slot));
  tellLost(seen);
  for (const slot of slots) {
    if (shown.has(slot)) continue;
    if (isComplete) slot.element.style.visibility = 'hidden';
    else slot.element.style.zIndex = '-1';
  }
  cancelAnimationFrame(waiting);
  if (!isComplete && speed <= 0) waiting = requestAnimationFrame(() => showPictures(film, time, speed));
}

/** Whether every clip of this moment can begin to run. */
export const arePicturesReady = (film: Programme, time: number): boolean =>
  playingAt(film.pictures, time).every((picture) => slots.find((slot) => slot.picture === picture)?.player?.isReady() ?? true);

export function clearScreen(): void {
  cancelAnimationFrame(waiting);
  slots.forEach(end);
  slots = [];
  broken.clear();
  unseen.clear();
}
