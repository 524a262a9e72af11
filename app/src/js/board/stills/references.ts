import { html } from '../../../../core/escape.ts';
import { characterFinder } from '../../../../film/castTags.ts';
import type { Character, Project, Shot } from '../../../../project/records.ts';
import type { ImageModelEntry } from '../../../../providers/types.ts';
import { ask } from '../../common/questions.ts';
import { ignoresRefs, refModels, refTwinOf } from './models.ts';

export function castOf({ characters }: Pick<Project, 'characters'>, shot: Shot): Character[] {
  const find = characterFinder(characters);
  return [...new Set(shot.characters.flatMap((tag) => find(tag) ?? []))];
}

/** How many pictures a shot has to show a model: the photos of its cast and its own references. */
export const attachedRefs = (film: Pick<Project, 'characters'>, shot: Shot): number =>
  castOf(film, shot).reduce((count, { references }) => count + references.length, shot.references.length);

/** Asks before a model is paid that would not look at any of the references. */
export async function acceptsLostRefs(models: readonly ImageModelEntry[], key: string, count: number): Promise<boolean> {
  if (count === 0 || !ignoresRefs(models, key)) return true;
  const twin = refTwinOf(models, key);
  const other = refModels(models)[0]?.label;
  const advice = twin
    ? `Same model, reference mode: switch to "${twin.label}" — same look, and your references actually reach it.`
    : `For consistency, pick a Reference/Edit model${other ? ` (e.g. "${other}" — marked “· REF” in the list)` : ''}.`;
  return ask({
    title: 'Generate anyway WITHOUT the references?',
    message: html`
      <p>⚠ The selected model is TEXT-TO-IMAGE — it cannot use your ${count} reference image(s).
        They are discarded before the request is sent, so the result will NOT resemble them.</p>
      <p>${advice}</p>`,
    yes: 'Generate without',
  });
}
