import type { SubtitleCue } from '../../../../../project/records.ts';
import { clipAt, cutAt, freeTrack } from './changes.ts';
import { baseOf, inTime, onFrame, overlaysOf, type Clip, type Edit, type Sound } from './clips.ts';
import { placed, relay } from './mainTrack.ts';

/** What was copied, in the form it had then. */
export type Copied = { clips: Clip[]; sounds: Sound[]; cues: SubtitleCue[] };

export function copyOf({ clips, audioTracks, subtitles = [] }: Edit, ids: ReadonlySet<string>): Copied {
  const isMeant = ({ id }: { id: string }): boolean => ids.has(id);
  return { clips: inTime(clips.filter(isMeant)), sounds: audioTracks.filter(isMeant), cues: subtitles.filter(isMeant) };
}

export const itemsIn = ({ clips, sounds, cues }: Copied): (Clip | Sound | SubtitleCue)[] => [...clips, ...sounds, ...cues];

/** Puts copies in at a time, as far apart as they were. The main track is cut there and makes room. */
export function paste(edit: Edit, copied: Copied, time: number, newId: () => string): { edit: Edit; copies: Copied } {
  const by = onFrame(time) - Math.min(...itemsIn(copied).map((item) => ('start' in item ? item.start : item.startTime)));
  const copy = <Item extends Clip | Sound>(item: Item): Item => ({ ...item, id: newId(), startTime: item.startTime + by });
  const cues = copied.cues.map(({ soundId: _, ...cue }) => ({ ...cue, id: newId(), start: cue.start + by, end: cue.end + by }));
  const sounds = copied.sounds.map(copy);
  const clips = copied.clips.map(copy).map((clip) => ({ ...clip, startTime: onFrame(clip.startTime) }));

  let made = edit;
  const block = clips.filter(({ track }) => !track);
  if (block[0]) {
    const { startTime } = block[0];
    const under = clipAt(edit, startTime);
    const parted = under ? cutAt(edit, new Set([under.id]), startTime, newId) : edit;
    made = relay(parted, placed(baseOf(parted), block, startTime));
  }
  for (const clip of clips.filter(({ track }) => track)) {
    made = { ...made, clips: [...made.clips, { ...clip, track: freeTrack(overlaysOf(made), clip, clip.track) }] };
  }
  made = {
    ...made,
    audioTracks: [...made.audioTracks, ...sounds],
    ...(cues.length && { subtitles: [...(made.subtitles ?? []), ...cues].sort((a, b) => a.start - b.start) }),
  };
  return { edit: made, copies: { clips, sounds, cues } };
}
