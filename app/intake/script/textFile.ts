/** Windows-1252 from 0x80 to 0x9f, where the platform's own decoder gives control characters instead. */
const WINDOWS_1252 = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';

const windows1252 = (bytes: Buffer): string =>
  bytes.toString('latin1').replace(/[\x80-\x9f]/g, (character) => WINDOWS_1252[character.charCodeAt(0) - 0x80]!);

/**
 * The text of a plain text file: UTF-16 when a mark at its start says so, else UTF-8, else the
 * "ANSI" of simple editors and older screenwriting programs.
 */
export function decodeTextFile(bytes: Buffer): string {
  const mark = bytes.toString('hex', 0, 2);
  if (mark === 'fffe') return new TextDecoder('utf-16le').decode(bytes);
  if (mark === 'feff') return new TextDecoder('utf-16be').decode(bytes);
  if (bytes.subarray(0, 8000).includes(0)) {
    throw new Error('This is not a text file. Save the script as plain text (UTF-8) and try again.');
  }
  const text = new TextDecoder().decode(bytes);
  return text.includes('\ufffd') ? windows1252(bytes) : text;
}
