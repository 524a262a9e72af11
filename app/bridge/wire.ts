/**
 * How messages cross between page and main process: as JSON text, or, where bytes come along,
 * as one binary frame of the JSON's length, the JSON, and the bytes behind it.
 */
const PLACE = '$bytes';

type Part = Uint8Array<ArrayBuffer> | Blob;

const isBytes = (value: unknown): value is Part | ArrayBuffer =>
  value instanceof Uint8Array || value instanceof ArrayBuffer || value instanceof Blob;

/** Bytes travel as an argument, as an answer, or directly inside such a record; no deeper, which keeps films fast. */
function lift(value: unknown, parts: Part[], depth: number): unknown {
  if (isBytes(value)) {
    const part = value instanceof ArrayBuffer ? new Uint8Array(value) : value;
    parts.push(part);
    return { [PLACE]: part instanceof Blob ? part.size : part.byteLength };
  }
  if (depth === 0 || typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value);
  if (!entries.some(([, entry]) => isBytes(entry) || (depth > 1 && typeof entry === 'object'))) return value;
  const lifted = entries.map(([key, entry]) => [key, lift(entry, parts, depth - 1)] as const);
  return Array.isArray(value) ? lifted.map(([, entry]) => entry) : Object.fromEntries(lifted);
}

function settle(value: unknown, bytes: Uint8Array, at: { offset: number }, depth: number): unknown {
  if (typeof value !== 'object' || value === null) return value;
  const length = (value as Record<string, unknown>)[PLACE];
  if (typeof length === 'number') {
    at.offset += length;
    return bytes.slice(at.offset - length, at.offset);
  }
  if (depth > 0) {
    for (const [key, entry] of Object.entries(value)) {
      (value as Record<string, unknown>)[key] = settle(entry, bytes, at, depth - 1);
    }
  }
  return value;
}

/** The depth of `{ args: [{ buffer }] }`. */
const DEPTH = 3;

/** A message as text, or as the parts of its frame, of which a page may send some as blobs. */
export function partsOf(message: object): string | Part[] {
  const parts: Part[] = [];
  const value = lift(message, parts, DEPTH);
  if (!parts.length) return JSON.stringify(message);
  const head = new TextEncoder().encode(JSON.stringify(value));
  const length = new Uint8Array(4);
  new DataView(length.buffer).setUint32(0, head.length);
  return [length, head, ...parts];
}

export function decodeMessage(data: string | Uint8Array): unknown {
  if (typeof data === 'string') return JSON.parse(data);
  const length = new DataView(data.buffer, data.byteOffset).getUint32(0);
  const head: unknown = JSON.parse(new TextDecoder().decode(data.subarray(4, 4 + length)));
  return settle(head, data.subarray(4 + length), { offset: 0 }, DEPTH);
}

/** Whether a page's last save settled; `unfinished` when it did, but the page is in the middle of work that would be lost. */
export type Flushed = boolean | 'unfinished';

/** From the page. */
export type PageMessage =
  | { id: number; member: string; args: unknown[] }
  | { id: number; file: number }
  | { flushed: Flushed }
  | { blocked: string }
  | { quit: true }
  | { alive: true };

/** From the main process. */
export type MainMessage =
  | { id: number; answer?: unknown; error?: string }
  | { event: string; payload?: unknown }
  | { ping: true };
