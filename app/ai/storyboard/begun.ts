import { isDeepStrictEqual } from 'node:util';
import { isDict, readNumber, textOrEmpty, type Dict } from '../../core/values.ts';
import { answerIn, forgetAside, keepAside, lastKeptAside, printOf } from '../../files/keptAside.ts';
import { stampSceneNumbers, type ScriptPart } from '../../intake/script/script-chunker.ts';
import type { GeneratedStoryboard } from '../../project/generated.ts';
import type { Manner } from '../types.ts';
import { asTyped } from './breakDown.ts';
import { normalizeStoryboard } from './normalize.ts';

/**
 * What has been read of a script waits beside the film until it is in there. Every door keeps it here, and goes on with what
 * another one has left.
 */

/** What one wish leaves open is as the next one says, and in the end as usual. */
export function mannerOf(...wishes: readonly (Partial<Manner> | Dict)[]): Manner {
  const text = (key: keyof Manner): string => wishes.map((wish) => textOrEmpty(wish[key])).find(Boolean) ?? '';
  const angles = text('angleCoverage');
  return {
    systemPrompt: text('systemPrompt'),
    additionalContext: text('additionalContext'),
    lang: text('lang') === 'de' ? 'de' : 'en',
    detail: text('detail') || 'detailed',
    angleCoverage: angles === '1' || angles === '3' ? angles : '2',
    targetSec: wishes.map(({ targetSec }) => readNumber(targetSec)).find((seconds) => seconds > 0) ?? 0,
  };
}

const placeOf = (folder: string, script: string) => ({ folder, kind: 'script-import', source: printOf(asTyped(script)) });

/** Where the look waits that was read from a script: whoever asked for it may be gone before it has come. */
export const lookAside = (folder: string, script: string) => ({ ...placeOf(folder, script), kind: 'script-look', print: '' });

type Begun = { manner: Manner; answers: unknown[] };

/** Nothing once the script is in the film. */
export async function findBegun(folder: string, script: string): Promise<(Begun & { keptAt: number }) | undefined> {
  const kept = await lastKeptAside(placeOf(folder, script));
  if (!kept) return undefined;
  const manner = mannerOf(isDict(kept.print) ? kept.print : {});
  // Of which part an answer is can only be told by how they were ordered, which a damaged or an old file doesn't say.
  return { manner, answers: manner.systemPrompt ? kept.answers : [], keptAt: kept.keptAt };
}

/** A script in the manner in which it was begun, unless the wish differs: then it is read anew. */
export async function goOnWith(folder: string, script: string, wish: Partial<Manner>, usual: Partial<Manner>): Promise<Begun> {
  const begun = await findBegun(folder, script);
  const manner = mannerOf(wish, begun?.manner ?? {}, usual);
  return { manner, answers: begun && isDeepStrictEqual(manner, begun.manner) ? begun.answers : [] };
}

export const keepBegun = (folder: string, script: string, manner: Manner, answers: readonly unknown[]): Promise<void> =>
  keepAside({ ...placeOf(folder, script), print: manner }, answers);

/** For a script that is in a film by now, or of which nothing came. */
export async function forgetBegun(folder: string, script: string): Promise<void> {
  await forgetAside(placeOf(folder, script));
  await forgetAside(lookAside(folder, script));
}

export const storyboardsIn = (parts: readonly ScriptPart[], answers: readonly unknown[]): (GeneratedStoryboard | null)[] =>
  parts.map(({ scenes }, index) => {
    const answer = answerIn(answers[index]);
    if (!answer) return null;
    try {
      const storyboard = normalizeStoryboard(answer);
      stampSceneNumbers(storyboard, scenes);
      return storyboard;
    } catch (error) {
      console.warn('[script] a part that was kept can’t be used, and is read again:', error);
      return null;
    }
  });
