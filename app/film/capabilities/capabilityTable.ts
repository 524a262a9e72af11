/**
 * Describes the features of the application as one constant table that the search, the summary and
 * the tests all read. An empty `agent` puts a row among the things the user must do, where the
 * summary gives its `ui` as the place; any other value puts it among those the assistant can do,
 * with the tool instead. The search looks through key, label, note and area, but not through `ui`,
 * `agent` or `probe`. A test looks up each `probe` and each part of a `ui` in double quotes in the
 * page code, so those have to change together with the screens.
 */
export type Capability = {
  /**
   * Must be unique, which a test checks by counting. It is searched like the label, so its words
   * decide what a question finds: "cut" finds "cut-learn" by the key as well as by the label. The
   * summary leaves it out, so whoever needs the key has to take the whole row.
   */
  key: string;
  /**
   * Also searched, so it is more than a grouping: the row "timeline" is found for "cut", and
   * "image-model" for "look", by the area alone. Moving a row to another area therefore changes
   * answers, and the test of the search with them. Rows of one area need not stand together in the
   * table.
   */
  area: 'story' | 'image' | 'look' | 'video' | 'sound' | 'cut' | 'deliver' | 'style' | 'continuity';
  /** What it does, in the user’s terms. */
  label: string;
  /** The assistant’s tool for it; empty when only a person can. */
  agent: string;
  /** The way a person walks in the application. */
  ui: string;
  /** A literal of the page code the feature lives in: a row whose literal is gone describes a screen that is gone. */
  probe: string;
  /** A limit or a trap, in the assistant’s own words. */
  note?: string;
};

/**
 * Takes the place of a way through the application in rows that only the assistant can carry out,
 * so such a row needs a tool in `agent`; without one the summary would list it for the user with
 * no place to go to. The rule in the summary quotes the words "no button yet — ask me", so both
 * have to change together. It holds no double quotes, so the test looks for no label in it, and
 * the rows that use it give "openAgent" as their probe. The summary passes on `ui` only for rows
 * without a tool; these words reach those who get whole rows, as from the search.
 */
export const AGENT_ONLY = 'no button yet — ask me, this one is agent-only';

