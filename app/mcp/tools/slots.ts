/*
 * Declares the tools that add, recode, delete and reorder shots and remove empty acts. Each one
 * pairs an edit defined elsewhere with a description and an input schema, and the arguments go
 * through `asGiven`. Where an answer needs shaping for the agent, a `tell` function picks fields
 * out of the edit's result. No rule about codes or layers is enforced here beyond the types and
 * the cap on new shots in the schemas.
 */
import { z } from 'zod';
import { EDITS } from '../../edits/index.ts';
import { addCodedShots } from '../../edits/slots.ts';
import { WAY_BACK } from '../../project/wayBack.ts';
import { asGiven, editTool } from '../editTool.ts';

/** The shape of the film: which shots there are, under which codes and in which order. */

const FINAL = 'Ctrl+Z in the app does not undo this. FREE.';

/**
 * A shot may be given as a plain string or as an object. Every field of the object is optional, so
 * a title without a code passes the schema, and it is left to the edit to deal with what is
 * missing.
 */
const shotSpec = z.union([
  z.string(),
  z.object({
    code: z.string().optional(),
    title: z.string().optional(),
    desc: z.string().optional().describe('Image prompt / description.'),
    duration: z.number().optional().describe('Seconds.'),
  }),
]);

/**
 * The descriptions are what the agent goes by, so a promise such as "all or nothing" has to change
 * along with the edit behind it.
 */
export const slotTools = [
  editTool('zemro_add_shots', addCodedShots, {
    description:
      'Create empty shots (no image yet) to prompt, tag and generate into later: by `count` with default names, or by `shots` with stable production ' +
      `codes of your own. A code that already exists is refused, and nothing is created then. Answers the exact codes to use from now on. ${FINAL}`,
    schema: {
      count: z.number().optional(),
      shots: z.array(shotSpec).max(200).optional().describe('Up to 200.'),
      act: z.union([z.string(), z.number()]).optional().describe('Counted from 1, or its title.'),
      layer: z.union([z.string(), z.number()]).optional().describe('A is the main line, B and later hold inserts.'),
      after: z.string().optional().describe('Put them right behind this shot.'),
    },
    input: asGiven,
    // Cuts the added shots down to code and id, which is all that is needed to address them.
    // `added` becomes a number: three new shots give `added: 3` and three pairs in `shots`.
    // `reAnchored` is left out when there is nothing to report.
    tell: ({ added, codes, act, layer, reAnchored }) => ({
      added: added.length,
      codes,
      shots: added.map(({ code, id }) => ({ code, id })),
      act,
      layer,
      ...(reAnchored && { reAnchored }),
      note: 'Address these shots by their exact code(s) from now on.',
    }),
  }),
  editTool('zemro_set_shot_code', EDITS.set_shot_code, {
    description:
      'Give existing shots stable production codes. The code is what every tool and the board use to address a shot; the shot id never changes. ' +
      'One or many, all or nothing. FREE.',
    schema: {
      shot: z.string().optional().describe('The shot’s current code or id.'),
      code: z.string().optional().describe('Its new code.'),
      renames: z.array(z.object({ shot: z.string(), code: z.string() })).optional().describe('Up to 500.'),
    },
    input: asGiven,
  }),
  editTool('zemro_delete_shots', EDITS.delete_shots, {
    description: `Delete shots by code or id, re-homing any insert that hung off them. ${FINAL}`,
    schema: {
      shots: z.array(z.string()).optional().describe('Shot codes or ids.'),
      confirmDeleteAll: z.boolean().optional().describe('Required true if the deletion would wipe every shot or the whole main line.'),
    },
    input: asGiven,
    // `deleted` turns from a list into its length, and `missing` shows up only when some names
    // matched no shot. `reAnchored` differs from the add tool: it falls back to 0 and is told even
    // then.
    tell: ({ deleted, missing, remaining, reAnchored = 0 }) => ({ deleted: deleted.length, ...(missing.length && { missing }), remaining, reAnchored, note: WAY_BACK }),
  }),
  editTool('zemro_reorder_shots', EDITS.reorder_shots, {
    description: 'Change the order in which shots are cut, within one layer of the first act. FREE.',
    schema: {
      order: z.array(z.string()).describe('The shot codes/ids in the new order.'),
      layer: z.union([z.string(), z.number()]).optional().describe('Default: the main line.'),
    },
    input: asGiven,
    // The resulting order comes from the edit, not from the caller's list, and a note is passed on
    // only if the edit gave one.
    tell: ({ order, note }) => ({ order, ...(note && { note }) }),
  }),
  editTool('zemro_prune_empty_acts', EDITS.prune_empty_acts, {
    description: 'Remove acts that contain no shots (never the last act). FREE.',
    schema: {},
    input: asGiven,
  }),
];
