import { ignoresRefs, refModels, refTwinOf } from '../../../providers/modelChoice.ts';
import type { ImageModelEntry } from '../../../providers/types.ts';
import { ask } from './questions.ts';

/** Asks before a model is paid that would not look at any of the references. */
export async function acceptsLostRefs(models: readonly ImageModelEntry[], key: string, count: number): Promise<boolean> {
  if (count === 0 || !ignoresRefs(models, key)) return true;
  const twin = refTwinOf(models, key);
  const other = refModels(models)[0]?.label;
  const advice = twin
    ? `Same model, reference mode: switch to "${twin.label}" — same look, and your references actually reach it.`
    : other
      ? `For consistency, pick a Reference/Edit model (e.g. "${other}" — marked “· REF” in the list).`
      : 'None of your API keys is for a model that looks at pictures.';
  return ask({
    title: 'Generate anyway WITHOUT the references?',
    message:
      `⚠ The selected model is TEXT-TO-IMAGE — it cannot use your ${count} reference image(s). ` +
      `They are discarded before the request is sent, so the result will NOT resemble them.\n\n${advice}`,
    yes: 'Generate without',
    no: twin || other ? 'Choose another model' : 'Don’t generate',
  });
}