/** The order is the order of every answer. Keys of the desk are named in both of its languages. */
export const CAPABILITIES: readonly Capability[] = [
  {
    key: 'import-script', area: 'story', agent: 'import_script', probe: 'openAiImport',
    label: 'Break a script down into acts, layers and shots',
    ui: 'Storyboard → "AI" → "Script → Storyboard"; for a new film also CREATE → NEU (NEW) → "IMPORT SCRIPT"',
  },
  {
    key: 'import-storyboard', area: 'story', agent: 'import_storyboard_pdf', probe: 'STORYBOARD-PDF (Skizzen)',
    label: 'Read a drawn storyboard from a PDF, one shot per panel',
    ui: 'Storyboard → "AI" → "Script → Storyboard" → "STORYBOARD-PDF (Skizzen) →"',
    note: 'The dialog makes a new film out of the PDF; I add its panels to the film that is open.',
  },
  {
    key: 'add-shots', area: 'story', agent: 'add_shots', probe: 'openAddShot',
    label: 'Add a shot, in any slot of the film',
    ui: 'Storyboard → the + at the end of a layer',
  },
  {
    key: 'delete-shots', area: 'story', agent: 'delete_shots', probe: 'deleteShot',
    label: 'Delete shots',
    ui: 'Card → ✕',
  },
  {
    key: 'reorder-shots', area: 'story', agent: 'reorder_shots', probe: 'Move left in layer',
    label: 'Change the order of the shots',
    ui: 'Storyboard → drag the card, or Alt with an arrow key',
  },
  {
    key: 'move-to-act', area: 'story', agent: '', probe: 'handleShotDragOver',
    label: 'Move a shot into another act or layer',
    ui: 'Storyboard → drag the card there',
  },
  {
    key: 'copy-shots', area: 'story', agent: '', probe: 'duplicateFromMenu',
    label: 'Copy shots, or a whole scene, to the end of an act or layer',
    ui: 'Card → ⋯ (or right-click) → "Duplicate to layer…"; for several select them → "COPY TO…"',
  },
  {
    key: 'film-shape', area: 'image', agent: '', probe: 'setAspect',
    label: 'Choose the shape (aspect ratio, format) of the film: landscape 16:9, upright portrait 9:16 for phones, square',
    ui: 'Storyboard → the ratio in the header, such as 16:9 → "Aspect Ratio"',
    note: 'Before the first picture is made: all are ordered in this shape, and those that are there keep theirs. Words in a prompt don’t turn a picture.',
  },
  {
    key: 'shot-text', area: 'story', agent: 'set_shot_prompt', probe: 'sf-desc',
    label: 'Write the action of a shot, the text its picture is made from',
    ui: 'Card → ✎ → "Description"',
  },
  {
    key: 'shot-title', area: 'story', agent: 'set_shot_title', probe: 'sf-title',
    label: 'Give a shot the heading its card and the PDF show',
    ui: 'Card → ✎ → "Heading"',
  },
  {
    key: 'shot-duration', area: 'story', agent: 'set_shot_duration', probe: 'sf-duration',
    label: 'Set how many seconds a shot stands',
    ui: 'Card → ✎ → "Duration (sec)"',
  },
  {
    key: 'shot-camera', area: 'story', agent: 'set_shot_camera', probe: 'sf-cameratype',
    label: "Set a shot's size and the side it is seen from",
    ui: 'Card → ✎ → "Camera Shot Type"',
  },
  {
    key: 'shot-status', area: 'story', agent: '', probe: 'bulkStatusMenu',
    label: 'Mark shots as approved (LOCKED), in work (WIP) or OLD',
    ui: 'Storyboard → select the shots → "STATUS…"; for one Card → ✎ → "Status"',
  },
  {
    key: 'rename-scenes', area: 'story', agent: '', probe: 'editLayerMeta',
    label: 'Rename a scene, which is an act or a layer on the board',
    ui: 'Storyboard → header of the act or layer → ✎ ("Edit act", "Edit layer")',
  },
  {
    key: 'coverage-angles', area: 'story', agent: '', probe: 'openCoverageAngles',
    label: 'Generate extra camera angles for a beat (coverage)',
    ui: 'Storyboard card → ⋯ (or right-click) → "Add coverage angles…" (only once the shot has an image)',
  },
  {
    key: 'place-inserts', area: 'story', agent: '', probe: 'autoPlaceInserts',
    label: 'Put inserts and cutaways behind the shots they belong to',
    ui: 'Storyboard → "Tools" → "Auto-place inserts / cutaways"',
  },
  {
    key: 'split-clip', area: 'story', agent: '', probe: 'openClipSplit',
    label: 'Cut one long clip into shots',
    ui: 'Storyboard → layer header → "SPLIT"',
  },
  {
    key: 'label-shots', area: 'story', agent: 'set_shot_title', probe: 'labelShotsFromImages',
    label: 'Name all shots from what their pictures show',
    ui: 'Storyboard → "Tools" → "Label shots from images…"',
    note: 'I look at the stills first; a heading taken from the prompt only repeats what was ordered.',
  },
  {
    key: 'generate-images', area: 'image', agent: 'generate_images', probe: 'openBatchImageGen',
    label: 'Generate the pictures of shots',
    ui: 'Card → ⟳; for all missing ones Storyboard → "AI" → "Generate All Missing"; or CREATE → ERZEUGEN (GENERATE)',
  },
  {
    key: 'own-picture', area: 'image', agent: '', probe: 'modalPickFile',
    label: 'Use a picture of your own as the image of a shot, such as one dropped into this chat',
    ui: 'Card → ✎ → "CHOOSE FILE" beside the path of the picture',
    note:
      'What was dropped into the chat lies in the film’s folder, under ai-generated/agent-uploads. I can only make it a reference of a ' +
      'character, or of a shot, which is then drawn after it.',
  },
  {
    key: 'craft-prompt', area: 'image', agent: '', probe: 'ig-craft-btn',
    label: 'Look at a sketch and write its composition into words',
    ui: 'Card → ⟳ → "Aus Skizze schreiben"',
    note: "Only reachable by hand. This is why a sketch's camera angle can get lost on the agent path.",
  },
  {
    key: 'paint-over', area: 'image', agent: '', probe: 'openDrawingMode',
    label: 'Paint over an existing image by hand',
    ui: 'Card → ✏',
  },
  {
    key: 'rebuild-image', area: 'image', agent: 'edit_shot_image', probe: 'openEditImageGen',
    label: 'Change part of an existing picture with an instruction (keeps the rest)',
    ui: 'Card → ⟳ → "✎ Rebuild…"',
    note:
      'The BASE is whatever picture the shot has now — including one retouched by hand outside ZEMRO. Never ' +
      'offer a fresh render when the user asked for a change.',
  },
  {
    key: 'flip-image', area: 'image', agent: 'flip_shot_image', probe: 'flipShotImage',
    label: 'Mirror a picture left↔right (fix an eyeline or a direction)',
    ui: 'Card → ⋯ (or right-click) → "⇄ Mirror (horizontal)"',
    note:
      'Free and local — no model. The right answer when a shot only faces the wrong way; re-rendering for that ' +
      'is a gamble.',
  },
  {
    key: 'image-versions', area: 'image', agent: 'use_shot_version', probe: 'openVersions',
    label: 'Go back to an earlier picture of a shot',
    ui: 'Card → ⋯ (or right-click) → "Image versions…"',
    note: "Putting an earlier picture back drops the shot's clip and end frame; both were made for the newer picture.",
  },
  {
    key: 'first-last-frame', area: 'image', agent: '', probe: 'Generate last frame (video end)',
    label: 'Give a clip the frames it starts and ends on',
    ui: 'Card → ⋯ (or right-click) → "Generate last frame (video end)…" (only once the shot has an image)',
  },
  {
    key: 'look', area: 'image', agent: 'set_look', probe: 'ig-look',
    label: 'Set the look of the whole film',
    ui: 'Card → ⟳ → "Visual look"',
    note:
      "A genre look set through me also sets the film's editing rhythm to that genre; the picker in the app " +
      'leaves the rhythm alone.',
  },
  {
    key: 'character-sheet', area: 'image', agent: 'generate_character_sheet', probe: 'openCharSheetGen',
    label: 'Build a character sheet (same face, every side)',
    ui: 'Storyboard → "Settings" → "Characters Library" → "✨ Generate Sheet"; or CREATE → FIGUREN (CAST)',
  },
  {
    key: 'location-sheet', area: 'image', agent: 'generate_location_sheet', probe: 'openAgent',
    label: 'Build a location/set sheet (same room, every angle)',
    ui: AGENT_ONLY,
    note: 'There is no UI for locations at all. If the user wants one, I have to build it.',
  },
  {
    key: 'mood-board', area: 'image', agent: '', probe: 'openMoodBoard',
    label: 'Collect reference pictures on the mood board',
    ui: 'Storyboard → "Settings" → "Mood Board"',
    note: 'I can read the mood board and use its pictures as references; only a person adds to it.',
  },
  {
    key: 'grade', area: 'image', agent: '', probe: 'openGradingPanel',
    label: 'Grade pictures with sliders, LUTs or a reference image',
    ui: 'Card → ⋯ (or right-click) → "Color grade…"',
    note:
      'Simple grades of the film or of named shots I set myself with set_film_grade; importing a LUT, the ' +
      'automatic grade and matching a reference are done by hand.',
  },
  {
    key: 'generate-videos', area: 'video', agent: 'generate_videos', probe: 'genVideo',
    label: 'Animate shots into clips',
    ui: 'CREATE → VIDEO step',
  },
  {
    key: 'shot-motion', area: 'video', agent: 'set_shot_motion', probe: 'openSingleVideoGen',
    label: 'Say what moves in a clip and what the camera does',
    ui: 'Card → 🎞 → the motion prompt; or CREATE → VIDEO (MOTION) → "ANIMATE"',
  },
  {
    key: 'video-versions', area: 'video', agent: '', probe: 'openVideoVersions',
    label: 'Go back to an earlier clip of a shot',
    ui: 'Card → ⋯ (or right-click) → "Video versions…"',
  },
  {
    key: 'composite', area: 'video', agent: '', probe: 'openVideoComp',
    label: 'Put a figure in front of another background',
    ui: 'Card → ⋯ (or right-click) → "Composite / BG replace…"',
  },
  {
    key: 'lipsync', area: 'video', agent: 'lipsync_shots', probe: 'openAgent',
    label: 'Sync a face to spoken audio',
    ui: AGENT_ONLY,
    note: "No UI for it. Needs the shot's still AND its voice-over to exist first.",
  },
  {
    key: 'animatic', area: 'video', agent: '', probe: 'openAnimaticExport',
    label: 'Play the storyboard as an animatic and save it as a video',
    ui:
      'Storyboard → Timeline view (Ctrl+4) to play it; "Export" → "Export Animatic Video (WebM / MP4 / ' +
      'ProRes)" to save it',
  },
  {
    key: 'voice-overs', area: 'sound', agent: 'generate_voiceovers', probe: 'Narrate all',
    label: 'Have the spoken lines recorded by AI voices',
    ui: 'WORKSPACE → Editing → "Audio" → "Narrate all"',
  },
  {
    key: 'assign-voice', area: 'sound', agent: 'assign_voice', probe: 'ce-voice',
    label: 'Give a character or the narrator a voice',
    ui: 'Storyboard → "Settings" → "Characters Library" → "EDIT" → "ElevenLabs Voice"',
  },
  {
    key: 'import-audio', area: 'sound', agent: '', probe: 'Load audio file',
    label: 'Bring in music, atmosphere or a recording of your own',
    ui:
      'WORKSPACE → Editing → "Audio" → "Load audio file…"; for one shot Card → ✎ → "CHOOSE FILE" beside ' +
      'the audio field',
  },
  {
    key: 'subtitles', area: 'sound', agent: 'export_film', probe: 'subtitles:generate',
    label: 'Put subtitles on the film',
    ui: 'WORKSPACE → Editing → "Subs"',
    note:
      'My export burns them into the picture; captions to edit by hand and tracks that can be switched off are ' +
      'made on the timeline.',
  },
  {
    key: 'cut-rhythm', area: 'cut', agent: 'export_film', probe: 'fc-cut',
    label: 'Cut with a genre rhythm (action, drama, horror …)',
    ui: 'WORKSPACE → Editing → the cut-style dropdown',
    note:
      'TWELVE templates exist (cutTemplates.ts), action among them: short shots, hard cuts, and a spoken line ' +
      'still holds its full length.',
  },
  {
    key: 'cut-learn', area: 'cut', agent: '', probe: 'fcLearnFromVideo',
    label: 'Learn a cut rhythm from a reference film',
    ui: 'WORKSPACE → Editing → the "EDITING — ASSEMBLE CUT" window → "Learn cut style from a reference video…"',
  },
  {
    key: 'assemble', area: 'cut', agent: 'export_film', probe: 'assembleFinalCut',
    label: 'Join all shots into the finished film',
    ui: 'WORKSPACE → Editing → "⤓ Export…"; or CREATE → EXPORT',
    note:
      'My export follows the order of the shots. A film that was edited on the timeline has to be exported ' +
      'from there, or that edit is missing.',
  },
  {
    key: 'timeline', area: 'cut', agent: '', probe: 'openTimeline',
    label: 'Edit the film by hand on the timeline',
    ui: 'WORKSPACE → Editing',
  },
  {
    key: 'export-pdf', area: 'deliver', agent: '', probe: 'exportToPDF',
    label: 'Save the storyboard as a PDF',
    ui: 'Storyboard → "Export" → "Export as PDF"; or CREATE → EXPORT → "STORYBOARD · PDF"',
  },
  {
    key: 'export-xml', area: 'deliver', agent: '', probe: 'exportToXML',
    label: 'Hand the edit over to an editing program (XML)',
    ui: 'Storyboard → "Export" → "Export XML (Premiere / AE)"',
  },
  {
    key: 'export-stills', area: 'deliver', agent: '', probe: 'bulkExportImages',
    label: 'Save the stills as separate files',
    ui: 'Storyboard → select the shots → "IMAGES"; or CREATE → EXPORT → "STILLS"',
  },
  {
    key: 'collect', area: 'deliver', agent: '', probe: 'openCollectModal',
    label: 'Copy the film with all its files into one folder',
    ui: 'Storyboard → "Tools" → "Collect Project to Folder…"',
  },
  {
    key: 'backups', area: 'deliver', agent: '', probe: 'openBackupsModal',
    label: 'Bring back an earlier state of the film',
    ui: 'Storyboard → "Tools" → "Backups"',
    note: 'Also to undo what the assistant or an agent did.',
  },
  {
    key: 'director-presets', area: 'style', agent: 'list_presets', probe: 'Director Prompts',
    label: 'See which director styles there are',
    ui: 'Storyboard → "⚙" → "Director Prompts"',
  },
  {
    key: 'make-director-preset', area: 'style', agent: 'create_director_preset', probe: 'openPromptGenerator',
    label: 'Write a director style of your own',
    ui: 'Storyboard → "⚙" → "Director Prompts" → "+ NEW PROMPT" or "GENERATE WITH AI"',
  },
  {
    key: 'use-director-preset', area: 'style', agent: 'set_director_preset', probe: 'ai-preset',
    label: 'Choose the director style a script is broken down in',
    ui: 'Storyboard → "AI" → "Script → Storyboard" → "Director Preset"',
    note: 'It shapes the next breakdown only; shots that exist already stay as they are.',
  },
  {
    key: 'shot-types', area: 'style', agent: '', probe: 'customShotTypes',
    label: 'Add camera shot types of your own',
    ui: 'Storyboard → "⚙" → "Camera Shot Types"',
  },
  {
    key: 'bible', area: 'continuity', agent: 'set_project_context', probe: 'cb-bible',
    label: 'Write down what must look the same in every shot (story bible)',
    ui: 'Storyboard → "Context" → "STORY BIBLE"',
    note: 'Saving replaces the whole text, so I read the present one first and edit that.',
  },
  {
    key: 'beats', area: 'continuity', agent: 'set_shot_beat', probe: 'openAgent',
    label: 'Group shots into one story beat so staging holds',
    ui: AGENT_ONLY,
    note: 'Only the coverage engine and I write beats; there is no control for it.',
  },
  {
    key: 'shot-location', area: 'continuity', agent: 'set_shot_location', probe: 'openAgent',
    label: 'Say in which place a shot plays',
    ui: AGENT_ONLY,
  },
  {
    key: 'shot-cast', area: 'continuity', agent: 'set_shot_characters', probe: 'sf-chars',
    label: 'Say who is in a shot',
    ui: 'Card → ✎ → "Characters in shot"',
    note:
      'Everyone tagged sends a reference photo into the render, so only people who are really in the frame ' +
      'belong there.',
  },
  {
    key: 'characters', area: 'continuity', agent: 'list_characters', probe: 'openCharactersLibrary',
    label: 'See the cast and what each character looks like',
    ui: 'Storyboard → "Settings" → "Characters Library"; or CREATE → FIGUREN (CAST)',
  },
  {
    key: 'shot-list', area: 'story', agent: 'import_shot_list', probe: 'openAgent',
    label: 'Attach the written shot list to drawings that have none',
    ui: AGENT_ONLY,
    note: 'Free: the text layer of a PDF is real text, no model needed.',
  },
  {
    key: 'shot-story', area: 'story', agent: 'set_shot_story', probe: 'openAgent',
    label: "Keep the author's own words for a shot beside its prompt",
    ui: AGENT_ONLY,
    note: 'I copy what the author wrote or dictated, never my own reading of a drawing.',
  },
  {
    key: 'shot-refs', area: 'continuity', agent: 'set_shot_references', probe: 'openBoardPictures',
    label: 'Give a shot reference pictures to follow',
    ui: 'Card → ⟳ → "FROM STORYBOARD…" or "FROM DISK…"',
  },
  {
    key: 'images-as-shots', area: 'story', agent: 'import_images_as_shots', probe: 'importFolderToLayer',
    label: 'Turn a folder of pictures into shots',
    ui: 'Storyboard → layer header → "FOLDERS"',
    note:
      'Pictures I bring in also become the composition reference of their shot; the button only puts them on ' +
      'the board.',
  },
  {
    key: 'screenplay-link', area: 'story', agent: 'attach_screenplay', probe: 'openAgent',
    label: 'Link a screenplay to shots that were drawn first',
    ui: AGENT_ONLY,
  },
  {
    key: 'new-film', area: 'story', agent: 'create_project', probe: 'openNewFilmSheet',
    label: 'Start a new film',
    ui: 'CREATE → NEU (NEW)',
    note: 'A film I make is not opened by that: the user opens it from the film list before we go on.',
  },
  {
    key: 'prune-acts', area: 'story', agent: 'prune_empty_acts', probe: 'openAgent',
    label: 'Remove all acts that hold no shots',
    ui: AGENT_ONLY,
  },
  {
    key: 'cut-template', area: 'cut', agent: 'set_cut_template', probe: 'Auto Cut',
    label: 'Choose the rhythm the film will be cut in',
    ui: 'WORKSPACE → Editing → "Timeline" → the style',
  },
  {
    key: 'image-model', area: 'look', agent: 'set_image_model', probe: 'openContextBrain',
    label: 'Anchor which image model this film uses',
    ui: 'Context panel → image model',
  },
  {
    key: 'cast-transfer', area: 'continuity', agent: 'import_characters_from_project', probe: 'importCharsFromProject',
    label: 'Take characters over from another film, with their pictures',
    ui: 'Storyboard → "Settings" → "Characters Library" → "⤵ AUS PROJEKT"',
  },
  {
    key: 'location-transfer', area: 'continuity', agent: 'import_locations_from_project', probe: 'openAgent',
    label: 'Take locations over from another film, with their pictures',
    ui: AGENT_ONLY,
  },
  {
    key: 'delete-character', area: 'continuity', agent: 'delete_character', probe: 'deleteChar',
    label: 'Delete a character and its tags',
    ui: 'Storyboard → "Settings" → "Characters Library" → ✕',
    note: 'The pictures stay on disk, but the character itself cannot be brought back from here.',
  },
  {
    key: 'export-sheets', area: 'continuity', agent: 'export_character_sheets', probe: 'exportCharSheet',
    label: 'Copy the character sheets into a folder of your choice',
    ui: 'Storyboard → "Settings" → "Characters Library" → "⬇ ALLE BLÄTTER"',
  },
];
