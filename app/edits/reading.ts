import { asText, isDict, listOrEmpty, type Dict } from '../core/values.ts';
import type { Shot } from '../project/records.ts';

/** How the doors name things. Models write the same thing under many names, and leave keys empty. */

/** The text that addresses a shot: its code or, failing that, its id. */
export function shotKey(shot: Shot, isWanted: (key: string) => boolean): string | undefined {
  return [asText(shot.code), asText(shot.id)].find((key) => key !== '' && isWanted(key));
}

/** The first value among alternative names that is not blank. */
export function coalesceField(record: Dict, names: readonly string[]): unknown {
  const name = names.find((key) => Object.hasOwn(record, key) && asText(record[key]).trim() !== '');
  return name === undefined ? '' : record[name];
}

/** Whether one of the names is there at all, be it empty: that clears, where a missing one is an error. */
export const anyKeyPresent = (record: Dict, names: readonly string[]): boolean => names.some((key) => Object.hasOwn(record, key));

/** The edits of a call; an empty list beside a single edit counts as absent. */
export function editsOf(input: Dict): Dict[] {
  const edits = listOrEmpty(input.edits).filter(isDict);
  return edits.length ? edits : [input];
}
