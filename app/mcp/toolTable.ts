/** What a tool does to a film and to the user's money. Paid tools only show their plan until a call confirms it. */
export type Effect = 'reads' | 'opens' | 'writes' | 'paid';

const anytime = <Kind extends Effect>(effect: Kind, title: string) => ({ effect, title, needsFilm: false, needsKeys: false as boolean }) as const;
const onFilm = <Kind extends Effect>(effect: Kind, title: string) => ({ effect, title, needsFilm: true, needsKeys: effect === 'paid' }) as const;

/** Also asks which services the user has keys for. The key store may ask its user first, so all others leave it closed. */
const withKeys = <Row extends object>(row: Row) => ({ ...row, needsKeys: true }) as const;

/** Every tool that outside agents may have, in the order they see them. */
export const TOOL_TABLE = Object.freeze({
  zemro_status: withKeys(anytime('reads', 'ZEMRO status')),
  zemro_list_projects: anytime('reads', 'List projects'),
  zemro_open_project: anytime('opens', 'Open project'),
  zemro_create_project: withKeys(anytime('opens', 'Create project')),
  zemro_project_status: onFilm('reads', 'Project status'),
  zemro_list_shots: onFilm('reads', 'List shots'),
  zemro_production_status: onFilm('reads', 'Production status of every shot'),
  zemro_get_shot: onFilm('reads', 'Get shot'),
  zemro_list_characters: onFilm('reads', 'List characters'),
  zemro_set_shot_prompt: onFilm('writes', 'Set shot image prompt'),
  zemro_set_shot_motion: onFilm('writes', 'Set shot motion prompt'),
  zemro_set_shot_title: onFilm('writes', 'Set shot title'),
  zemro_set_shot_beat: onFilm('writes', 'Set shot beat'),
  zemro_set_shot_camera: onFilm('writes', 'Set shot camera'),
  zemro_set_shot_location: onFilm('writes', 'Set shot location'),
  zemro_set_shot_characters: onFilm('writes', 'Set shot characters'),
  zemro_set_shot_duration: onFilm('writes', 'Set shot duration'),
  zemro_set_shot_blocking: onFilm('writes', 'Set shot blocking'),
  zemro_set_shot_vo: onFilm('writes', 'Set shot voice-over line'),
  zemro_set_shot_references: onFilm('writes', 'Set shot references'),
  zemro_set_look: onFilm('writes', 'Set the film look'),
  zemro_set_cut_template: onFilm('writes', 'Set the cut template'),
  zemro_set_project_context: onFilm('writes', 'Set project context'),
  zemro_set_film_grade: onFilm('writes', 'Colour-grade the film'),
  zemro_list_video_models: withKeys(anytime('reads', 'List video models')),
  zemro_add_shots: onFilm('writes', 'Add empty shots'),
  zemro_set_shot_code: onFilm('writes', 'Set shot production codes'),
  zemro_delete_shots: onFilm('writes', 'Delete shots'),
  zemro_reorder_shots: onFilm('writes', 'Reorder shots'),
  zemro_prune_empty_acts: onFilm('writes', 'Prune empty acts'),
  zemro_set_character: onFilm('writes', 'Create or edit a character'),
  zemro_delete_character: onFilm('writes', 'Delete characters'),
  zemro_set_project_brief: onFilm('writes', 'Answer the intake brief'),
  zemro_get_project_context: onFilm('reads', 'Get project context'),
  zemro_list_selected_shots: onFilm('reads', 'Resolve shot codes'),
  zemro_edit_shot_image: onFilm('paid', 'Edit a shot image'),
  zemro_generate_character_sheet: onFilm('paid', 'Generate a character sheet'),
  zemro_generate_location_sheet: onFilm('paid', 'Generate a location sheet'),
  zemro_lipsync_shots: onFilm('paid', 'Lip-sync shots'),
  zemro_export_film: onFilm('writes', 'Export / assemble the film'),
  zemro_list_locations: onFilm('reads', 'List locations'),
  zemro_list_shot_versions: onFilm('reads', 'List a shot’s image versions'),
  zemro_use_shot_version: onFilm('writes', 'Restore a shot image version'),
  zemro_adopt_shot_image: onFilm('writes', 'Adopt an external image as a shot’s image'),
  zemro_adopt_shot_images: onFilm('writes', 'Adopt many external images into their shots'),
  zemro_adopt_shot_video: onFilm('writes', 'Attach an existing video clip to a shot'),
  zemro_adopt_shot_videos: onFilm('writes', 'Attach many existing clips to their shots'),
  zemro_flip_shot_image: onFilm('writes', 'Mirror a shot image'),
  zemro_set_image_model: withKeys(onFilm('writes', 'Anchor the film’s image model')),
  zemro_list_voices: withKeys(anytime('reads', 'List ElevenLabs voices')),
  zemro_assign_voice: withKeys(onFilm('writes', 'Assign a voice to a speaker')),
  zemro_list_presets: anytime('reads', 'List director presets'),
  zemro_set_director_preset: onFilm('writes', 'Set the director preset'),
  zemro_export_character_sheets: onFilm('writes', 'Export character sheets to files'),
  zemro_import_images_as_shots: onFilm('writes', 'Import a folder of images as shots'),
  zemro_import_shot_list: onFilm('writes', 'Attach a shot-list PDF'),
  zemro_import_characters_from_project: onFilm('writes', 'Import characters from another project'),
  zemro_import_locations_from_project: onFilm('writes', 'Import locations from another project'),
  zemro_import_storyboard_pdf: onFilm('paid', 'Import a drawn storyboard PDF'),
  zemro_set_shot_story: onFilm('writes', 'Set a shot’s source story text'),
  zemro_add_character_reference: onFilm('writes', 'Add a character reference image'),
  zemro_analyze_project: onFilm('reads', 'Analyze the project'),
  zemro_import_script: onFilm('paid', 'Import script → storyboard'),
  zemro_list_models: withKeys(anytime('reads', 'List models')),
  zemro_estimate: onFilm('reads', 'Estimate cost'),
  zemro_generate_image: onFilm('paid', 'Generate images'),
  zemro_generate_video: onFilm('paid', 'Generate videos'),
  zemro_generate_voiceover: onFilm('paid', 'Generate voice-overs'),
  zemro_budget: onFilm('reads', 'Budget'),
});

export type ToolName = keyof typeof TOOL_TABLE;

/** Those that work on the film that is open, and are refused without one. */
export type FilmToolName = { [Name in ToolName]: (typeof TOOL_TABLE)[Name]['needsFilm'] extends true ? Name : never }[ToolName];
