/*
 * Builds the tools that write texts for shots, by wrapping entries of `EDITS` in `editTool`. Four
 * of them go through `textTool`, which adds an event with the changed ids and a note on what was
 * written or cleared; story and voice-over pass no such options.
 */
import { EDITS } from '../../edits/index.ts';
import type { TextsSet } from '../../edits/texts.ts';
import { assetsChanged, editTool } from './changing.ts';
import type { FreeTools } from './tool.ts';

/** What is written about shots and spoken in them. */

const textTool = (edit: typeof EDITS.set_shot_prompt, noteFor: (codes: string, isOne: boolean) => string) =>
  editTool(edit, {
    event: ({ updatedIds }: TextsSet) => assetsChanged('prompt', updatedIds),
    // `updatedIds` serves the event alone and is taken out here, so the model reads codes and no
    // ids from it.
    tell({ updatedIds: _, note, ...set }) {
      const { updated, cleared = [] } = set;
      // With `updated` S01 and S02 and `cleared` S02, only S01 counts as written, and the note
      // goes on with "Cleared for S02."
      const written = updated.filter((code) => !cleared.includes(code));
      // An empty list gives 0 here, which the filter drops, so no sentence appears without codes.
      const notes = [written.length && noteFor(written.join(', '), written.length === 1), cleared.length && `Cleared for ${cleared.join(', ')}.`, note];
      return { ok: true, ...set, note: notes.filter(Boolean).join(' ') };
    },
  });

const these = (isOne: boolean): string => (isOne ? 'this shot' : 'these shots');

export const textTools = {
  set_shot_prompt: textTool(
    EDITS.set_shot_prompt,
    (codes, isOne) => `Prompt${isOne ? '' : 's'} updated for ${codes}. Call generate_images for ${these(isOne)} to render the new look.`,
  ),
  set_shot_title: textTool(
    EDITS.set_shot_title,
    (codes, isOne) => `Heading${isOne ? '' : 's'} set for ${codes}. Nothing was re-rendered and no image prompt was touched.`,
  ),
  set_shot_motion: textTool(
    EDITS.set_shot_motion,
    (codes, isOne) => `Motion prompt${isOne ? '' : 's'} set for ${codes}. Call generate_videos for ${these(isOne)} to animate the still with it.`,
  ),
  set_shot_blocking: textTool(
    EDITS.set_shot_blocking,
    (codes) =>
      `Blocking set for ${codes}. It rides into generate_images automatically as an authoritative STAGING line. To actually move characters ` +
      'into these positions while keeping their likeness, render on a text-to-image model that takes references (list_models), not the ' +
      'pixel-holding edit model — or use noRefs if identity does not matter.',
  ),
  set_shot_story: editTool(EDITS.set_shot_story),
  set_shot_vo: editTool(EDITS.set_shot_vo),
} satisfies Partial<FreeTools>;
