import type { AgentProvider, ContentBlock } from '../types.ts';
import { textBlock } from './history.ts';

export const MAX_ATTACHMENTS = 20;
const MAX_BASE64 = 9 * 1024 * 1024;
const NAME_LENGTH = 80;

const PICTURE = /^data:(image\/[A-Za-z0-9.+-]+);base64,(?=[^])/;

const CLAUDE_ONLY =
  'Referenzbilder gehen momentan nur mit einem Claude-Modell — stell den Agenten oben auf Claude und zieh das Bild nochmal rein.';

/**
 * What the user says, with the pictures that go along. Each is labelled by its place among all of the conversation,
 * where earlier labels can still be read: tools name it by that number.
 */
export function buildUserContent(
  message: string,
  dataUrls: readonly string[],
  provider: AgentProvider,
  names: readonly string[] = [],
  before = 0,
): { content: string | ContentBlock[] } | { error: string } {
  const text = message.trim();
  if (dataUrls.length && provider === 'openai') return { error: CLAUDE_ONLY };
  const pictures = dataUrls.slice(0, MAX_ATTACHMENTS).flatMap((url, index): ContentBlock[] => {
    const [start, type] = PICTURE.exec(url) ?? [];
    if (!start || !type || url.length - start.length > MAX_BASE64) return [];
    const name = (names[index] ?? '').trim().slice(0, NAME_LENGTH);
    const place = before + index;
    const label = `[Referenzbild ${place + 1}${name && `: ${name}`} — seedAttachmentIndex ${place}]`;
    return [textBlock(label), { type: 'image', source: { type: 'base64', media_type: type, data: url.slice(start.length) } }];
  });
  if (!pictures.length) return text ? { content: text } : { error: 'Empty message.' };
  return { content: [...(text ? [textBlock(text)] : []), ...pictures] };
}
