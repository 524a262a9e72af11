import { someOf } from '../core/count.ts';
import { USUAL_SECONDS } from '../core/lengths.ts';
import { filmOrder, type FilmOrderEntry, isBackgrounds } from '../project/film-order.ts';
import type { Act, Layer, Shot, Timeline } from '../project/records.ts';
import { knownAs } from '../project/shotNames.ts';
import type { CutRequestItem } from './types.ts';

/** What a final cut is made of. */

export type MediaItem = CutRequestItem & { insert: boolean; anchorId: string | null };

/** Names a layer by ids, so that it is still found once the film was reordered or loaded again. */
export const layerKey = (act: Act, ai: number, layer: Layer, li: number): string => `${act.id || `a${ai}`}::${layer.id || `l${li}`}`;

/** Shots by the names their maker knows. */
export const namedShots = (shots: readonly Pick<Shot, 'code' | 'id' | 'desc'>[]): string => someOf(shots.map(knownAs));

/** Whether somebody has cut the film on the timeline: what merely follows the storyboard there isn't kept with it. */
export const hasOwnCut = ({ clips = [], videoClips, overlayClips, audioTracks }: Timeline): boolean =>
  [clips, videoClips, overlayClips, audioTracks].some((list) => list.length > 0);

export const isSeen = ({ video, src }: Pick<CutRequestItem, 'video' | 'src'>): boolean => Boolean(video || src);

export function cutItem({ shot, insert, anchorId }: FilmOrderEntry): MediaItem {
  const { id, video, src, audio, duration, vo, voSpeaker, voAudio, beatId = '', angle = '', grade = null } = shot;
  return {
    id, video, src, audio, vo, voSpeaker, voAudio, beatId, angle, grade, insert, anchorId,
    duration: duration || USUAL_SECONDS,
    lockDur: Boolean(shot.lockDur),
    muteClipAudio: Boolean(shot.muteClipAudio),
  };
}

/** The shots of these layers, or of the whole film, in the order they play; without a choice those of the main lines. */
export const gatherItems = (acts: readonly Act[], chosen?: ReadonlySet<string> | 'all', keep: (shot: Shot) => boolean = isSeen): MediaItem[] =>
  filmOrder(acts, {
    includeLayer: (layer, li, act, ai) => {
      if (chosen === 'all') return !isBackgrounds(layer);
      return chosen ? chosen.has(layerKey(act, ai, layer, li)) : li === 0;
    },
    keep,
  }).map(cutItem);
