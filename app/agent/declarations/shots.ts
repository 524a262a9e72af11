/*
 * Builds, once when the module loads, the list of declarations that tell a model how to call the
 * tools that change a shot's pictures, texts, cast and colour; nothing here runs a tool. Each
 * entry goes through `tool`, which joins the sentences into one description and turns the fields
 * into a closed object schema. Limits, grade amounts and genre keys are read from the project's
 * own modules, so the wording follows them. Where a tool takes one shot or a batch through
 * `edits`, neither form is marked required at the top level: the choice is explained in words, and
 * the schema alone accepts a call with neither.
 */
import { listStyleLooks } from '../../film/looks/promptStyles.ts';
import { amountTold, forAmounts } from '../../project/gradeAmounts.ts';
import { SHOT_LIMITS } from '../../project/normalForm/shotLimits.ts';
import { number, oneOf, PROMPT_LANGUAGE, records, required, text, texts, tool, yesNo } from './schema.ts';

/**
 * Read once at import, so a look added to the catalogue reaches the text of `set_look` without an
 * edit here, but not before the module is loaded again. Keys "a" and "b" would give "Genres: a,
 * b." in that description. The `genre` field is a plain string rather than a `oneOf`, so this
 * sentence is where the model learns the valid keys, and the schema does not reject a key outside
 * the list.
 */
const GENRES = listStyleLooks().map(({ key }) => key).join(', ');
/**
 * Deliberately not wrapped in `required`: `set_shot_characters` also takes its shots through
 * `edits`, and a required `code` at the top level would make a pure batch call break the schema.
 * Inside `edits` each entry declares its own required `code`, since an entry without one names no
 * shot. Tools that pair the code with another field word their own description instead, such as
 * "used with `prompt`".
 */
const CODE = text('The exact code of one shot.');
/**
 * The fields of one spoken line, a map for `records` and not a field itself. `set_shot_vo` uses it
 * twice, for the top-level `lines` and for the `lines` of each batch entry, so both accept the
 * same shape and a change here alters both. Sharing the object is harmless because `record` copies
 * each field while taking out the `isRequired` mark. An item becomes an object with `speaker` and
 * `line` as strings, `required: ['line']` and no other properties: a line without a speaker passes
 * the schema, a speaker without a line does not. The maximum of 12 lines stands only in the
 * description, not in the schema.
 */
const DIALOGUE = { speaker: text(), line: required(text()) };

