/** Why the assistant has no tool for something that a page can ask for. */
export const GRUND = Object.freeze({
  /** The assistant's own line. */
  TRANSPORT: 'transport',
  /** Another request calls it. */
  INTERN: 'intern',
  /** The assistant has a Stop of its own. */
  ABBRUCH: 'abbruch',
  /** It opens a dialog, which needs a person in front of it. */
  DIALOG: 'dialog',
  SCHLUESSEL: 'schluessel',
  /** It belongs to a running page: a 3D view, a canvas. */
  RENDERER: 'renderer',
  /** A decision with consequences that a person should take. */
  MENSCH: 'mensch',
  /** A language model's help for a person. The assistant is the model and writes the same with its own tools. */
  MODELL: 'modell',
});

/**
 * The union of the values in GRUND, not of its keys: 'transport', 'intern' and so on.
 * Object.freeze keeps the literal types of the strings, so a reason added to GRUND belongs to this
 * type at once, and a row with a misspelled one does not compile. Were GRUND annotated as a record
 * of strings, this would widen to string and that check would be gone.
 */
export type Grund = (typeof GRUND)[keyof typeof GRUND];

/**
 * One request and one of three outcomes: a tool does the same, a reason says why there is none, or
 * the gap is still open and described in words. There is no tag field, so a reader tells the kinds
 * apart by which key is present, as with 'tool' in row. The optional via goes with a reason.
 * Channel and tool names are plain strings here, so a misspelled one compiles, and so does a
 * channel listed twice.
 */
export type ReachRow = { kanal: string } & ({ tool: string } | { grund: Grund; via?: string } | { offen: string });

/**
 * Gives one row for each channel that the same tool covers: by('image' tool first, channels after)
 * keeps the order in which they are written. For example 'generate_images' with
 * 'image:generateForShot' and 'image:generateBatch' yields two rows that differ in kanal alone.
 * The result is an array, so the table has to spread it. Both parameters are strings, and the
 * compiler can't notice a channel put where the tool belongs. A tool may come up in several calls,
 * as list_presets does for looks and for prompts, so tool is no unique key.
 */
const by = (tool: string, ...channels: string[]): ReachRow[] => channels.map((kanal) => ({ kanal, tool }));
/**
 * The counterpart of by for channels that share a reason: 'image:cancel' and 'image:cancelBatch'
 * become two rows with the reason 'abbruch'. The reason comes first and is typed, so a channel in
 * its place is refused by the compiler. These rows carry no via; code that reads one has to expect
 * it to be absent. Given no channels it returns an empty array, which adds nothing to the table
 * when spread.
 */
const without = (grund: Grund, ...channels: string[]): ReachRow[] => channels.map((kanal) => ({ kanal, grund }));
/**
 * Makes a single row, placed in the table without a spread, and here the channel comes first. The
 * reason is fixed to MODELL; via names what the assistant uses to write the same itself. It is
 * text and not a tool's name: 'ai:describeShot' has 'read_reference_image + set_shot_prompt', so a
 * lookup of the whole string among the tools would find nothing. Such a row has no tool key even
 * where via holds just one name, and a count of channels covered by tool leaves it out.
 */
const writes = (kanal: string, via: string): ReachRow => ({ kanal, grund: GRUND.MODELL, via });
/**
 * Also a single row with the channel first. The second text says in a person's words what the
 * assistant can't do yet, as in 'luts:list' with 'Which LUTs there are.' The row has neither tool
 * nor grund, and that absence together with offen is what marks the gap. Once a tool covers the
 * channel, its row has to change to one made by by; adding a second row would leave the channel
 * both open and covered.
 */
const open = (kanal: string, offen: string): ReachRow => ({ kanal, offen });

