import { EDITS } from '../../edits/index.ts';
import { assetsChanged, editTool } from './changing.ts';
import type { FreeTools } from './tool.ts';

/** Who plays, in which shots, and in whose voice. */

const shots = (count: number): string => `${count} shot${count === 1 ? '' : 's'}`;

export const castTools = {
  set_character: editTool(EDITS.set_character, {
    event: assetsChanged('characters'),
    tell: (done) => ({
      ...done,
      note: done.created
        ? 'Created. It has NO reference picture yet, so shots tagged with this character are guided by the description alone — attach one ' +
          'with add_character_reference, or render a sheet with generate_character_sheet.'
        : done.note ?? (done.character.references
          ? 'Updated. Stills go on following the reference pictures.'
          : 'Updated. Shots tagged with this character will use the new description the next time they are rendered.'),
    }),
  }),
  delete_character: editTool(EDITS.delete_character, {
    tell: ({ deleted, notFound }) => ({
      ok: true,
      deleted,
      notFound,
      note:
        `Deleted ${deleted.length} character${deleted.length === 1 ? '' : 's'}: ${deleted.join(', ')}` +
        `${notFound.length ? `. Not found: ${notFound.join(', ')}` : ''}. The reference image files stay on disk; the characters and ` +
        'their shot tags are removed.',
    }),
  }),
  set_shot_characters: editTool(EDITS.set_shot_characters, {
    tell: ({ updated, notFound, unknown = [], unchanged }) => {
      const changed = updated.filter(({ added, removed }) => added.length || removed.length).length;
      const note = [
        `Retagged ${shots(updated.length)} (${changed} changed). Only the tagged characters' reference photos are sent now, so faces stop mixing.`,
        notFound.length && `Not found: ${notFound.join(', ')}.`,
        unknown.length && `Unknown character name(s): ${unknown.join(', ')} — check list_characters.`,
        unchanged && `Left as they were, since nobody named for them exists: ${unchanged.join(', ')}.`,
      ];
      return { ok: true, updated, notFound, unknown, ...(unchanged && { unchanged }), note: note.filter(Boolean).join(' ') };
    },
  }),
  assign_voice: editTool(EDITS.assign_voice, {
    event: assetsChanged('voices'),
    tell: ({ note, ...done }) => {
      const voices = done.assigned.map(({ speaker, voice }) => `${speaker} → ${voice}`).join(', ');
      return { ...done, note: `Voice assigned: ${voices}. Now call generate_voiceovers to speak the lines.${note ? ` ${note}` : ''}` };
    },
  }),
} satisfies Partial<FreeTools>;
