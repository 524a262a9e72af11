/*
 * Has the rough notes in one of the dialog's two text fields rewritten by a text model and hands
 * the result to that field. The name of the field picks the direction that is sent along, so the
 * names in `KINDS` have to match those in the form's buttons.
 */
import { answering } from '../../../../core/answers.ts';
import { oneLine } from '../../../../core/values.ts';
import { api } from '../../common/api.ts';
import { withKeyFor } from '../../common/neededKeys.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { writeInto } from '../writing/intoField.ts';
import { compositeDialog, control } from './state.ts';

/** Rough notes become what models of pictures and clips understand. */

const SHORTEST_NOTES = 3;

/**
 * `direction` is sent with the notes; `result` only completes the sentence shown when the notes
 * are too short.
 */
const KINDS = Object.freeze({
  'bg-prompt': {
    result: 'a clean prompt',
    direction: oneLine(`Turn this into a rich ENGLISH image prompt for a BACKGROUND PLATE: environment only — no people, no main
      characters. Describe setting, lighting, atmosphere, depth and camera perspective, suitable for compositing real footage in
      front of it.`),
  },
  'merge-prompt': {
    result: 'a clean edit instruction',
    direction: oneLine(`Turn this into a precise ENGLISH video-edit instruction for a generative video model. State exactly what to
      CHANGE (e.g. the background outside the windows) and what to KEEP UNCHANGED (the people, their faces, the interior, the motion).
      CRITICAL: explicitly instruct the model to preserve the EXACT original camera angle, framing, lens and perspective — it must NOT
      rotate, reframe, re-angle or move the camera. One clear paragraph, no preamble.`),
  },
});

async function vcImprove(button: HTMLButtonElement, name: keyof typeof KINDS): Promise<void> {
  const field = control(compositeDialog(), name);
  const { result, direction } = KINDS[name];
  // Kept untrimmed, as the field held it, because `writeInto` is given it together with the new
  // text. The user can go on typing during the wait.
  const before = field.value;
  const desc = before.trim();
  if (desc.length < SHORTEST_NOTES) return toast(`Write a rough idea first — ✨ turns it into ${result}.`);
  const request = withKeyFor('texts', () => answering(() => api.refineShotDesc({ desc, direction })));
  const answer = await working(button, '⏳ improving…', request);
  // Without an answer there is neither a text nor an error to show, so the field stays as it is.
  if (!answer) return;
  if (answer.ok) writeInto(field, before, answer.refined);
  else toast(`Improve failed: ${answer.error || 'unknown'}`);
}

publish({ vcImprove });
