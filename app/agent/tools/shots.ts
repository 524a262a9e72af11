import { EDITS } from '../../edits/index.ts';
import { WAY_BACK } from '../../project/wayBack.ts';
import { editTool } from './changing.ts';
import type { FreeTools } from './tool.ts';

/** Which shots there are, in which order, and how each is taken. */

const NO_UNDO = 'This cannot be undone with Ctrl+Z.';

/** A long film would be told twice. */
const MOST_TWICE = 60;

const inserts = (reAnchored = 0): string => (reAnchored ? `, ${reAnchored} insert(s) re-anchored` : '');

export const shotTools = {
  add_shots: editTool(EDITS.add_shots, {
    tell: (done) => {
      const codes = done.added.map(({ code, id }) => `${code} (id ${id})`).join(', ');
      const note =
        `Created ${done.added.length} empty shot(s) in ${done.act} / ${done.layer}. Their exact code(s): ${codes}. Address the shot from now ` +
        'on by EXACTLY this code (or its id) — do not invent a different one — when you set the prompt, tag characters, attach references, ' +
        `or generate. They have no picture yet. ${NO_UNDO}`;
      return { ...done, note };
    },
  }),
  delete_shots: editTool(EDITS.delete_shots, {
    tell: (done) => ({ ...done, note: `Deleted ${done.deleted.length} shot(s); ${done.remaining} left${inserts(done.reAnchored)}. ${NO_UNDO} ${WAY_BACK}` }),
  }),
  reorder_shots: editTool(EDITS.reorder_shots, {
    tell: ({ note = '', ...done }) => {
      const order = done.order.length > MOST_TWICE ? 'it stands in `order`.' : done.order.join(' → ');
      return { ...done, note: `New order: ${order}${note && `\n${note}`}` };
    },
  }),
  prune_empty_acts: editTool(EDITS.prune_empty_acts, {
    tell: ({ note = 'Nothing to remove.', ...done }) => {
      const { removed, remaining } = done;
      return { ...done, ...(!removed.length && { skipped: true }), note: removed.length ? `Removed ${removed.length} empty act(s): ${removed.join(', ')}. ${remaining} act(s) left.` : note };
    },
  }),

  set_shot_location: editTool(EDITS.set_shot_location, {
    tell: (done) => ({
      ...done,
      note: done.location
        ? `Tagged ${done.updated} shot(s) → location "${done.location}". (Re)generate their images on a reference/edit model to lock the space.`
        : `Cleared the location on ${done.updated} shot(s).`,
    }),
  }),
  set_shot_camera: editTool(EDITS.set_shot_camera, {
    tell: (done) => ({
      ...done,
      note:
        `Set the camera size on ${done.updated.length} shot(s). Shots tagged to a location now pull the matching plate of its sheet ` +
        `(wide→establishing, OTS→reverse, close-up→detail) — (re)generate them on a reference/edit model to see it.${done.note ? ` ${done.note}` : ''}`,
    }),
  }),
  set_shot_duration: editTool(EDITS.set_shot_duration),
  set_shot_beat: editTool(EDITS.set_shot_beat, {
    tell: (done) => ({
      ...done,
      note: done.grouped
        ? `Grouped ${done.grouped.length} shots into one continuity beat, anchored on ${done.anchor}. (Re)generate the non-anchor shots on a ` +
          `reference/edit model — they now keep ${done.anchor}'s exact staging (same seat/position), only the camera changes.`
        : `Unlinked ${done.unlinked} shot(s) — each is its own beat again.`,
    }),
  }),
} satisfies Partial<FreeTools>;
