import { HEAD } from './modelHead.ts';

/**
 * Whether bytes may be a picture, a clip or a sound: those begin in too many ways to list, but never as text does. What
 * is fetched under such a name is often a sentence that says why there is none.
 */
export function isMedia(bytes: Uint8Array): boolean {
  const head = bytes.subarray(0, HEAD);
  return head.includes(0) || head.includes(0xff);
}
