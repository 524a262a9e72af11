import { breakDown, composeContext, partsOfScript } from '../../../../ai/storyboard/breakDown.ts';
import type { GeneratedAnswer, StoryboardWish } from '../../../../ai/types.ts';
import { partsMissing, type Draft } from './draft.ts';

/** Reads a script part by part. */

const DETAIL = 'medium';

let isStopping = false;

/** No part begins any more; the one at the service is paid for, and comes to its end. */
export const stopReading = (): boolean => (isStopping = true);

export const partsOf = ({ script, targetSec }: Pick<Draft, 'script' | 'targetSec'>) => partsOfScript({ script, targetSec, detail: DETAIL });

type Reader = {
  read(wish: StoryboardWish): Promise<GeneratedAnswer>;
  /** Which of the parts that were missing begins, counted from 1. */
  onPart(part: number): void;
  /** Called after every part, before the next one begins. */
  keep(draft: Draft): Promise<void>;
};

/** Reads the parts that the draft lacks into it, until all are there or somebody stops it. */
export async function readMissing(draft: Draft, { read, onPart, keep }: Reader): Promise<void> {
  const { approach, presetId, lang } = draft;
  const missing = partsMissing(draft);
  isStopping = false;
  const reading = breakDown(partsOf(draft), missing, draft, (part, index) => {
    onPart(missing.indexOf(index) + 1);
    return read({ presetId, lang, detail: DETAIL, ...(approach && { additionalContext: composeContext({ approach }) }), ...part });
  });
  for await (const index of reading) {
    if (draft.storyboards[index]) await keep(draft);
    if (isStopping) break;
  }
}
