import { typeInto } from '../../common/elements.ts';

/**
 * Takes over what a model wrote for a field that held `before` when it was asked: whoever has gone on typing keeps that.
 * Answers whether the field is still there.
 */
export function writeInto(field: HTMLInputElement, before: string, words: string): boolean {
  if (!field.isConnected) return false;
  typeInto(field, field.value === before ? words : `${field.value}\n\n${words}`);
  return true;
}
