import { asText, isDict, listOrEmpty, type Dict } from '../../core/values.ts';
import type { JournalKind } from '../agentJournal/index.ts';
import type { ToolResult } from '../types.ts';

/** What each tool does to a film, as the journal calls it. Looking is no deed. */
const DEEDS: Readonly<Record<string, JournalKind>> = Object.freeze({
  generate_images: 'gen_images',
  generate_videos: 'gen_videos',
  generate_voiceovers: 'gen_vo',
  lipsync_shots: 'lipsync',
  generate_character_sheet: 'char_sheet',
  generate_location_sheet: 'loc_sheet',
  import_script: 'import_script',
  import_storyboard_pdf: 'import_sb_pdf',
  attach_screenplay: 'attach_script',
  import_shot_list: 'shot_list',
  set_shot_story: 'set_story',
  set_shot_references: 'set_refs',
  add_shots: 'add_shots',
  delete_shots: 'del_shots',
  reorder_shots: 'reorder',
  prune_empty_acts: 'prune_acts',
  set_shot_duration: 'set_duration',
  import_images_as_shots: 'import_imgs',
  set_cut_template: 'set_cut',
  set_director_preset: 'set_preset',
  create_director_preset: 'new_preset',
  create_project: 'new_project',
  import_locations_from_project: 'import_locs',
  export_character_sheets: 'export_sheets',
  set_shot_vo: 'set_vo',
  set_character: 'set_char',
  add_character_reference: 'char_ref',
  import_characters_from_project: 'import_chars',
  delete_character: 'delete_char',
  set_look: 'set_look',
  set_film_grade: 'set_grade',
  set_project_context: 'set_context',
  set_shot_prompt: 'set_prompt',
  set_shot_motion: 'set_motion',
  set_shot_blocking: 'set_blocking',
  set_shot_characters: 'set_chars',
  set_shot_location: 'set_location',
  set_shot_beat: 'set_beat',
  set_shot_camera: 'set_camera',
  set_shot_title: 'set_title',
  assign_voice: 'assign_voice',
  export_film: 'export_film',
  set_image_model: 'model_anchor',
  set_project_brief: 'project_brief',
  edit_shot_image: 'edit_image',
  use_shot_version: 'use_version',
  flip_shot_image: 'flip_image',
});

/** How much was done, wherever a tool says so. */
function countIn({ generated, imported, shots, updated, assigned, added, edited, charactersCreated, locationsCreated }: ToolResult): number {
  const told = [
    generated,
    typeof imported === 'number' ? imported : undefined,
    typeof shots === 'number' ? shots : undefined,
    ...[updated, assigned, added].map((value) => (Array.isArray(value) ? value.length : value)),
    ...[edited, charactersCreated, locationsCreated],
  ];
  const count = told.find((value) => value != null);
  return typeof count === 'number' ? count : 0;
}

const nameOf = (entry: unknown): string => asText(isDict(entry) ? (entry.code ?? entry.shot ?? entry.id) : entry);

const shotsIn = ({ shots, updated, generatedShots, shot }: ToolResult): string[] =>
  listOrEmpty([shots, updated, generatedShots, [shot]].find(Array.isArray)).map(nameOf).filter(Boolean);

/** What the journal is told of a tool's result; nothing when no deed was done. */
export function journalFromResult(tool: string, result: ToolResult): Dict | undefined {
  if (!Object.hasOwn(DEEDS, tool) || result.needsIntake || result.blocked || result.skipped === true) return undefined;
  const { error, model, anchored, file } = result;
  return {
    t: DEEDS[tool],
    ok: !error,
    n: countIn(result),
    shots: shotsIn(result),
    ...(Boolean(error) && { err: asText(error) }),
    ...(Boolean(model) && { model: asText(model) }),
    ...(typeof anchored === 'boolean' && { anchor: anchored }),
    ...(Boolean(file) && { note: asText(file) }),
  };
}
