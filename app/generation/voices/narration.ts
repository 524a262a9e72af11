import { join } from 'node:path';
import { messageOf } from '../../core/answers.ts';
import type { Job } from '../../jobs/jobs.ts';
import type { Web } from '../../net/web.ts';
import { probeMedia } from '../../render/ffmpeg/probes.ts';
import { buyInTurn, notBegunFor, type Piece } from '../runs/inTurn.ts';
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
  speech: Omit<Speech, 'ending'>,
  blocks: readonly NarrationBlock[],
  voiceFor: (speaker: string) => string,
  job: Job,
  onProgress: (step: VoProgress) => void,
): Promise<SpokenBlock[]> {
  const pieces = blocks.map(({ speaker, text }, index): Piece<Recording> => ({
    async prepare() {
      const voiceId = voiceFor(speaker);
      if (!voiceId) throw new Error(`no voice for "${speaker}"`);
      return {
        buy(run) {
          onProgress({ current: index + 1, total: blocks.length, phase: 'narration' });
          return recordLine(web, { ...speech, ending: run }, text, voiceId, `narr_${String(index).padStart(3, '0')}`);
        },
      };
    },
  }));
  const ran = await buyInTurn(pieces, job);
  const rest = notBegunFor(ran);
  return blocks.flatMap((block, index): SpokenBlock[] => {
    const outcome = ran.outcomes[index];
    if (!outcome || outcome === 'left out') return rest ? [{ ...block, error: rest }] : [];
    return [{ ...block, ...('made' in outcome ? outcome.made : { error: messageOf(outcome.error) }) }];
  });
}
