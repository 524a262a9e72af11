import { USUAL_SECONDS } from '../../../../../core/lengths.ts';
import type { Timeline, TimelineClip } from '../../../../../project/records.ts';
import { baseOf, clipLength, endOf, FRAME, inTime, lastEnd, onFrame, overlaysOf, type Clip, type Edit } from './clips.ts';
import { freeTrack } from './changes.ts';
import { apart, carried, flowed, isSpoken, lengthWithInserts, relay, withInserts, type IsFixed } from './mainTrack.ts';

/** Brings the timeline in line with the storyboard, which is where its pictures come from. */

/** A shot that can be seen, in the order of the film. */
export type Source = {
  id: string;
  duration?: number;
  /** Lies over another picture instead of following it. */
  isAbove: boolean;
  /** The shot on the main track that it lies over. */
  anchorId: string | null;
  /** The seconds that its recording needs, if there is one. */
  line?: number;
};

/** Called after its shot, a clip that is laid once more, after a step back and forth, is the same one. */
const newClip = (shotId: string, seconds = 0, track = 0): Clip => ({
  id: `clip-${shotId}`, shotId, track, startTime: 0, duration: clipLength(seconds > 0 ? seconds : USUAL_SECONDS), scale: 1, x: 0.5, y: 0.5,
  clipIn: 0, lockDur: false, speed: 1, remapKeyframes: [], opacityKeyframes: [],
});

const whole = (clip: TimelineClip, track: number): Clip => ({ ...clip, track: clip.track ?? track, scale: clip.scale ?? 1, x: clip.x ?? 0.5, y: clip.y ?? 0.5 });

/** The stored edit in the form the desk works on. */
export function readEdit(timeline: Timeline): Edit {
  const { clips, videoClips, overlayClips } = timeline;
  if (clips) return { ...timeline, clips: clips.map((clip) => whole(clip, 0)) };
  return { ...timeline, clips: [...videoClips.map((clip) => whole({ ...clip, track: 0 }, 0)), ...overlayClips.map((clip) => whole(clip, 1))] };
}

/** Puts new shots behind the ones that come before them in the film. */
function withNewShots(base: readonly Clip[], sources: readonly Source[], isNew: (source: Source) => boolean): Clip[] {
  const behind = new Map<string, Clip[]>();
  const atHead: Clip[] = [];
  const lastOf = new Map(base.map(({ id, shotId }) => [shotId, id]));
  let after: string | undefined;
  for (const source of sources) {
    const { id, duration } = source;
    if (isNew(source)) {
      const clip = newClip(id, duration);
      if (after) behind.set(after, [...(behind.get(after) ?? []), clip]);
      else atHead.push(clip);
    } else after = lastOf.get(id) ?? after;
  }
  let by = 0;
  const added = (clips: readonly Clip[], from: number): Clip[] => {
    const made = flowed(clips).map((clip) => ({ ...clip, startTime: onFrame(clip.startTime + from) }));
    by += lastEnd(made) ? lastEnd(made) - from : 0;
    return made;
  };
  return [
    ...added(atHead, 0),
    ...base.flatMap((clip) => {
      const moved = by ? { ...clip, startTime: onFrame(clip.startTime + by) } : clip;
      return [moved, ...added(behind.get(clip.id) ?? [], endOf(moved))];
    }),
  ];
}

/** How long the inserts over each picture take where one of them speaks, so that none may cover another voice. */
function roomsFor(inserts: readonly Source[]): Map<string | null, number> {
  const spoken = new Set(inserts.filter(({ line }) => line).map(({ anchorId }) => anchorId));
  const rooms = new Map<string | null, number>();
  for (const { line, duration = USUAL_SECONDS, anchorId } of inserts) {
    if (spoken.has(anchorId)) rooms.set(anchorId, (rooms.get(anchorId) ?? 0) + clipLength(line || duration));
  }
  return rooms;
}

