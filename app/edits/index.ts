import { applyCharacterEdit, applyCharacterReference, applyShotCharacters, deleteCharacters } from './cast.ts';
import { applyShotCodes } from './codes.ts';
import {
  applyCutTemplateChoice, applyDirectorPreset, applyImageModelAnchor, applyLook, applyProjectBrief, applyProjectContext,
} from './film.ts';
import { applyFilmGrade } from './grade.ts';
import { applyShotBeat, applyShotCamera, applyShotDuration, applyShotLocation, applyShotReferences } from './placement.ts';
import { addShots, deleteShots, pruneEmptyActs, reorderShots } from './slots.ts';
import { applyShotVo, applyVoiceAssignment } from './speech.ts';
import { applyBlockingEdits, applyMotionEdits, applyPromptEdits, applyShotStory, applyTitleEdits } from './texts.ts';
import type { Edit } from './types.ts';

/** Everything that can be done to a film by asking for it, under the name it is asked by. */
export const EDITS = Object.freeze({
  set_shot_prompt: applyPromptEdits,
  set_shot_motion: applyMotionEdits,
  set_shot_blocking: applyBlockingEdits,
  set_shot_title: applyTitleEdits,
  set_shot_story: applyShotStory,
  set_shot_code: applyShotCodes,

  set_shot_references: applyShotReferences,
  set_shot_location: applyShotLocation,
  set_shot_camera: applyShotCamera,
  set_shot_duration: applyShotDuration,
  set_shot_beat: applyShotBeat,

  set_character: applyCharacterEdit,
  delete_character: deleteCharacters,
  add_character_reference: applyCharacterReference,
  set_shot_characters: applyShotCharacters,

  set_shot_vo: applyShotVo,
  assign_voice: applyVoiceAssignment,

  set_look: applyLook,
  set_film_grade: applyFilmGrade,
  set_director_preset: applyDirectorPreset,
  set_cut_template: applyCutTemplateChoice,
  set_image_model: applyImageModelAnchor,
  set_project_brief: applyProjectBrief,
  set_project_context: applyProjectContext,

  add_shots: addShots,
  delete_shots: deleteShots,
  reorder_shots: reorderShots,
  prune_empty_acts: pruneEmptyActs,
} satisfies Record<string, Edit<object>>);
