import type { JournalKind } from './agentJournal/index.ts';

const free = <Deed extends JournalKind | null>(deed: Deed) => ({ isPaid: false, deed }) as const;
const paid = <Deed extends JournalKind>(deed: Deed) => ({ isPaid: true, deed }) as const;
/** Looking is no deed. */
const look = free(null);

/**
 * What the assistant can do besides reading the film, and what its journal calls that. Whoever adds a row here is told by
 * the compiler what it still lacks: the tool's words for the model in `declarations/` and its work in `tools/`.
 */
export const TOOL_TABLE = Object.freeze({
  generate_images: paid('gen_images'),
  edit_shot_image: paid('edit_image'),
  generate_videos: paid('gen_videos'),
  generate_voiceovers: paid('gen_vo'),
  lipsync_shots: paid('lipsync'),
  generate_character_sheet: paid('char_sheet'),
  generate_location_sheet: paid('loc_sheet'),
  import_script: paid('import_script'),
  import_storyboard_pdf: paid('import_sb_pdf'),

  attach_screenplay: free('attach_script'),
  import_shot_list: free('shot_list'),
  import_images_as_shots: free('import_imgs'),
  import_characters_from_project: free('import_chars'),
  import_locations_from_project: free('import_locs'),
  add_shots: free('add_shots'),
  delete_shots: free('del_shots'),
  reorder_shots: free('reorder'),
  prune_empty_acts: free('prune_acts'),
  set_shot_story: free('set_story'),
  set_shot_prompt: free('set_prompt'),
  set_shot_motion: free('set_motion'),
  set_shot_blocking: free('set_blocking'),
  set_shot_characters: free('set_chars'),
  set_shot_location: free('set_location'),
  set_shot_beat: free('set_beat'),
  set_shot_camera: free('set_camera'),
  set_shot_title: free('set_title'),
  set_shot_vo: free('set_vo'),
  set_shot_duration: free('set_duration'),
  set_shot_references: free('set_refs'),
  use_shot_version: free('use_version'),
  flip_shot_image: free('flip_image'),
  set_character: free('set_char'),
  add_character_reference: free('char_ref'),
  delete_character: free('delete_char'),
  export_character_sheets: free('export_sheets'),
  assign_voice: free('assign_voice'),
  set_look: free('set_look'),
  set_film_grade: free('set_grade'),
  set_project_context: free('set_context'),
  set_cut_template: free('set_cut'),
  set_director_preset: free('set_preset'),
  create_director_preset: free('new_preset'),
  set_image_model: free('model_anchor'),
  set_project_brief: free('project_brief'),
  create_project: free('new_project'),
  export_film: free('export_film'),

  list_project_characters: look,
  list_project_locations: look,
  list_script_scenes: look,
  read_reference_image: look,
  review_shot_images: look,
  review_shot_media: look,
});

export type ToolName = keyof typeof TOOL_TABLE;
export type PaidToolName = { [Name in ToolName]: (typeof TOOL_TABLE)[Name]['isPaid'] extends true ? Name : never }[ToolName];
export type FreeToolName = Exclude<ToolName, PaidToolName>;

export const isTool = (name: string): name is ToolName => Object.hasOwn(TOOL_TABLE, name);

/** Whether a tool leaves everything as it is: what stands in no row only reads the film. */
export const onlyLooks = (name: string): boolean => !isTool(name) || TOOL_TABLE[name].deed === null;
