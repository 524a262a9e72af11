/** The picture in a data URL: what its sender calls its format, and its bytes; null when there is none. */
export function imageOf(url: unknown): { type: string; bytes: Buffer } | null {
  if (typeof url !== 'string') return null;
  const [head, type] = /^data:image\/([a-z0-9+.-]+);base64,/i.exec(url.slice(0, 200)) ?? [];
  if (!head || url.length === head.length) return null;
  const payload = url.slice(head.length);
  // Searched for what may not be there: to match millions of characters would exhaust the expression's stack.
  return /[^a-z0-9+/=]/i.test(payload) ? null : { type: type!, bytes: Buffer.from(payload, 'base64') };
}
