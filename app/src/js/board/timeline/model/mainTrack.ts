import { lineSeconds } from '../../../../../film/cutting/cutTemplates.ts';
import type { SubtitleCue } from '../../../../../project/records.ts';
import {
  baseOf, covers, endOf, inTime, lastEnd, NEAR, onFrame, overlaysOf, withLength, type Clip, type Edit, type Sound,
} from './clips.ts';

/**
 * The main track is one chain of pictures. Whatever changes it says how the chain is to be, and the voices, sounds and
 * subtitles that belong to its pictures go where those have gone.
 */

/** A sound that somebody speaks, in contrast to music. */
export const isSpoken = ({ shotId, beatId, voText }: Sound): boolean => Boolean(shotId || beatId || voText);

/** Tells where a moment of the track lies once the track was laid anew. */
function mover(before: readonly Clip[], after: readonly Clip[]): (time: number) => number {
  const now = new Map(after.map((clip) => [clip.id, clip]));
  const isHere = ({ id }: Clip): boolean => now.has(id);
  return (time) => {
    const index = before.findLastIndex(({ startTime }) => startTime <= time + NEAR);
    const clip = before[index];
    if (!clip) return time;
    const same = now.get(clip.id);
    if (same) return covers(clip, time) ? time + same.startTime - clip.startTime : time + endOf(same) - endOf(clip);
    const previous = before.slice(0, index).findLast(isHere);
    const next = before.slice(index + 1).find(isHere);
    const moved = previous ? endOf(now.get(previous.id)!) - endOf(previous) : 0;
    return Math.min(time + moved, next ? now.get(next.id)!.startTime : Infinity);
  };
}

const byShot = (clips: readonly Clip[]): Map<string, Clip[]> => {
  const shots = new Map<string, Clip[]>();
  for (const clip of inTime(clips)) shots.set(clip.shotId, [...(shots.get(clip.shotId) ?? []), clip]);
  return shots;
};

const later = (clip: Clip, by: number): Clip => (Math.abs(by) < 1e-6 ? clip : { ...clip, startTime: onFrame(clip.startTime + by) });

const laneOf = ({ track }: Clip): number => Number(track > 0);

/**
 * Lays the main track anew, and the tracks above where they change too, with all that belongs to their pictures. `move`
 * tells where the rest of the main lane goes, such as music.
 */
export function relay(
  edit: Edit,
  base: readonly Clip[],
  overlays: readonly Clip[] = overlaysOf(edit),
  move = mover(baseOf(edit), base),
): Edit {
  const clips = [...base, ...overlays];
  const old = baseOf(edit);
  const now = new Map(clips.map((clip) => [clip.id, clip]));
  const [before, after] = [byShot(edit.clips), byShot(clips)];

  const destinationOf = (sound: Sound): Sound | null => {
    const own = (sound.shotId && before.get(sound.shotId)) || [];
    if (own.length && !after.has(sound.shotId)) return null;
    const clip = own.findLast(({ startTime }) => startTime <= sound.startTime + NEAR) ?? own[0];
    const same = clip && now.get(clip.id);
    const isOnBase = sound.aTrack === 0;
    const startTime = same ? sound.startTime + same.startTime - clip.startTime : isOnBase ? move(sound.startTime) : sound.startTime;
    const aTrack = same && laneOf(same) !== laneOf(clip) ? laneOf(same) : sound.aTrack;
    const isMoved = Math.abs(startTime - sound.startTime) > 1e-6 || aTrack !== sound.aTrack;
    return isMoved ? { ...sound, startTime: Math.max(0, startTime), aTrack } : sound;
  };
  const destinations = new Map(edit.audioTracks.map((sound) => [sound, destinationOf(sound)]));

  const voices = inTime(edit.audioTracks.filter(isSpoken));
  const follow = (cue: SubtitleCue): SubtitleCue | null => {
    const voice = voices.find((sound) => covers(sound, cue.start));
    const moved = voice && destinations.get(voice);
    const picture = !voice && old.find((clip) => covers(clip, cue.start));
    if (moved === null || (picture && !now.has(picture.id))) return null;
    const by = voice && moved ? moved.startTime - voice.startTime : move(cue.start) - cue.start;
    return by ? { ...cue, start: cue.start + by, end: cue.end + by } : cue;
  };
  return {
    ...edit,
    clips,
    audioTracks: [...destinations.values()].filter((sound) => sound !== null),
    ...(edit.subtitles && {
      subtitles: edit.subtitles.map(follow).filter((cue) => cue !== null).sort((a, b) => a.start - b.start),
    }),
  };
}

export type IsFixed = (clip: Clip) => boolean;

/**
 * The tracks above as they go along when the whole main track is laid anew: each clip that isn't fixed with the picture
 * that it lies over, near the end that it is near to.
 */
export function carried(edit: Edit, base: readonly Clip[], isFixed?: IsFixed): Clip[] {
  const old = baseOf(edit);
  const end = lastEnd(old);
  const move = mover(old, base);
  return overlaysOf(edit).map((clip) => {
    if (clip.startTime > end - NEAR || isFixed?.(clip)) return clip;
    const under = old.find((picture) => covers(picture, clip.startTime));
    const same = under && base.find(({ id }) => id === under.id);
    const isLate = under && clip.startTime + endOf(clip) > under.startTime + endOf(under);
    const startTime = same && isLate ? Math.max(same.startTime, clip.startTime + endOf(same) - endOf(under)) : move(clip.startTime);
    return later(clip, startTime - clip.startTime);
  });
}

