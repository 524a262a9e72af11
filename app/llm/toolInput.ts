import { isDict, type Dict } from '../core/values.ts';

/** What a model hands to a tool. An answer may end at its limit within it; the tool then says what is missing. */
export function inputOf(json: string): Dict {
  try {
    const input: unknown = JSON.parse(json || '{}');
    return isDict(input) ? input : {};
  } catch {
    return {};
  }
}