/** Every request that works on a film, and how the assistant reaches the same. */
export const REACH: readonly ReachRow[] = Object.freeze([
  // The assistant's line
  ...without(GRUND.TRANSPORT, 'agent:confirm', 'agent:history', 'agent:reset', 'agent:send', 'agent:spend', 'agent:stop', 'agent:transcribe'),

  // Script, storyboard and project
  ...by('import_script', 'ai:generateStoryboard'),
  ...without(GRUND.INTERN, 'ai:countScriptInFilm', 'ai:findScriptBegun', 'ai:scriptInHand', 'ai:applyToProject', 'ai:createNewProjectFromStoryboard'),
  ...by('import_storyboard_pdf', 'storyboardPdf:import'),
  ...without(GRUND.INTERN, 'pdf:prepareImages', 'project:load', 'project:save', 'project:saveChanges', 'video:lineSeconds'),
  ...by('create_project', 'projects:createNew'),
  ...without(GRUND.INTERN, 'projects:open', 'projects:openForce', 'projects:list', 'projects:listDrives', 'projects:listTemplates', 'projects:scanDrives', 'projects:updateMeta'),
  ...without(GRUND.MENSCH, 'projects:installSample', 'projects:unlink'),
  ...without(GRUND.DIALOG, 'projects:linkExisting', 'projects:pickAndLink'),
  ...without(GRUND.MENSCH, 'project:listBackups', 'project:restoreBackup'),
  ...without(GRUND.INTERN, 'file:getProjectFolder', 'file:scanFolder'),

  // A language model's help for a person
  writes('ai:describeShot', 'read_reference_image + set_shot_prompt'),
  writes('ai:refineShotDesc', 'set_shot_prompt'),
  writes('ai:suggestCameraType', 'set_shot_camera'),
  writes('ai:titleShots', 'set_shot_title'),
  writes('ai:videoPrompt', 'set_shot_motion'),
  writes('ai:scriptBible', 'set_project_context'),
  ...by('set_project_context', 'context:saveBible'),
  writes('ai:generateCoverageAngles', 'add_shots + set_shot_camera'),
  writes('ai:placeInserts', 'add_shots'),
  writes('shot:craftPrompt', 'set_shot_prompt'),

  // Images
  ...by('generate_images', 'image:generateForShot', 'image:generateBatch'),
  ...by('list_models', 'image:listModels'),
  ...by('edit_shot_image', 'image:editImage'),
  ...by('use_shot_version', 'image:commitVariant'),
  ...by('flip_shot_image', 'image:flip'),
  open('image:generateAsset', 'A free-standing image that belongs to no shot: a prop, a logo, a texture.'),
  ...without(GRUND.ABBRUCH, 'image:cancel', 'image:cancelBatch'),
  ...without(GRUND.RENDERER, 'image:saveFromDataUrl'),
  ...without(GRUND.INTERN, 'image:ensureThumbs'),

  // Characters, locations and mood
  ...by('generate_character_sheet', 'ai:generateCharacterSheet'),
  ...without(GRUND.ABBRUCH, 'ai:cancelCharacterSheet'),
  ...by('set_character', 'characters:save'),
  ...by('delete_character', 'characters:delete'),
  ...by('list_project_characters', 'characters:list'),
  ...by('export_character_sheets', 'characters:exportSheet'),
  ...by('import_characters_from_project', 'characters:importFromProject'),
  ...without(GRUND.DIALOG, 'characters:pickSourceProject', 'characters:pickReference'),
  open('characters:removeReference', 'Taking a wrong reference off a character again: add_character_reference exists and its counterpart does not, so a sheet can be made worse and not mended.'),
  ...by('list_presets', 'styles:listLooks'),
  ...without(GRUND.DIALOG, 'moodboard:pickImages'),

  // Sound
  ...by('generate_voiceovers', 'audio:generateVoiceOvers'),
  ...without(GRUND.ABBRUCH, 'audio:cancelVoiceOvers'),
  open('audio:estimateVO', 'How long a spoken line will be, measured without paying.'),
  open('audio:generateNarration', 'A narrator’s voice over the whole film in place of a line for each shot.'),
  open('audio:generateBeatVO', 'A voice for one beat of the timeline rather than for a shot.'),
  open('audio:generateLine', 'Speaking one single line again without the whole run for its shot.'),
  open('script:syncNarration', 'Bringing the narration and the shots back in step after either has changed.'),
  ...by('list_voices', 'elevenlabs:listVoices'),
  ...without(GRUND.SCHLUESSEL, 'elevenlabs:saveKey', 'elevenlabs:testKey'),
  ...without(GRUND.DIALOG, 'file:importAudio', 'file:pickAudio'),

  // Video
  ...by('generate_videos', 'video:generateForShot', 'video:generateBatch'),
  ...by('list_video_models', 'video:listModels'),
  ...without(GRUND.ABBRUCH, 'video:cancel', 'video:cancelBatch'),
  open('video:extractFrame', 'One frame out of a clip, from which follow-on shots and first and last frames are made.'),
  open('video:splitClipToShots', 'Cutting a long clip into shots; without it every cut is set by hand.'),
  open('video:restoreVersion', 'Bringing back an earlier clip: the assistant sees the versions and has no way to choose one.'),
  open('video:composite', 'Laying layers over each other, such as a figure over a background.'),
  open('video:compositePreview', 'The preview of the same, the cheap check before the expensive run.'),
  open('video:aiMatte', 'Separating a figure from its background.'),
  open('video:aiMerge', 'Merging two clips into one.'),
  ...without(GRUND.DIALOG, 'file:pickVideo', 'file:pickReferenceVideo'),

  // Cut
  ...by('set_cut_template', 'cut:listTemplates'),
  ...by('export_film', 'project:assembleFinalCut'),
  ...without(GRUND.ABBRUCH, 'project:cancelFinalCut'),
  open('cut:plan', 'Having the plan of a cut worked out in place of setting lengths one by one.'),
  open('cutlearn:analyzeReference', 'Learning the rhythm of a cut from a real film.'),
  open('cutlearn:listStyles', 'Listing the learned rhythms; without it the assistant knows only the built-in ones.'),
  ...without(GRUND.MENSCH, 'cutlearn:deleteStyle'),
  open('project:assembleFromTimeline', 'Building the film from the timeline in place of the order of shots, the way after fine cutting.'),
  open('subtitles:generate', 'Making subtitles, which the standing instructions name as the last stage of a film: the only stage without a tool.'),

  // Colour
  open('grade:auto', 'Automatic colour correction across the film.'),
  open('grade:matchReference', 'Pulling the look of a reference image onto the shots, measured rather than described.'),
  open('grade:previewLUT', 'A preview of a LUT before it is applied.'),
  open('luts:list', 'Which LUTs there are.'),
  ...without(GRUND.DIALOG, 'luts:import'),

  // Output
  open('project:collectToFolder', 'Collecting everything a film uses into one folder, to hand it over to an editor or a client.'),
  open('project:exportPDF', 'The storyboard as a PDF, the most wanted extract.'),
  open('project:exportXML', 'The edit list for editing programs.'),
  open('project:exportJSON', 'The film’s data as a file, the way into scripts of one’s own and other programs.'),
  open('shot:exportImage', 'The still of one shot.'),
  open('shot:exportGradedImage', 'The same with its grade applied.'),
  open('shot:exportVideo', 'One clip.'),
  open('shots:exportImages', 'All stills at once.'),
  open('shots:exportVideos', 'All clips at once.'),
  ...without(GRUND.DIALOG, 'file:pickFolder', 'file:pickImage', 'file:pickImages', 'file:pickScript'),

  // Director styles
  ...by('list_presets', 'prompts:list'),
  ...without(GRUND.INTERN, 'prompts:get'),
  ...by('create_director_preset', 'prompts:save', 'prompts:generate'),
  ...without(GRUND.MENSCH, 'prompts:delete'),

  // 3D view and animatic
  ...without(GRUND.RENDERER, 'scene:load', 'scene:save', 'lib3d:list'),
  ...without(GRUND.DIALOG, 'lib3d:import', 'lib3d:importPack'),
  ...without(GRUND.MENSCH, 'lib3d:remove'),
  ...without(GRUND.RENDERER, 'lib3d:saveThumb', 'animatic:begin', 'animatic:frame', 'animatic:finish'),
  ...without(GRUND.ABBRUCH, 'animatic:cancel'),
]);
