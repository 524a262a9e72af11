/*
 * Declares, as plain data, the free tools for looking at results, linking scripts, giving voices,
 * cutting the film and arranging shots. Each `tool` call takes a name, the paragraphs a language
 * model reads and, except for `prune_empty_acts`, a record of parameters; the work itself is done
 * elsewhere. The list is built once on loading and spread behind the shot and film tools, so an
 * entry's place here is its place in the request. Export sizes, cut templates and the told range
 * of seconds come from imported constants. The paragraphs also carry the order of calls between
 * tools, such as `list_voices`, `assign_voice`, then `generate_voiceovers`, so renaming a tool
 * means changing the prose that mentions it.
 */
import { EXPORT_SIZES, USUAL_EXPORT } from '../../film/shape.ts';
import { SECONDS_TOLD } from '../../project/normalForm/shotLimits.ts';
import { CUT_TEMPLATE_KEYS } from './cuts.ts';
import { number, oneOf, PROMPT_LANGUAGE, records, required, text, texts, tool, yesNo } from './schema.ts';

/**
 * Spliced twice into `set_shot_camera`, for the single `camera` and for `camera` inside `edits`,
 * so that both forms offer the same sizes. It has no closing full stop because each use adds its
 * own ending: the batch form reads "ECU, CU, and so on, Dutch or INSERT. Empty clears." The
 * parameter is declared with `text` and not `oneOf`, so this list guides the model through the
 * description, and the empty string that clears a camera needs no entry of its own. The paragraph
 * explaining each abbreviation and `cameraType` in `add_shots` spell out their own lists, so an
 * edit here does not reach them.
 */
const CAMERAS = 'ECU, CU, MS, MWS, WS, EWS, OTS, POV, Aerial, Macro, Dutch or INSERT';

