/** Ids of acts, layers, shots, places and timeline records: letters, digits, "_" and "-". */
export const ID_OK = /^[A-Za-z0-9_-]+$/;
const ALPHABET = '0123456789abcdefghijklmnopqrstuvwxyz';

export const isId = (value: unknown): value is string => typeof value === 'string' && ID_OK.test(value);

/** Everything but the characters an id may hold, removed. */
export const idCharacters = (text: string): string => text.replace(/[^A-Za-z0-9_-]/g, '');

/** Random characters of the digits and lower-case letters, evenly spread. */
export function randomBase36(length: number): string {
  let text = '';
  while (text.length < length) {
    for (const byte of crypto.getRandomValues(new Uint8Array(length * 2))) {
      // 252 is the largest multiple of 36 a byte can reach; higher values would favour some characters.
      if (byte < 252 && text.length < length) text += ALPHABET[byte % 36];
    }
  }
  return text;
}

/** The present moment, as the names of new media carry it. */
export const timeStamp = (): string => Date.now().toString(36);

export const uid = (): string => randomBase36(7);

export const safeId = (value: unknown): string => (isId(value) ? value : uid());

/** The 16 hexadecimal characters that records made by tools are named with. */
export const hexId = (): string => crypto.randomUUID().replaceAll('-', '').slice(0, 16);
