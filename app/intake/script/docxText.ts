import { crc32, inflateRawSync } from 'node:zlib';
import { isNamedSceneNumber, isSceneHeading } from './scenes.ts';

/** Far above any script's, and little enough for the memory, whatever the archive says of itself. */
const MAX_XML_BYTES = 64 * 1024 * 1024;
const DOCUMENT = /^word\/document\d*\.xml$/i;

const TAG = /<(\/?)(w:p|w:t|w:tab|w:br|w:cr|w:noBreakHyphen|w:del|w:moveFrom|mc:Fallback)((?:[\s/][^<>]*)?)>([^<]*)/g;
/** Text that Word keeps and does not show: deleted, moved away, or a second copy for older readers. */
const UNSEEN = new Set(['w:del', 'w:moveFrom', 'mc:Fallback']);
const CHARACTERS = new Map([
  ['w:br', '\n'], ['w:cr', '\n'], ['w:noBreakHyphen', '-'],
  ['lt', '<'], ['gt', '>'], ['amp', '&'], ['quot', '"'], ['apos', "'"],
]);

function unzip(zip: Buffer, wanted: RegExp): Buffer {
  const end = zip.lastIndexOf('PK\x05\x06');
  if (end < 0) throw new Error('no archive');
  let at = zip.readUInt32LE(end + 16);
  for (let left = zip.readUInt16LE(end + 10); left > 0; left--) {
    const nameEnd = at + 46 + zip.readUInt16LE(at + 28);
    if (wanted.test(zip.toString('utf8', at + 46, nameEnd))) {
      const local = zip.readUInt32LE(at + 42);
      const start = local + 30 + zip.readUInt16LE(local + 26) + zip.readUInt16LE(local + 28);
      const packed = zip.subarray(start, start + zip.readUInt32LE(at + 20));
      const stored = zip.readUInt16LE(at + 10) === 0;
      const bytes = stored ? packed : inflateRawSync(packed, { maxOutputLength: MAX_XML_BYTES });
      if (crc32(bytes) !== zip.readUInt32LE(at + 16)) throw new Error('wrong checksum');
      return bytes;
    }
    at = nameEnd + zip.readUInt16LE(at + 30) + zip.readUInt16LE(at + 32);
  }
  throw new Error('no document in the archive');
}

const decodeEntities = (text: string): string =>
  text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (whole, decimal?: string, hex?: string, name?: string) => {
    const code = decimal ? Number(decimal) : parseInt(hex ?? '', 16);
    return code ? String.fromCodePoint(code) : (CHARACTERS.get(name ?? '') ?? whole);
  });

/** "NARRATOR (V.O.)", "Anna (off)": who is not seen speaking. */
const UNSEEN_SPEAKER = /^.{1,40}\(\s*(v\.?\s*o|o\.?\s*[sc]|off)\.?\s*\)$/i;
const NAME = /^(?=.{1,40}$)[^\p{Ll}]*\p{Lu}[^\p{Ll}]*(?<![.!?…,;:–-])$/u;
const REMARK = /^\(.*\)$/;

function isName(paragraph: string): boolean {
  const text = paragraph.trim().replace(/ ?:$/, '');
  if (isSceneHeading(text) || isNamedSceneNumber(text)) return false;
  return UNSEEN_SPEAKER.test(text) || NAME.test(text.replace(/\s*\(.*\)$/, ''));
}

/** Screenplays know a speech by the name right above it, which in a document is a paragraph of its own. */
function joined([first = '', ...others]: readonly string[]): string {
  let text = first;
  let isOpen = isName(first);
  for (const paragraph of others) {
    const opens = isName(paragraph);
    text += (isOpen && !opens && !isSceneHeading(paragraph) ? '\n' : '\n\n') + paragraph;
    isOpen = opens || (isOpen && REMARK.test(paragraph.trim()));
  }
  return text;
}

/** The paragraphs of a document with a blank line between, and line breaks where it has them. */
function documentText(xml: string): string {
  const paragraphs: string[] = [];
  let paragraph = '';
  let unseen = 0;
  for (const [, closing, name = '', attributes = '', text = ''] of xml.matchAll(TAG)) {
    const isEmpty = attributes.endsWith('/');
    if (UNSEEN.has(name)) {
      if (!isEmpty) unseen += closing ? -1 : 1;
    } else if (unseen) {
      continue;
    } else if (name === 'w:p') {
      // A text box has paragraphs inside of a paragraph, so that both ends are a border.
      if (paragraph.trim()) paragraphs.push(paragraph);
      paragraph = '';
    } else if (!closing) {
      if (name === 'w:t') paragraph += isEmpty ? '' : decodeEntities(text);
      // With attributes it is a tab stop of the paragraph, not a tab in its text.
      else if (name === 'w:tab') paragraph += attributes === '/' ? '\t' : '';
      else paragraph += CHARACTERS.get(name) ?? '';
    }
  }
  return joined(paragraphs);
}

export function docxText(bytes: Buffer): string {
  let xml: Buffer;
  try {
    xml = unzip(bytes, DOCUMENT);
  } catch (cause) {
    const reason = 'This is no DOCX document, or it is damaged or password-protected.';
    throw new Error(`${reason} Save it as .docx without a password.`, { cause });
  }
  return documentText(xml.toString());
}