/**
 * How long a picture stands that would take so many seconds, when inserts with voices lie over its end: they wait until
 * its own line is over, and leave half of it to be seen.
 */
export const withInserts = (seconds: number, line = 0, inserts = 0): number =>
  inserts ? Math.max(seconds, inserts + Math.max(line, seconds / 2)) : seconds;

/** The same for a picture on the main track, from what lies over it there. */
export function lengthWithInserts(edit: Edit, picture: Clip | undefined, seconds: number): number {
  if (!picture) return seconds;
  const heard = (shotId: string): number =>
    Math.max(0, ...edit.audioTracks.filter((sound) => sound.src && sound.shotId === shotId).map(({ inOffset, duration }) => inOffset + duration));
  let start = endOf(picture);
  let isSpoken = false;
  for (const clip of inTime(overlaysOf(edit)).reverse()) {
    if (Math.abs(endOf(clip) - start) > NEAR || clip.startTime < picture.startTime + NEAR) continue;
    start = clip.startTime;
    isSpoken ||= heard(clip.shotId) > 0;
  }
  return isSpoken ? withInserts(seconds, lineSeconds({ voSec: heard(picture.shotId) }), endOf(picture) - start) : seconds;
}

/** One behind the other from the beginning. */
export function flowed(clips: readonly Clip[]): Clip[] {
  let end = 0;
  return clips.map((clip) => {
    const startTime = onFrame(end);
    end = startTime + clip.duration;
    return clip.startTime === startTime ? clip : { ...clip, startTime };
  });
}

export function closeGaps(edit: Edit, isFixed?: IsFixed): Edit {
  const base = flowed(baseOf(edit));
  return relay(edit, base, carried(edit, base, isFixed));
}

/** Gives clips of the main track other lengths; what comes later moves by as much, so that no hole opens. */
export function ripple(edit: Edit, change: (clip: Clip) => Clip): Edit {
  let by = 0;
  const base = baseOf(edit).map((clip) => {
    const changed = change(clip);
    const moved = later(changed, by);
    by += changed.duration - clip.duration;
    return moved;
  });
  return relay(edit, base);
}

/** The clips without some of them; what comes later closes up. */
export function without(base: readonly Clip[], isGone: (clip: Clip) => boolean): Clip[] {
  let by = 0;
  return base.flatMap((clip) => {
    if (!isGone(clip)) return [later(clip, by)];
    by -= clip.duration;
    return [];
  });
}

/** Where two clips overlap, the earlier one ends sooner, so that nothing after them gets out of step. */
export function apart(clips: readonly Clip[]): Clip[] {
  const placed = inTime(clips);
  let by = 0;
  for (let index = 0; index < placed.length; index++) {
    const clip = (placed[index] = later(placed[index]!, by));
    const next = placed[index + 1];
    if (!next) break;
    const room = next.startTime + by - clip.startTime;
    if (endOf(clip) < next.startTime + by + NEAR) continue;
    if (room > NEAR) placed[index] = withLength(clip, room);
    else by += clip.duration - room;
  }
  return placed;
}

/**
 * The main track with clips moved to another time, or onto it. Dropped where another clip begins, or where the film
 * ends, they are put in there; anywhere else they take the place that they are given, and cut short what runs into it.
 */
export function placed(base: readonly Clip[], block: readonly Clip[], wanted: number): Clip[] {
  const [first] = block;
  if (!first) return [...base];
  const isMoved = ({ id }: Clip): boolean => block.some((clip) => clip.id === id);
  const rest = base.filter((clip) => !isMoved(clip));
  const at = Math.max(0, onFrame(wanted));
  const laid = (start: number): Clip[] => block.map((clip) => later(clip, start - first.startTime));
  const isNear = (time: number): boolean => Math.abs(time - at) < NEAR;

  const next = rest.find(({ startTime }) => isNear(startTime));
  if (!next && !(rest.length && isNear(lastEnd(rest)))) {
    // What is in the hand keeps its length, and the rest makes room for it.
    const moved = laid(at);
    const behind = rest.find(({ startTime }) => startTime > at);
    const lacking = Math.max(0, lastEnd(moved) - (behind?.startTime ?? Infinity));
    return apart([...rest.map((clip) => (clip.startTime > at ? later(clip, lacking) : clip)), ...moved]);
  }
  const closed = without(base, isMoved);
  const start = next ? closed.find(({ id }) => id === next.id)!.startTime : lastEnd(closed);
  const length = lastEnd(block) - first.startTime;
  return inTime([...closed.map((clip) => (clip.startTime > start - NEAR ? later(clip, length) : clip)), ...laid(start)]);
}

/** The start that a clip needs to lie in the gap it is dropped on, if that is long enough. */
export function intoGap(base: readonly Clip[], duration: number, wanted: number): number {
  const middle = wanted + duration / 2;
  const start = lastEnd(base.filter(({ startTime }) => startTime <= middle));
  const end = base.find(({ startTime }) => startTime > middle)?.startTime ?? Infinity;
  return middle >= start && end - start > duration - NEAR ? Math.min(Math.max(wanted, start), end - duration) : wanted;
}
