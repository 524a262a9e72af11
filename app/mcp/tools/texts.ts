import { z } from 'zod';
import { EDITS } from '../../edits/index.ts';
import { editTool, shotSelector } from '../editTool.ts';

/** What is written about shots. */

const FREE = 'FREE — writes to the open project, spends nothing.';

const lang = z
  .enum(['en', 'de'])
  .optional()
  .describe('Prompts must be English. Pass "de" only when the user explicitly wants German prompts.');

export const textTools = [
  editTool('zemro_set_shot_prompt', EDITS.set_shot_prompt, {
    description: `Set a shot’s image prompt (shot.desc) — used by generate_image. ${FREE}`,
    schema: { ...shotSelector, prompt: z.string().optional().describe('What the picture shows, in English.'), lang },
  }),
  editTool('zemro_set_shot_motion', EDITS.set_shot_motion, {
    description: `Set a shot’s animation/motion prompt (shot.motionPrompt) — used by generate_video. ${FREE}`,
    schema: { ...shotSelector, prompt: z.string().optional().describe('What moves, and how the camera moves, in English.'), lang },
  }),
  editTool('zemro_set_shot_title', EDITS.set_shot_title, {
    description: `Set a shot’s title/heading. ${FREE}`,
    schema: { ...shotSelector, title: z.string().optional().describe('A short heading.') },
  }),
];