/** Pictures, texts, cast and colour of shots that exist. */
export const SHOT_TOOLS = [
  tool(
    'flip_shot_image',
    [
      'FREE — no money, no tokens, no model: the picture is mirrored locally, left to right.',
      'It is the EXACT fix for an eyeline or a direction that does not match the neighbouring shot: someone facing the wrong way, a car leaving frame on the wrong side, a look that should cross the cut. Re-rendering to fix a direction is a gamble that costs money and changes everything else, so reach for this first whenever the complaint is only about which way something faces.',
      'Its limits: it mirrors the WHOLE frame, so writing in the picture ends up backwards and a person’s asymmetric features swap sides. Check with review_shot_images when either matters.',
      'The unmirrored picture stays in the shot’s version history (use_shot_version puts it back). Mirroring the still drops the shot’s clip, because a clip animated from the old picture no longer matches.',
    ],
    {
      code: text('The exact shot code or id, e.g. "S11".'),
      shot: text('Same as `code`.'),
      axis: oneOf(['horizontal', 'vertical'], 'Default "horizontal", left to right, the only one that fixes an eyeline. "vertical" turns the picture upside down and is almost never wanted.'),
      source: oneOf(['src', 'srcLast'], 'Default "src", the shot’s still. "srcLast" mirrors the END frame of a first-and-last pair.'),
    },
  ),
  tool(
    'use_shot_version',
    [
      'FREE — spends nothing. Puts an EARLIER picture back as the shot’s still, chosen from that shot’s own history (paths from list_shot_versions).',
      'Use it when an edit or a re-render came out worse than what was there, or when the user says the one before was better. The older take is still on disk and costs nothing to restore, so ALWAYS look at the history before you offer to spend money on another attempt.',
      'The picture it replaces goes into the history too, so the step is reversible both ways.',
      'Report what the shot lets go of: its clip and its END frame belonged to the old picture. Both are kept, and the answer names them and tells where they are.',
    ],
    {
      code: text('The exact shot code or id, e.g. "S11".'),
      shot: text('Same as `code`.'),
      path: required(text('The path of the version, copied exactly from list_shot_versions. Only paths from this shot’s own history are accepted.')),
    },
  ),
  tool(
    'set_shot_prompt',
    [
      'FREE — no money, no tokens. Rewrites a shot’s own IMAGE PROMPT (its scene description, the exact text the image generator reads) in the open project.',
      'This is how you change how a shot looks: set the new prompt, then call generate_images for that shot. Never hand the user a prompt to paste, and never claim that you cannot edit one. Editing is free; only the later render spends.',
      'Make it rich, structured and cinematic: medium and a realism anchor, explicit framing and camera angle, the subject with action and expression, the direction of the light with a real camera, lens and stop and a colour grade, a texture and anti-AI realism tail, and a final negative line of what to avoid. Never a bare one-line caption. The full formula is "WRITING GOOD SHOT PROMPTS" in your instructions: it tells what belongs in `prompt` and what in `cine`.',
      'Camera, staging and motion are texts of their own, and win over the prompt. The answer names those that a shot still has (`stays`): change or clear what no longer fits BEFORE you render.',
      'One shot through `code` and `prompt`, several through `edits` (preferred). Get exact codes from list_shots first.',
    ],
    {
      lang: PROMPT_LANGUAGE,
      code: text('The exact code of one shot, used with `prompt`.'),
      prompt: text('The ACTION of that shot: who is in frame, what they do, the blocking and the framing. Must not be empty.'),
      cine: text('The shot’s own FILM LOOK: camera, lens, stop, light, grade, texture and the closing negative line. Leave it out to keep the look as it is (the project-wide default applies); an empty string clears a look of the shot’s own.'),
      edits: records('Batch form, preferred whenever more than one shot changes.', {
        code: required(text('Exact shot code.')),
        prompt: required(text('The action. Must not be empty.')),
        cine: text('The film look of this shot; leave it out to leave it alone.'),
      }),
    },
  ),
  tool(
    'set_shot_title',
    [
      'FREE — renders nothing. Sets a shot’s HEADING: the few human words shown on the storyboard card and as the bold line of the PDF export.',
      'It is NOT the image prompt and never touches one. The prompt stays long and technical and a card shows only its opening, so a board without headings reads like machine output.',
      'Headings that are there stay, whoever wrote them, unless the user wants new ones: list_shots gives each shot’s `title`.',
      'Write like a director pointing at the board: 3 to 8 words, present tense, no closing full stop; the subject and what happens, or the subject and the framing when nothing happens. Never camera bodies, lenses, stops, lighting, grade or realism words, and never anything the shot does not contain.',
      'To label a board from its images, call review_shot_images first and write what the stills SHOW, not a paraphrase of the prompt: the prompt is what was asked for, the image is what came back.',
      'One shot through `code` and `prompt`, many through `edits` (preferred: a whole board in a couple of calls). Get exact codes from list_shots.',
    ],
    {
      code: text('The exact code of one shot, used with `prompt`.'),
      prompt: text(`The heading, 3 to 8 human words. Must not be empty. Max ${SHOT_LIMITS.title} characters; longer is cut.`),
      edits: records('Batch form, preferred.', { code: required(text('Exact shot code.')), prompt: required(text('The heading. Must not be empty.')) }),
    },
  ),
  tool(
    'set_shot_motion',
    [
      'FREE — spends nothing. Sets a shot’s ANIMATION (motion) prompt, the text the video model reads when generate_videos turns the still into a clip. It is separate from the image prompt, so animating never disturbs the still.',
      'Describe MOTION, not the static look: what moves and how across the few seconds, the camera move (slow push-in, handheld drift, locked-off static, orbit, tilt up, whip pan), pace and energy, and what changes from the first frame to the last. ONE clear motion beat, since a clip lasts only a few seconds.',
      'When the user says how a shot should move, that direction goes here EXACTLY as they said it: away from a character means the camera retreats from the subject, toward means it pushes in, a pan left stays left. Never invert or soften it; turn their words into a rich, cinematic motion beat (a specific camera move with easing and a living atmosphere) rather than echoing the still’s description.',
      'Describe only the camera move and the subject’s action, never the location or scenery again: generate_videos looks at the shot’s actual still, locks the real background and honours this text as the direction. Set it BEFORE animating.',
      'Spoken words never go here. Dialogue goes to set_shot_vo exactly as written, and the film lays its recording over the clip; never paraphrase a line into the motion.',
      'One shot through `code` and `prompt`, several through `edits` (preferred). Get exact codes from list_shots.',
    ],
    {
      lang: PROMPT_LANGUAGE,
      code: text('The exact code of one shot, used with `prompt`.'),
      prompt: text('What moves, and the camera move. An empty string clears it.'),
      edits: records('Batch form, preferred.', { code: required(text('Exact shot code.')), prompt: required(text('What moves, and the camera move. Empty clears.')) }),
    },
  ),
  tool(
    'set_shot_blocking',
    [
      'FREE — spends nothing. Sets a shot’s BLOCKING or staging: where each person and object sits in the frame, e.g. "Mara left in the foreground, Tom on the right behind her, the small fire between them, the dog lying centre on the floor".',
      'It is the authoritative layout of the shot, an axis of its own beside the image prompt (the action), the camera (the vantage) and the look. Use it whenever the user says where people should stand or lie, or when a shot is regenerated and the arrangement must change: a description alone loses the arrangement against the reference photos, while this reaches the image model as an instruction to reproduce. It rides into generate_images by itself.',
      'To move characters into new positions and keep their likeness, set this and render on a model that takes references as IDENTITY (a text-to-image model with references, not the pixel-holding edit model; list_models shows which).',
      'An empty text clears it: do that when those it places are no longer in the shot. One shot through `code` and `prompt`, several through `edits`.',
    ],
    {
      code: text('The exact code of one shot, used with `prompt`.'),
      prompt: text(`Where each person and object sits in the frame, in at most ${SHOT_LIMITS.blocking} characters. An empty string clears it.`),
      ...Object.fromEntries(['blocking', 'staging', 'arrangement', 'positions', 'layout'].map((name) => [name, text('Same as `prompt`.')])),
      edits: records('Batch form.', { code: required(text('Exact shot code.')), prompt: required(text('Where each person and object sits. Empty clears.')) }),
    },
  ),
  tool(
    'set_film_grade',
    [
      'FREE — spends nothing and does NOT re-render. Puts a COLOUR GRADE over the whole finished film, or over named shots: a non-destructive look baked in at cut and export time, so that a finished film can be restyled without regenerating a single still or clip.',
      'Use it when the user wants a different overall look, tone or palette on the FINISHED film.',
      'Presets: "dravo-warm" (a warm, naturalistic commercial grade: lifted blacks, mild contrast, gently desaturated, no teal-orange), "dravo-product" (the cooler, cleaner, brighter product or hero register) and "off" to remove the grade. Or give values of your own, and the name of a LUT.',
      'The new grade REPLACES the old one: a value that you leave out is 0 afterwards, and a LUT that you leave out is gone. For "more grain" read the grade with get_project_context, and pass all of its values and its LUT with that one changed. What only the user can set by hand stays until "off", as does the strength of a LUT that you name again.',
      'By default the whole film is graded; `shots` narrows it to those shots. It changes colour and tone ONLY: camera position, composition, lens and lighting are baked into the images and change only by regenerating those shots.',
      'Afterwards tell the user to export the film again to see it. For the most faithful match to a real reference, name the grading panel’s "Match to reference" on a still of that reference as the user’s own route.',
    ],
    {
      preset: text('"dravo-warm", "dravo-product" or "off". Leave it out to grade from the explicit values alone.'),
      ...forAmounts((name) => number(amountTold(name))),
      lut: text('The name of a LUT that the application already has.'),
      shots: texts('Grade only these shot codes. Leave it out to grade the whole film.'),
      off: yesNo('true clears the grade instead of setting one.'),
    },
  ),
  tool(
    'set_shot_vo',
    [
      'FREE — spends nothing. Writes a shot’s SPOKEN LINE (narration or dialogue) and who says it: the text that generate_voiceovers later speaks, that the subtitles are built from, and that the cut uses to work out how long the shot must be. Write lines yourself; never tell the user to type them into the shot editor.',
      'One shot through `code` and `line`, many through `edits` (preferred). `speaker` is the character’s name, or "NARRATOR" for an off-screen voice; assign_voice maps that name to a real voice. An empty `line` deletes the line, unless a `speaker` comes with it: then only the speaker changes.',
      'When the shot already has a recording, changing the line does NOT change the recording: the film keeps speaking the old words until generate_voiceovers runs again for that shot. The result names the shots this affects.',
      'One spoken beat per shot: the cut gives a shot about one second per two words, so a long paragraph in one shot either overruns or is cut off.',
    ],
    {
      code: text('The exact code of one shot, used with `line`.'),
      line: text('The spoken line, word for word as it will be heard. An empty string without a `speaker` deletes it.'),
      speaker: text('A character’s name as list_characters reports it, or "NARRATOR". Leave it out to keep the current speaker.'),
      lines: records(
        'A DIALOGUE within this one shot: several lines in speaking order, each with its own speaker, up to 12. Use it in place of `line` and `speaker` when two or more characters talk in the same shot; each line is voiced with its own speaker’s voice. An empty list clears the spoken text.',
        DIALOGUE,
      ),
      edits: records('Batch form, preferred.', {
        code: required(text('Exact shot code.')),
        line: text('The spoken line. An empty string without a `speaker` deletes it.'),
        speaker: text('A character’s name or "NARRATOR". Leave it out to keep it.'),
        lines: records('A dialogue for that shot in place of `line` and `speaker`, in speaking order.', DIALOGUE),
      }),
    },
  ),
  tool(
    'set_character',
    [
      'FREE — spends nothing. Creates a character of the film or edits one: its name, the description of its look, its colour on the board.',
      'Use it when the user describes someone in words and no rendered sheet is needed.',
      'As long as they have no reference pictures, the `description` rides into every prompt of every shot the character is tagged on, so say what they LOOK LIKE (age, build, hair, face, clothing, distinguishing marks), not their biography.',
      'The `description` REPLACES the old one whole. To change one thing ("Anna wears a red coat"), read the old description with list_characters and pass all of it, with that change worked in.',
      'Stills of somebody WITH reference pictures follow these, not the description. For new clothes, name them in the prompts of the shots where they are worn (set_shot_prompt); where all pictures come from a sheet, a new sheet (generate_character_sheet) helps as well.',
      'Matching on `name` ignores case: an existing character is edited, a new name is created. `rename` renames the character found, instead of creating a second person with the same face.',
      'Reference photos come from add_character_reference (free, for pictures already in the project) or generate_character_sheet (paid, a real multi-view sheet).',
    ],
    {
      name: required(text('The name the user calls the character by. An existing character of that name is edited, otherwise one is created.')),
      description: text('What they look like, visual and concrete: ALL of it, since it replaces the old description. An empty string clears it, unless `rename` or `color` comes with it.'),
      rename: text('A new name for the character found through `name`.'),
      color: text('Hex colour of the swatch on the board, e.g. "#00F0FF". Cosmetic.'),
      mustExist: yesNo('true refuses to create anyone and only edits an existing character: for corrections that must not add a duplicate.'),
    },
  ),
  tool(
    'add_character_reference',
    [
      'FREE — spends nothing. Attaches a picture that is ALREADY IN THE PROJECT as a reference photo of a character, so that every shot tagged with that character sends it into the render and the face stays the same person.',
      'Sources: a shot’s rendered still (its code), a picture the user dropped into this chat (its number), or a file inside the project folder (its relative path, as list_mood_board and list_shot_sketches report it). Name exactly one. Anything outside the project folder is refused.',
      'A good likeness that exists in the film needs no paid sheet. The first reference carries the most weight, so the clearest full-face picture goes first.',
    ],
    {
      character: required(text('The character’s name or id, as list_characters reports it.')),
      shot: text('Take the rendered still of this shot code.'),
      path: text('Relative path of a picture inside the project folder.'),
      attachment: number('1-based number of a picture that the user dropped into the chat.'),
      front: yesNo('true puts the picture FIRST in the list of references.'),
    },
  ),
  tool(
    'set_shot_characters',
    [
      'FREE — spends nothing. Sets EXACTLY which characters are tagged on a shot.',
      'It fixes over-tagging: a shot tagged with characters who are not in it (for example the whole cast on every shot) sends every tagged character’s photo into the render, so the image model mixes their faces, and pads the prompt with people who are not in the scene. Tag each shot with only the characters actually in it, named or clearly present in its text.',
      '`characters` is the exact set and REPLACES the current tags; an empty array is a shot with nobody in it (a landscape). Names as list_characters reports them, by name, or by id when two share a name.',
      'One shot through `code` and `characters`, many through `edits` (preferred). Read the shot text (list_shots, list_selected_shots) and the cast (list_characters) first, and do this BEFORE you write reference-aware prompts.',
    ],
    {
      code: CODE,
      characters: texts('The exact set of characters in that shot, by name or id. Replaces the tags; an empty array untags everyone.'),
      edits: records('Batch form, preferred.', {
        code: required(text('Exact shot code.')),
        characters: required(texts('The exact set. Empty untags everyone.')),
      }),
    },
  ),
  tool(
    'set_look',
    [
      'FREE — no money, no tokens. Sets the PROJECT-WIDE visual look, which is applied to every shot’s image and video prompt: a cinematography `style` description and/or a `genre` for the built-in look.',
      'Use it when the user describes the mood or style or names a reference (a film, a series, a game, an art style; "mach den ganzen Film düsterer", "es soll aussehen wie ein alter Western"): derive the look from your own knowledge of that reference (grade, lighting, world, creatures, textures, feel) and write it into `style` as ONE vivid cinematographic paragraph: palette, light, atmosphere, environment, lens, texture, mood.',
      'Describe the AESTHETIC and never put the referenced work’s title into the prompt text. When you do not know the reference, ask the user for a few look words or a short description instead of guessing.',
      'It REPLACES the whole look, the style, the genre and the film look together: pass everything that shall hold. This changes the whole film at once: afterwards tell the user and offer to (re)generate images. For a single shot use set_shot_prompt.',
      `Genres: ${GENRES}.`,
    ],
    {
      style: text('The look as one concrete paragraph: palette and grade, lighting, atmosphere, environment, lens and texture, mood. It stands in front of every shot’s prompt and describes the aesthetic of a named reference rather than naming the work.'),
      genre: text('A key of the built-in look and its cut feel, one of the genres above. Leave it out when none fits; a value outside the catalogue is ignored.'),
      reference: text('The reference the user named, for your note back to them. Never written into any prompt.'),
      clearShotLooks: yesNo('true also clears the film looks that single shots have of their own, which would contradict the new one. The answer names these shots; ask the user first.'),
    },
  ),
];
