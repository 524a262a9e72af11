import { listOrEmpty, valueAt, type Dict } from '../../core/values.ts';
import { recordsOf } from '../normalForm/rules.ts';

/** How much a project holds, which tells a slip from an edit. A storyboard no load would accept raises an error. */

const MEDIA = ['src', 'srcLast', 'video', 'voAudio'];

const shotsOf = (project: Dict): Dict[] =>
  recordsOf(project.acts, 'acts', ({ layers }) =>
    recordsOf(layers, 'layers', ({ shots }) => recordsOf(shots, 'shots', (shot) => shot)),
  ).flat(2);

export const countShots = (project: Dict): number => shotsOf(project).length;

/** Those of the shots and the people. */
export const idsOf = (project: Dict): ReadonlySet<unknown> =>
  new Set([...shotsOf(project), ...listOrEmpty(project.characters)].map((one) => valueAt(one, 'id')));

export function contentCounts(project: Dict): { media: number; clips: number } {
  const { clips, videoClips } = (project.timeline ?? {}) as Dict;
  return {
    media: shotsOf(project).reduce((sum, shot) => sum + MEDIA.filter((key) => shot[key]).length, 0),
    clips: (Array.isArray(clips) ? clips : listOrEmpty(videoClips)).length,
  };
}
