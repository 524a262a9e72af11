import { oneLine, valueAt } from '../../core/values.ts';
import { voDialogueOf, type Spoken } from '../../film/speech/dialogue.ts';
import { isSameSpeaker, partsOf } from '../../film/speech/speakers.ts';
import { orderedShots } from '../../project/film-order.ts';
import type { Project, Shot } from '../../project/records.ts';
import type { VoScope, VoWish } from './types.ts';

/** Which lines of a film are to be spoken, and whether a recording still says what its line does. */

/** The mark of a text, as films store it beside a recording. */
export function voKey(text: string): string {
  let hash = 5381;
  for (let index = 0; index < text.length; index++) hash = (hash * 33 + text.charCodeAt(index)) >>> 0;
  return `${hash.toString(36)}:${text.length}`;
}

/** Within a dialogue another speaker means another voice, so it means another recording. */
export function voKeyForShot(shot: Shot): string {
  const rows = voDialogueOf(shot);
  return rows ? `dlg:${voKey(rows.map(({ speaker, line }) => `${speaker}\u0001${line}`).join('\u0002'))}` : voKey(shot.vo);
}

/** A recording without a mark is an older one, and counts. */
export const voNeedsGen = (shot: Shot): boolean => !shot.voAudio || (shot.voAudioFor !== '' && shot.voAudioFor !== voKeyForShot(shot));

/**
 * What other words make of a shot's recording, which belongs to those it speaks. It keeps their mark, so that it counts
 * again once they are back; a shot without words lets go of it, and the file stays.
 */
export function recordingWith(shot: Shot, words: Partial<Spoken>): Partial<Pick<Shot, 'voAudio' | 'voAudioFor'>> {
  if (!shot.voAudio) return {};
  const next = { ...shot, ...words };
  const spoken = voKeyForShot(shot);
  if (voKeyForShot(next) === spoken) return {};
  return isSpoken(next) ? { voAudioFor: shot.voAudioFor || spoken } : { voAudio: '', voAudioFor: '' };
}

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

/** Stands beside a recording that speaks other words than its shot: no text has this mark. */
const STALE = '__stale_narration__';

/** Whether the same people say the same, however it is written. */
function isSaidAlready(shot: Shot, words: Spoken): boolean {
  const [before, after] = [partsOf(shot), partsOf(words)];
  return before.length === after.length && before.every(({ speaker, line }, i) =>
    oneLine(line) === oneLine(after[i]!.line) && isSameSpeaker(speaker, after[i]!.speaker));
}

/** Gives a shot other words. Without any it has no recording either; the file stays. */
export function sayInstead(shot: Shot, { vo, voSpeaker, voLines }: Spoken): void {
  if (isSaidAlready(shot, { vo, voSpeaker, voLines })) return;
  delete shot.voLines;
  Object.assign(shot, { vo, voSpeaker, ...(voLines && { voLines }) }, vo ? { voAudioFor: STALE } : { voAudio: '', voAudioFor: '' });
}
