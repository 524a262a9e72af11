import { valueAt } from '../../core/values.ts';
import { voNeedsGen } from '../../film/speech/recordings.ts';
import { orderedShots } from '../../project/film-order.ts';
import type { Project, Shot } from '../../project/records.ts';
import type { VoScope, VoWish } from './types.ts';

/** Which lines of a film are to be spoken, and what that costs. */

const isSpoken = ({ vo }: Shot): boolean => vo.trim() !== '';

/** The shots with a spoken line, in the order of the film. */
export const voShots = ({ acts }: Pick<Project, 'acts'>): Shot[] => orderedShots(acts).filter(isSpoken);

export const scopeShots = (shots: readonly Shot[], shotIds?: readonly string[] | null): Shot[] =>
  Array.isArray(shotIds) ? shots.filter(({ id }) => shotIds.includes(id)) : [...shots];

/** The shots that a run speaks, with the words and speakers that hold for it alone. */
export function voShotsFor(project: Pick<Project, 'acts'>, { shotIds, onlyMissing, textById, speakerById }: VoWish): Shot[] {
  const given = (texts: unknown, { id }: Shot, own: string): string => {
    const text = valueAt(texts, id);
    return typeof text === 'string' ? text : own;
  };
  const said = scopeShots(orderedShots(project.acts), shotIds).map((shot) => ({
    ...shot,
    vo: given(textById, shot, shot.vo),
    voSpeaker: given(speakerById, shot, shot.voSpeaker),
  }));
  return said.filter((shot) => isSpoken(shot) && (!onlyMissing || voNeedsGen(shot)));
}

/** The service counts characters; its fastest model takes half as much for each. */
export function estimateCost(shots: readonly Shot[], { creditPerChar = 1 }: { creditPerChar?: number } = {}) {
  const lengths = shots.filter(isSpoken).map(({ vo }) => vo.trim().length);
  const chars = lengths.reduce((sum, length) => sum + length, 0);
  return { lines: lengths.length, chars, credits: Math.ceil(chars * creditPerChar) };
}

export const creditPerChar = (model: VoScope['model']): number => (model === 'eleven_flash_v2_5' ? 0.5 : 1);
