/*
 * Turns the merge form of the open composite dialog into an order for a model and reports how it
 * ended. The dialog supplies clips, prompt and model; the checks run from cheap to slow, and only
 * the last of them waits for an answer. The order goes through `writeThroughMain` as a callback,
 * while the button and the status line show that it is under way.
 */
import { CANCELLED, refuse } from '../../../../core/answers.ts';
import { api } from '../../common/api.ts';
import { hasKeyFor } from '../../common/neededKeys.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { offerToStop } from '../../common/underWay.ts';
import { working } from '../../common/working.ts';
import { theLookOf } from '../../common/film/asked.ts';
import { workOn } from '../drawing/index.ts';
import { writeThroughMain } from '../persistence/throughMain.ts';
import { tellGenError } from '../../common/failures.ts';
import { compositeDialog, control } from './state.ts';

/** A model makes the clip anew before the background, in place of a key. */

const SHORTEST_PROMPT = 8;

async function vcMergeRun(button: HTMLButtonElement): Promise<void> {
  const dialog = compositeDialog();
  const { shotId, shotCode, fg, bg } = dialog.data;
  const running = workOn('clip', shotId);
  if (running) return offerToStop(running);
  if (!fg) return toast('Pick a foreground clip first (section 1).');
  const prompt = control(dialog, 'merge-prompt').value.trim();
  if (prompt.length < SHORTEST_PROMPT) return toast('Describe the merge first — what background, what to keep.');
  // The dialog can be closed while the key is being asked for, so whether it is open is tested
  // after the wait, not before.
  if (!(await working(button, '⏳ …', hasKeyFor('merge'))) || !dialog.isOpen()) return;
  // Only a still can serve as reference. A background that is a clip, or none at all, leaves the
  // path empty, and the status line then tells the user to rely on the prompt.
  const refImagePath = bg?.isImage ? bg.path : '';
  const model = control(dialog, 'merge-model').value;

  const status = control(dialog, 'merge-status');
  status.hidden = false;
  status.querySelector('output')!.textContent = refImagePath
    ? 'Running on your Atlas key — re-rendering with the background reference…'
    : 'Running on your Atlas key — re-rendering (no reference image; describe the background in the prompt)…';
  status.scrollIntoView({ block: 'nearest' });
  // The callback tests again whether the dialog is open at the moment it is run, so closing the
  // dialog before then ends in CANCELLED without a call to the model.
  const order = writeThroughMain('AI merge', theLookOf(shotId), async () =>
    dialog.isOpen() ? api.aiMerge({ fgPath: fg.path, shotId, shotCode, prompt, model, refImagePath }) : refuse(CANCELLED),
  );
  const made = await working(button, '⏳ merging… (1–3 min)', order);
  status.hidden = true;
  // A failure leaves the dialog open with its fields, so the prompt can be changed and sent again.
  if (!made.ok) return tellGenError(made.error, prompt, 'AI merge');
  dialog.close();
  toast('✓ AI merge saved to the shot', 4000);
}

// `vcMergeOpen` asks for the key only if the section around the element is not open yet; an open
// one answers true at once.
publish({
  vcMergeRun,
  /** Before the instruction is written. */
  vcMergeOpen: ({ parentElement }: HTMLElement) => (parentElement as HTMLDetailsElement).open || hasKeyFor('merge'),
});
