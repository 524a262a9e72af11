import { freeName } from '../core/fileNames.ts';
import { asText, folded } from '../core/values.ts';
import type { Shot } from './records.ts';

type Coded = Pick<Shot, 'code'>;

const codeKey = (code: unknown): string => folded(asText(code));

/** Gives shots codes that no other has: whoever asks for one by its code would else get, and pay for, all of them. */
export function codesApart(shots: readonly Coded[], others: readonly Coded[]): void {
  const taken = new Set(others.map(({ code }) => codeKey(code)));
  for (const shot of shots) {
    if (shot.code) shot.code = freeName((code) => taken.has(codeKey(code)), shot.code);
    taken.add(codeKey(shot.code));
  }
}