/** Lays what comes in above a picture into the room that was made for it, or else over the second half, so that both are seen. */
function above(sources: readonly Source[], base: readonly Clip[], overlays: readonly Clip[], rooms: ReadonlyMap<string | null, number>): Clip[] {
  const firstOf = new Map(base.toReversed().map((clip) => [clip.shotId, clip]));
  const siblings = new Map<string | null, number>();
  for (const { anchorId } of sources) siblings.set(anchorId, (siblings.get(anchorId) ?? 0) + 1);
  /** Where the next one over the same picture begins. */
  const ends = new Map<string | null, number>();
  const all = [...overlays];
  for (const { id, duration: seconds, anchorId, line } of sources) {
    const anchor = firstOf.get(anchorId ?? '') ?? base.at(-1);
    const clip = newClip(id, seconds, 1);
    if (!anchor) {
      // Nothing is left on the main track to lie above.
      all.push({ ...clip, startTime: onFrame(lastEnd(all)) });
      continue;
    }
    const room = rooms.get(anchorId);
    const duration = room ? clipLength(line || clip.duration) : Math.min(clip.duration, Math.max(FRAME, onFrame(anchor.duration / 2 / siblings.get(anchorId)!)));
    const startTime = ends.get(anchorId) ?? onFrame(endOf(anchor) - (room ?? anchor.duration / 2));
    ends.set(anchorId, startTime + duration);
    all.push({ ...clip, startTime, duration, track: freeTrack(all, { startTime, duration }) });
  }
  return all.slice(overlays.length);
}

/**
 * Adds the shots that are new on the storyboard and takes away those that are no longer in it. Whatever was edited stays as
 * it is, and what was removed by hand stays away.
 */
export function follow(edit: Edit, sources: readonly Source[], shotIds: ReadonlySet<string>): Edit {
  const isThere = ({ shotId }: Clip): boolean => shotIds.has(shotId);
  const shown = new Set(edit.clips.map(({ shotId }) => shotId));
  const removed = new Set(edit.removedShots);
  // Where nothing is laid yet, these are the layers that were chosen.
  const laid = new Set(edit.clips.length ? edit.placedInserts : []);
  const isNew = ({ id, isAbove }: Source): boolean => !shown.has(id) && !removed.has(id) && !(isAbove && laid.has(id));
  const isNewBelow = (source: Source): boolean => !source.isAbove && isNew(source);
  const coming = sources.filter((source) => source.isAbove && isNew(source));
  const old = baseOf(edit);
  const isUntouched = edit.clips.every(isThere) && !sources.some(isNew) && apart(old).every((clip, i) => clip === old[i]);
  if (isUntouched) return edit;

  const closed: Clip[] = [];
  let by = 0;
  for (const clip of apart(old)) {
    if (isThere(clip)) closed.push(by ? { ...clip, startTime: onFrame(clip.startTime + by) } : clip);
    else by -= clip.duration;
  }
  // A picture that was edited keeps its length.
  const laidNow = new Set<string | null>(sources.filter(isNewBelow).map(({ id }) => id));
  const rooms = roomsFor(coming.filter(({ anchorId }) => laidNow.has(anchorId)));
  const below = sources.filter(({ isAbove }) => !isAbove).map((source) => ({ ...source, duration: withInserts(source.duration || USUAL_SECONDS, source.line, rooms.get(source.id)) }));
  const base = withNewShots(closed, below, isNewBelow);
  const overlays = carried(edit, base).filter(isThere);
  const made = relay(edit, base, [...overlays, ...above(coming, base, overlays, rooms)]);
  return { ...made, placedInserts: [...new Set([...(edit.placedInserts ?? []), ...coming.map(({ id }) => id)])] };
}

/**
 * The main track as the storyboard has it. The place of a shot that was lifted above it stays open, so that it goes on
 * covering what it was put on.
 */
export function resetToStoryboard(edit: Edit, sources: readonly Source[], isFixed?: IsFixed): Edit {
  const removed = new Set(edit.removedShots);
  const old = baseOf(edit);
  const lifted = new Set(overlaysOf(edit).map(({ shotId }) => shotId));
  let end = 0;
  const base = sources.flatMap(({ id, duration, isAbove }): Clip[] => {
    if (isAbove || removed.has(id)) return [];
    const before = old.find(({ shotId }) => shotId === id);
    const seconds = lengthWithInserts(edit, old.findLast(({ shotId }) => shotId === id), duration || USUAL_SECONDS);
    const clip = { ...newClip(id, seconds), ...(before && { id: before.id }), startTime: onFrame(end) };
    end = endOf(clip);
    return before || !lifted.has(id) ? [clip] : [];
  });
  const made = relay(edit, inTime(base), carried(edit, base, isFixed));
  // Music belongs to the film, and to none of its pictures.
  const music = new Map(edit.audioTracks.filter((sound) => !isSpoken(sound)).map((sound) => [sound.id, sound]));
  return { ...made, audioTracks: made.audioTracks.map((sound) => music.get(sound.id) ?? sound) };
}

/** Lets the shots that were removed by hand come back with the next look at the storyboard. */
export const forgetRemoved = ({ removedShots, ...edit }: Edit): Edit => ({
  ...edit,
  placedInserts: (edit.placedInserts ?? []).filter((id) => !removedShots?.includes(id)),
});
