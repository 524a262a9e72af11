/*
 * Defines the MCP tools that write a shot’s texts: image prompt, motion prompt, title, blocking,
 * spoken text and story. Nothing is stored here directly: each tool couples a name, a description
 * and an argument schema with one entry of EDITS, and editTool makes a callable tool of them. The
 * descriptions and field hints tell the caller the rules on language, length and clearing, and the
 * lengths in them come from SHOT_LIMITS so that they follow that table.
 */
import { z } from 'zod';
import { asText } from '../../core/values.ts';
import { EDITS } from '../../edits/index.ts';
import { SHOT_LIMITS } from '../../project/normalForm/shotLimits.ts';
import { editTool, shotSelector } from '../editTool.ts';

/** What is written about shots. */

const FREE = 'FREE — writes to the open project, spends nothing.';

/**
 * Taken by the two prompt tools only. Leaving it out passes the schema, and a value other than
 * "en" or "de" does not.
 */
const lang = z
  .enum(['en', 'de'])
  .optional()
  .describe('Prompts must be English. Pass "de" only when the user explicitly wants German prompts.');

/**
 * The length limits stand only in the hints: no field has a maximum, so a longer text gets past
 * the schema.
 */
export const textTools = [
  editTool('zemro_set_shot_prompt', EDITS.set_shot_prompt, {
    description: `Set a shot’s image prompt (shot.desc) — used by zemro_generate_image. The answer names the camera, staging and motion that the shot still has and that win over it. ${FREE}`,
    schema: { ...shotSelector, prompt: z.string().optional().describe('What the picture shows, in English.'), lang },
  }),
  editTool('zemro_set_shot_motion', EDITS.set_shot_motion, {
    description: `Set a shot’s animation/motion prompt (shot.motionPrompt) — used by zemro_generate_video. ${FREE}`,
    schema: { ...shotSelector, prompt: z.string().optional().describe('What moves, and how the camera moves, in English. Empty clears it.'), lang },
  }),
  editTool('zemro_set_shot_title', EDITS.set_shot_title, {
    description: `Set a shot’s title/heading. A heading that is there stays unless the user wants a new one: zemro_list_shots shows it. ${FREE}`,
    schema: { ...shotSelector, title: z.string().optional().describe(`A short heading. A film keeps ${SHOT_LIMITS.title} characters of it.`) },
  }),

  editTool('zemro_set_shot_blocking', EDITS.set_shot_blocking, {
    description: `Set a shot’s blocking/staging (the exact frame arrangement). ${FREE}`,
    schema: { ...shotSelector, blocking: z.string().optional().describe(`Where each person and object sits in the frame, in at most ${SHOT_LIMITS.blocking} characters. Empty clears it.`) },
  }),
  editTool('zemro_set_shot_vo', EDITS.set_shot_vo, {
    description:
      'Set a shot’s spoken text: one line (`line` and `speaker`), or a dialogue of several speakers (`lines`). The voice-over tool speaks each ' +
      'dialogue line in its own speaker’s voice and joins them into the shot’s one recording, which the film lays over the clip. Many shots at once ' +
      `through edits. ${FREE}`,
    schema: {
      ...shotSelector,
      line: z.string().optional().describe('What is said, word for word. Empty, and without a speaker, it deletes the line.'),
      speaker: z.string().optional().describe('A character’s name, or NARRATOR.'),
      lines: z
        .array(z.object({ speaker: z.string().optional(), line: z.string() }))
        .optional()
        .describe('A dialogue of up to 12 lines, in speaking order. An empty list clears the shot’s spoken text.'),
    },
  }),
  editTool('zemro_set_shot_story', EDITS.set_shot_story, {
    description:
      'Set the author’s own text for a shot: what happens in it. It is kept apart from the image prompt, so that rewriting the prompt never ' +
      `overwrites it. An empty story clears it. ${FREE}`,
    schema: {
      code: z.string().optional().describe('The shot’s code or id.'),
      shot: z.string().optional().describe('Alias of code.'),
      story: z.string().optional().describe(`The author’s text, verbatim. A film keeps ${SHOT_LIMITS.story} characters of it.`),
    },
    // This tool declares its two selectors itself, so the alias is folded into `code` here and the
    // edit sees no `shot`. The alias wins when both are given. An empty alias falls back, which
    // `??` would not do: shot '' with code 'S04' gives 'S04'.
    input: ({ code, shot, ...args }) => ({ ...args, code: shot || code }),
    // One story goes to one shot, so the first of the answer’s shots is the one to tell. A story
    // of blanks counts as cleared, since only the trimmed text is tested.
    tell: ({ shots: [shot] }, { story }) => ({ shot, story: asText(story).trim() ? 'set' : 'cleared' }),
  }),
];