/** Looking at what was made, voices, the finished film, and where each shot stands. */
export const MAKING_TOOLS = [
  tool(
    'read_reference_image',
    [
      'FREE — spends no generation money. Opens a reference image so that you can actually SEE it (a file picker opens unless you pass a path) and returns it as a picture in your next step.',
      'Use it whenever the user wants a look like an image, or names a reference they can show: looking beats guessing for a visual style.',
      'After seeing it, describe its palette, light, mood, environment and texture and call set_look with that as the `style`, so that the whole film matches it. Call it more than once to compare a couple of references.',
      'Needs a Claude model (image vision); on a GPT model it tells you to switch.',
    ],
    { path: text('A path in the open project, or one that the user wrote. Leave it out otherwise: a file picker opens.') },
  ),
  tool(
    'review_shot_images',
    [
      'FREE — spends no generation money. Lets you LOOK at the stills rendered for shots, next to what each shot is supposed to show and, when the shot carries a reference sketch, next to that sketch, to judge whether the rendered framing follows the drawing.',
      'Call it right after generate_images, and whenever the user says that an image is wrong, instead of assuming that a render which returned OK is correct: a model can return a clean picture of the wrong thing.',
      'Check three things in each image. (1) It shows what the action text says, above all the right SUBJECT (an animal-form shot must show the animal and no human). (2) The tagged characters look like their reference sheets. (3) The quality is usable: faces not mangled, no melted hands, no text artefacts, the right framing.',
      'When one is wrong, fix it and say what you changed: rewrite the action with set_shot_prompt (name the subject harder) and/or re-render just that shot with generate_images. Words first, since a weak prompt is the usual cause, and the film is anchored to ONE image model so that every picture comes from the same hand. Moving a shot to another model is the last resort and needs the user to ask for it; then pass `model` with the reason in `modelReason`, otherwise the anchor is used anyway.',
      'NEVER re-render the same prompt on the same model twice: that costs the user money for the same result. Needs a Claude model.',
    ],
    {
      shots: texts('Shot codes exactly as list_shots reports them. Leave it out to review the shots the user has selected on the board.'),
      limit: number('How many images to load at once: default 4, max 6. Small batches, because more pictures per step means less attention on each.'),
    },
  ),
  tool(
    'review_shot_media',
    [
      'FREE — spends nothing. MEASURES what actually landed on disk for shots: the clip (is the file there, does it have a picture stream, a sound stream, how long is it, what resolution) and the recording of the spoken line (is it there, how long is it, does it still match the current line).',
      'Call it right after generate_videos, generate_voiceovers or lipsync_shots: a run that reports twelve generated proves only that twelve calls came back, not that twelve usable clips exist. It is the only way to check your own video and audio work; for what a picture shows use review_shot_images.',
      'Its most important catch: the cut estimates each spoken line’s length from the text and never measures the recording, so a recording longer than that estimate is cut off mid-sentence in the finished film.',
      'Report every finding of level "hoch" to the user, one by one, BEFORE you say that anything is finished.',
    ],
    {
      shots: texts('Shot codes exactly as list_shots reports them. Leave it out to measure every shot that has a clip or a recording.'),
      limit: number('How many shots to measure at once: default 24, max 60. Each costs a moment of disk reading and nothing else.'),
    },
  ),
  tool(
    'list_script_scenes',
    [
      'FREE — spends nothing. Reads a script file and lists its SCENES, numbered, each with its INT./EXT. heading, so that the user can pick which ones to import instead of the whole script.',
      'Use it when the user wants only part of a long script or is unsure what is in it: show the numbered scenes, ask which are wanted, then call import_script with those numbers in `scenes`.',
      'It keeps the picked file: import_script with a `film` (0 when the document holds one) does not open the file dialog again. A document that holds several films returns the list of films first; pick one with `film`, as for import_script.',
    ],
    {
      path: text('Absolute path of the script file. Leave it out unless the user wrote it: the file picker opens, or the file already chosen for this import serves again.'),
      film: number('0-based index of the film when the document holds several; the same meaning as in import_script.'),
    },
  ),
  tool(
    'attach_screenplay',
    [
      'FREE — reads a file and generates nothing. Links a SCREENPLAY to shots that already exist: after a hand-drawn storyboard was imported (import_storyboard_pdf), when the user wants to load the matching screenplay so that the application knows what each drawing’s scene actually says.',
      'It creates NO shots. It stores the script on the project and links it to the drawings by scene number (imported drawings already carry theirs). It hands back the text of the scenes the shots belong to; use that text for the breakdown the user asked for: name the characters of the scene, read the location and the look.',
      'Then offer to build missing characters with generate_character_sheet, tag each shot with only the characters actually in it (set_shot_characters), and set the whole project’s style, with the location woven in, through set_look.',
      'Afterwards the shots resolve to the real scene text in list_selected_shots, so every prompt can be written from the source.',
    ],
    {
      path: text('Absolute path of the screenplay file (txt, md, pdf, docx or fountain). Leave it out unless the user wrote it: the file picker opens.'),
      film: number('0-based index of the film when the document holds several, as in import_script.'),
    },
  ),
  tool(
    'assign_voice',
    [
      'FREE — spends nothing. Assigns an ElevenLabs VOICE to a speaker, so that generate_voiceovers can actually speak their lines. Without it a shot’s spoken line has no voice and is silently skipped.',
      'Call list_voices first, then give each speaker a fitting voice. For a character pass the character’s exact name, and the voice is stored on that character; for the narrator or an off-screen voice pass "NARRATOR" (or "Erzähler" or "Off"), which sets the project’s narrator voice.',
      'One speaker through `speaker` and `voice`, several through `edits` (preferred: set every speaker before generating). Do it right after the storyboard has spoken lines and BEFORE generate_voiceovers.',
    ],
    {
      speaker: text('A character’s exact name, or "NARRATOR" for the off-screen narrator voice. Used with `voice`.'),
      voice: text('The ElevenLabs voice, by its exact name or its `voice_id`.'),
      edits: records('Batch form, preferred.', {
        speaker: required(text('A character’s name or "NARRATOR".')),
        voice: required(text('A voice’s name or `voice_id`.')),
      }),
    },
  ),
  tool(
    'export_film',
    [
      'FREE — renders locally and spends nothing. CUTS AND ASSEMBLES the film: the shots in film order (each one’s clip, or its still when it has no clip yet) joined into one video, each voice-over at its shot’s moment and subtitles burned in.',
      'Two inputs make it a cut rather than a chain. WHAT is cut: the whole film, one act (`act`), a named list (`shots`) or what the user marked (`scope`). And `cutTemplate`, the rhythm, a genre profile that retimes every shot: action has short shots and hard cuts, drama long holds and dissolves, horror dread holds with sudden cuts. A shot that carries a spoken line always keeps the time that line needs, whatever the genre says.',
      'The file lands in an `export` folder inside the project, named after the film, what was cut and the cut, so that several versions can lie side by side. Tell the user the path.',
      'For trimming single frames by hand, colour grading, ducking or a soft subtitle track, the Editing panel is the place: say so rather than claiming that it cannot be done.',
    ],
    {
      resolution: oneOf(EXPORT_SIZES, `Default "${USUAL_EXPORT}". The smallest does for a quick rough cut.`),
      subtitles: yesNo('Burn subtitles from the spoken lines into the picture. Default true; false for a clean frame.'),
      cutTemplate: oneOf(CUT_TEMPLATE_KEYS, 'The cut rhythm. Leave it out to use the film’s own, or "uniform" when it has none; "uniform" keeps every shot at its length, except spoken ones, which follow their line unless their length was set. Pick it from what the user asks for ("schneid es wie einen Actionfilm" is action). It changes shot lengths and how the joins are made.'),
      act: text('Cut only one act: a number the way a person counts, e.g. "2", or the act’s title. Leave it out to cut the whole film.'),
      shots: texts('Cut only these shots, by code, in film order. Wins over `act`.'),
      scope: oneOf(['selected'], 'Cut only the shots the user has marked on the board.'),
    },
  ),
  tool(
    'set_shot_location',
    [
      'FREE — spends nothing. Tags shots with the LOCATION (room, set) they play in, so that when their images are generated the room’s establishing angle rides along as a space reference and the set stays consistent.',
      'It needs a location built with generate_location_sheet; list_locations shows them. Give its exact name or id, plus which shots: a `shots` array of codes, or `scope` "all" for every shot or "selected" for the marked ones. A `shots` list wins over `scope`.',
      'After tagging, (re)generate those shots’ images on a reference/edit model to lock the space. An empty `location` clears the tag on the given shots.',
    ],
    {
      location: text('The location’s exact name or id, from list_locations. An empty string clears the tag on the given shots.'),
      shots: texts('Shot codes to tag. Leave it out when you use `scope`.'),
      scope: oneOf(['all', 'selected'], 'In place of a list: every shot, or the shots the user marked.'),
    },
  ),
  tool(
    'set_shot_camera',
    [
      'FREE — spends nothing. Sets the SHOT SIZE or camera position of shots. It is not cosmetic: for a shot tagged to a location, the application picks from this very field which plate of the location sheet rides along (a wide gets the establishing plate, an over-the-shoulder the reverse plate, a close-up the detail plate).',
      'Plan the camera sizes from the script, BEFORE rendering: that is what makes the room come out right. Changing one is how the camera is moved when a shot sits wrong in the space.',
      'ECU extreme close-up, CU close-up, MS medium, MWS medium wide, WS wide, EWS extreme wide (establishing), OTS over the shoulder, POV, Aerial high and looking down, Macro, Dutch tilted, INSERT a cutaway detail.',
      'One shot through `code` and `camera`, many through `edits` (preferred). An empty camera clears it.',
    ],
    {
      code: text('The shot code, used with `camera`.'),
      camera: text(`${CAMERAS}. An empty string clears it.`),
      edits: records('Batch form, preferred when you plan a whole scene.', {
        code: required(text('Exact shot code.')),
        camera: required(text(`${CAMERAS}. Empty clears.`)),
      }),
    },
  ),
  tool(
    'add_shots',
    [
      'FREE — spends nothing. Creates EMPTY SHOTS ("slots") to put pictures into. Use it whenever the film needs a place that does not exist yet: another angle, an insert, a title card, a shot between two others, or simply a few more pictures ("mach mir noch drei Bilder dazwischen").',
      'The new shots have no picture; creating one costs nothing, and generate_images fills it later. Give each a `desc` when you know what it should show; otherwise create them bare and write them afterwards with set_shot_prompt.',
      'Placement: `after` puts them directly behind an existing shot; `act` and `layer` put them at the end of that layer; with neither they go to the end of the first act. Afterwards say how many you made and where.',
    ],
    {
      shots: records('The shots to create, in order. Leave it out to create bare slots through `count`. At most 200 in one call.', {
        code: text('A short shot code, e.g. "S04b". A code already used in this film gets a suffix instead of colliding.'),
        desc: text('The action text: what happens in the picture.'),
        title: text('A short human heading for the card.'),
        duration: number('Seconds on screen. Default 3.'),
        cameraType: text('The shot size: ECU, CU, MCU, MS, MWS, WS, EWS, OTS, POV, Aerial, Macro, Dutch or INSERT.'),
        characters: texts('The ids of the characters in this shot.'),
      }),
      count: number('In place of `shots`: how many bare slots to create.'),
      after: text('The shot code to place the new ones directly behind.'),
      act: text('Which act: a number the way a person counts, e.g. "2", or its title. Default: the act of `after`, else the first.'),
      layer: text('Which layer: "A" is the main line, "B" and "C" are insert layers. Default: the main line. An insert created after a main-line shot is anchored to it.'),
      lang: PROMPT_LANGUAGE,
    },
  ),
  tool(
    'delete_shots',
    [
      'FREE, but it CANNOT BE UNDONE from here. Removes shots from the film by code.',
      'Use it for slots that turned out unnecessary or for shots the user asks to drop, and ask first unless the user clearly said to delete.',
      'Deleting a main-line shot re-homes any insert that hung off it; the result says how many inserts were re-anchored. Deleting EVERY shot needs `confirmDeleteAll`, because that request is nearly always a misunderstanding.',
    ],
    {
      shots: required(texts('The shot codes to delete, e.g. ["S04", "S05"].')),
      confirmDeleteAll: yesNo('Only when the user really means the whole film.'),
    },
  ),
  tool('prune_empty_acts', [
    'FREE — spends nothing. Removes acts that contain no shots at all. After every shot of an act has been deleted, its empty heading stays on the board and shows "NO SHOTS" above the real film; this clears it.',
    'Only completely empty acts are touched, and the film never loses its last act, since a film without any act has nowhere to put a new shot.',
    'Use it after a big delete, or when the user says that the board shows an empty act.',
  ]),
  tool(
    'reorder_shots',
    [
      'FREE — spends nothing. Changes the ORDER of shots inside one layer, which is the order they are cut in.',
      'Two ways: move one shot with `shot` plus `after` or `before`, or hand over a full `order` list for one layer of an act (shots not named keep their order and follow behind).',
      'Use it when coverage came out in the wrong sequence or the user wants a beat moved. Moving a shot between the main line and an insert layer is not a reorder and is refused, because that changes what the shot is.',
    ],
    {
      shot: text('The shot to move, by code.'),
      after: text('Put it behind this shot.'),
      before: text('Put it in front of this shot.'),
      order: texts('In place of a single move: the shot codes of one layer in their new order.'),
      act: text('With `order`: which act. Default: the first.'),
      layer: text('With `order`: which layer, "A" being the main line. Default: the main line.'),
    },
  ),
  tool(
    'set_shot_duration',
    [
      'FREE — spends nothing. Sets how many SECONDS a shot holds on screen. This is what the cut is built from: the film export and the genre cut templates both start from these numbers.',
      'Use it to cut on an impact ("schneid genau auf den Schlag"), to let a line breathe, or to fix a shot that drags. A shot that carries a spoken line is never cut shorter than the line needs, whatever is set.',
      'One shot through `code` and `seconds`, many through `edits`.',
    ],
    {
      code: text('The shot code, when you set a single one.'),
      seconds: number(`How long it holds, ${SECONDS_TOLD} seconds.`),
      edits: records('Preferred for several shots at once.', { code: required(text()), seconds: required(number()) }),
    },
  ),
  tool(
    'set_shot_beat',
    [
      'FREE — spends nothing. Keeps the subject IN THE SAME PLACE across a run of shots. A location sheet holds the room identical, but a character can still drift within it: at the counter in one shot, in a booth in the next.',
      'This groups shots into one CONTINUITY BEAT, so that every shot locks to the group’s establishing image: the same seat or table, the same position in the room, only the camera angle changes. Use it whenever a scene stays in one setup across several shots (a conversation at a counter, two people at a table).',
      'Give the `shots` (two or more codes) of the same setup and `anchor`, the establishing shot whose staging the others keep (usually the first or widest; it needs an image already), then (re)generate the OTHER shots on a reference/edit model. `unlink` true breaks a group.',
      'Combine it with set_shot_location: the location keeps the room, the beat keeps the blocking.',
    ],
    {
      shots: texts('The two or more shot codes of the same setup or moment.'),
      anchor: text('The establishing shot’s code, one of `shots` and already with an image. Leave it out to use the earliest shot of the group.'),
      scope: oneOf(['selected'], 'In place of `shots`: groups the shots the user marked on the board.'),
      unlink: yesNo('true breaks the grouping: each given shot goes back to a beat of its own, with no staging lock.'),
    },
  ),
];
