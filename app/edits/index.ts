import { applyBlockingEdits, applyMotionEdits, applyPromptEdits, applyShotStory, applyTitleEdits } from './texts.ts';
import type { Edit } from './types.ts';

/** Everything that can be done to a film by asking for it, under the name it is asked by. */
export const EDITS = Object.freeze({
  set_shot_prompt: applyPromptEdits,
  set_shot_motion: applyMotionEdits,
  set_shot_blocking: applyBlockingEdits,
  set_shot_title: applyTitleEdits,
  set_shot_story: applyShotStory,
} satisfies Record<string, Edit<object>>);

export type EditName = keyof typeof EDITS;

export const isEditName = (name: string): name is EditName => Object.hasOwn(EDITS, name);
