import { join } from 'node:path';
import { CANCELLED, messageOf } from '../../core/answers.ts';
import { isPointless } from '../../net/orders.ts';
import type { Web } from '../../net/web.ts';
import { probeMedia } from '../../render/ffmpeg/probes.ts';
import { recordParts, type Speech } from './speak.ts';
import type { NarrationBlock, SpokenBlock, VoProgress } from './types.ts';

type Recording = { relativePath: string; seconds: number; voiceId: string };

/** Speaks one text on its own and tells how long it takes to say. */
export async function recordLine(web: Web, speech: Speech, text: string, voiceId: string, base: string): Promise<Recording> {
  const relativePath = await recordParts(web, speech, [{ line: text, voiceId }], base);
  const seconds = speech.ffmpeg ? (await probeMedia(speech.ffmpeg, join(speech.folder, relativePath))).dur : 0;
  return { relativePath, seconds, voiceId };
}

/** Speaks the narration of a screenplay, block by block. */
export async function speakBlocks(
  web: Web,
  speech: Speech & { signal: AbortSignal },
  blocks: readonly NarrationBlock[],
  voiceFor: (speaker: string) => string,
  onProgress: (step: VoProgress) => void,
): Promise<SpokenBlock[]> {
  const spoken: SpokenBlock[] = [];
  for (const [index, block] of blocks.entries()) {
    if (speech.signal.aborted) break;
    const voiceId = voiceFor(block.speaker);
    if (!voiceId) {
      spoken.push({ ...block, error: `no voice for "${block.speaker}"` });
      continue;
    }
    onProgress({ current: index + 1, total: blocks.length, phase: 'narration' });
    try {
      spoken.push({ ...block, ...(await recordLine(web, speech, block.text, voiceId, `narr_${String(index).padStart(3, '0')}`)) });
    } catch (error) {
      const reason = messageOf(error);
      if (reason === CANCELLED) break;
      // Whoever has run out of credit gets no further block either.
      const refused = isPointless(error) ? blocks.slice(index) : [block];
      spoken.push(...refused.map((one) => ({ ...one, error: reason })));
      if (isPointless(error)) break;
    }
  }
  return spoken;
}
