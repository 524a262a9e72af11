/*
 * Turns narration into recordings, one block after the other, and reports on each as it goes.
 * Every block becomes a piece whose voice is looked up before its purchase is offered, and the
 * shared runner decides when each is bought. Its outcomes come back by position and are matched to
 * the blocks again, as a recording or an error.
 */
import { join } from 'node:path';
import { messageOf } from '../../core/answers.ts';
import type { Job } from '../../jobs/jobs.ts';
import type { Web } from '../../net/web.ts';
import { probeMedia } from '../../render/ffmpeg/probes.ts';
import { buyInTurn, notBegunFor, type Piece } from '../runs/inTurn.ts';
import { recordParts, type Speech } from './speak.ts';
import type { NarrationBlock, Recorded, SpokenBlock, VoProgress } from './types.ts';

/** Speaks one text on its own and tells how long it takes to say. */
export async function recordLine(web: Web, speech: Speech, text: string, voiceId: string, base: string): Promise<Recorded> {
  const relativePath = await recordParts(web, speech, [{ line: text, voiceId }], base);
  // Without ffmpeg nothing is measured, and 0 stands for an unknown length.
  const seconds = speech.ffmpeg ? (await probeMedia(speech.ffmpeg, join(speech.folder, relativePath))).dur : 0;
  return { relativePath, seconds, voiceId };
}

/** Speaks blocks of a screenplay's narration, and tells of each recording as soon as it is there. */
export async function speakBlocks(
  web: Web,
  speech: Omit<Speech, 'ending'>,
  blocks: readonly (NarrationBlock & { block: number })[],
  voiceFor: (speaker: string) => string,
  job: Job,
  onProgress: (step: VoProgress) => void,
): Promise<SpokenBlock[]> {
  const pieces = blocks.map(({ speaker, text, block }, index): Piece<Recorded> => ({
    async prepare() {
      // A missing voice throws here, before there is anything to buy, so such a block costs
      // nothing.
      const voiceId = voiceFor(speaker);
      if (!voiceId) throw new Error(`no voice for "${speaker}"`);
      return {
        async buy(run) {
          const step: VoProgress = { current: index + 1, total: blocks.length, phase: 'narration' };
          onProgress(step);
          // The name uses the block's own number, not its place in this run: block 7 gives
          // narr_007 even when it is spoken alone.
          const recorded = await recordLine(web, { ...speech, ending: run }, text, voiceId, `narr_${String(block).padStart(3, '0')}`);
          onProgress({ ...step, spoken: { ...recorded, block } });
          return recorded;
        },
      };
    },
  }));
  const ran = await buyInTurn(pieces, job);
  const rest = notBegunFor(ran);
  return blocks.flatMap(({ speaker, text }, index): SpokenBlock[] => {
    const outcome = ran.outcomes[index];
    // A block that never had its turn has no outcome. It is listed with the reason if the run
    // gives one and is omitted otherwise, so the result can be shorter than the input.
    if (!outcome || outcome === 'left out') return rest ? [{ speaker, text, error: rest }] : [];
    return [{ speaker, text, ...('made' in outcome ? outcome.made : { error: messageOf(outcome.error) }) }];
  });
}
