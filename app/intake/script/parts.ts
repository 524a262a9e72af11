import type { ScriptScene } from '../../project/records.ts';
import { placesOf, sceneTexts } from './scenes.ts';

type Scene = Pick<ScriptScene, 'n' | 'num'>;

/** A piece of a script that is broken down by itself, and what it is within the whole. */
export type ScriptPart = {
  text: string;
  /** Its share of the film's length in seconds; 0: any. */
  targetSec: number;
  /** Its scenes with their places in the whole script, the one it begins in the middle of included. */
  scenes: Scene[];
  /** The numbers of the first and the last of them; absent when the script prints some numbers, but not these. */
  numbers?: [first: number, last: number];
  beginsWithin: boolean;
};

const SHORTEST_SEC = 3;

const firstLine = (text: string): string => text.trimStart().split('\n', 1)[0]!;

/** Places the pieces that a script was cut into, for a film of the given length. */
export function scriptParts(chunks: readonly string[], targetSec = 0): ScriptPart[] {
  const length = chunks.reduce((sum, { length }) => sum + length, 0);
  let last: Scene | undefined;
  const parts = chunks.map((text) => {
    const own = sceneTexts(text);
    const beginsWithin = last !== undefined && firstLine(own[0]?.text ?? '') !== firstLine(text);
    const count = last?.n ?? 0;
    const scenes: Scene[] = [...(beginsWithin ? [last!] : []), ...own.map(({ num }, index) => ({ n: count + index + 1, num }))];
    last = scenes.at(-1) ?? last;
    const share = Math.max(SHORTEST_SEC, Math.round((targetSec * text.length) / length));
    return { text, targetSec: targetSec > 0 ? share : 0, scenes, beginsWithin };
  });
  const all = [...new Set(parts.flatMap(({ scenes }) => scenes))];
  for (const [index, n] of placesOf(all).entries()) all[index]!.n = n;
  const isPrinted = parts.some(({ scenes }) => scenes.some(({ num }) => num !== null));
  return parts.map((part) => {
    const [first, last] = [part.scenes[0], part.scenes.at(-1)].map((scene) => (isPrinted ? scene?.num : scene?.n));
    return first && last ? { ...part, numbers: [first, last] } : part;
  });
}
