import { endFrameOf } from '../../../../film/endFrame.ts';
import { MOST_CLIP_PICTURES, REF_HARD_CAP } from '../../../../film/prompts/refSlots.ts';
import { castPhotos, type Reference } from '../../../../film/prompts/shotReferences.ts';
import type { Project, Shot } from '../../../../project/records.ts';
import type { VideoModelEntry } from '../../../../providers/types.ts';

/** What a model of clips gets to see of a shot. */
export type ClipSending = {
  /** The clip starts on the shot's still, or shows what is in it. */
  still: boolean;
  /** The clip can end on the shot's last frame. */
  last: boolean;
  cast: Reference[];
  /** People whose photos don't fit. */
  noRoom: string[];
};

export function sentToClip(film: Project, shot: Shot, { mode, firstLast, maxRefs }: VideoModelEntry, missing: ReadonlySet<string>): ClipSending {
  const still = mode !== 't2v' && shot.src !== '';
  const last = mode === 'i2v' && firstLast && endFrameOf(shot) !== '';
  if (mode !== 'ref2v') return { still, last, cast: [], noRoom: [] };
  const photos = castPhotos(film, shot, REF_HARD_CAP, (path) => !missing.has(path));
  const cast = photos.slice(0, Math.min(MOST_CLIP_PICTURES, maxRefs || MOST_CLIP_PICTURES) - Number(still));
  const names = new Set(photos.flatMap(({ name }) => name ?? []));
  return { still, last, cast, noRoom: [...names].filter((name) => !cast.some((photo) => photo.name === name)) };
}
