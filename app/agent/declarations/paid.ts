/*
 * Declares the tools that cost the user money or language model tokens, and apart from them a web
 * search tool in the service's own format. The short constants and helpers at the top build
 * sentences and parameters that several declarations share; they must stand above the list,
 * because it is evaluated as soon as the module loads. A call described here runs in two steps:
 * the model says in one sentence what it will do and calls the tool, then the app asks the user to
 * confirm. The list is frozen in place by the module that gathers all tools, while the search tool
 * is passed on under its own export and is not an entry of the list.
 */
import type { Dict } from '../../core/values.ts';
import { number, numbers, oneOf, records, required, text, texts, tool, yesNo } from './schema.ts';

/**
 * Follows `confirmed` as the last paragraph of the six tools that order pictures, clips or
 * recordings. Without it the model could answer "SPENDS MONEY" with a made-up price, or promise
 * that the confirmation will show one, although that confirmation speaks of counts, models and
 * files. The two import tools leave it out, as their spend is tokens, and `lipsync_shots` has its
 * own words against naming a number in its first paragraph. A new tool that costs money has to
 * list this constant itself, since neither `tool` nor `confirmed` is handed it on its behalf.
 */
const NO_PRICE = 'ZEMRO shows no amount of money anywhere, so never name a price or announce that one will appear.';
/**
 * Builds the paragraph that keeps the model from asking for consent a second time in the chat when
 * the app already does so. `what` lands between "with the exact" and ", and nothing is generated",
 * so it must be a noun phrase without an article or a full stop: 'number of clips' gives "with the
 * exact number of clips, and nothing is generated unless they approve there". A caller may add a
 * clause behind a semicolon, as the two sheet tools do to say what the model's sentence should
 * count. Every tool in the list below uses it, and it returns text only, so calling it opens no
 * confirmation.
 */
const confirmed = (what: string): string =>
  `Say in one short sentence what you are about to do and call the tool: the app shows the user its OWN confirmation with the exact ${what}, and nothing is generated unless they approve there. Never ask "are you sure?" yourself.`;

/**
 * Makes the `scope` parameter for the batch tools for images, clips and voice-overs, with the same
 * two values and the same default, while each caller says what they mean for its own output. Both
 * arguments go behind a colon and get their full stop here, so they start in lower case and end
 * bare. For clips the result reads: Default "missing": shots with a still but no clip. "all":
 * every shot with a still, making existing clips again. The text refers to `shots`, so a tool
 * using this must declare that parameter too; codes named there override the scope and are made
 * again even if a result exists.
 */
const scopeOf = (missing: string, all: string) => oneOf(['missing', 'all'], `Used when \`shots\` is left out. Default "missing": ${missing}. "all": ${all}.`);
/**
 * A piece of a sentence, not a whole one: each use puts "The" in front and adds its own ending. It
 * closes on "this chat" so that a full stop or a further clause fits, as in the location sheet,
 * where ", whose pixels become the establishing view." follows. It serves four parameters, the
 * single and the batch form of both sheet tools. The wording tells the model to copy the number
 * written beside the picture rather than count the attachments itself; in a batch each character
 * carries their own number, and a wrong one would lock a whole sheet to somebody else's photo.
 */
const SEED = 'seedAttachmentIndex that the message names beside a picture the user attached to this chat';
/**
 * A finished parameter rather than a string, unlike the constants above, so it goes straight into
 * the records of `edit_shot_image` and the two sheet tools, and a change of wording reaches all
 * three. It is not wrapped in `required`, because the usual call names no model and then has
 * nothing to justify. `generate_images` writes a longer `modelReason` of its own, since its text
 * must also say what happens without one: a model outside the anchor's family is replaced by the
 * anchor, and the result reports it. The stress on USER keeps the model from offering its own
 * preference as the reason.
 */
const REASON = text('Why the USER explicitly asked for a model outside the film’s anchor family.');

/**
 * The order of keys matters to the reader: inside `characters` and `locations`, texts such as "As
 * `views` above." point back to parameters declared earlier in the same tool, so these must stay
 * in front. In `edit_shot_image` the `Object.fromEntries` spread adds `change`, `edit` and
 * `prompt`, each with the text "Same as `instruction`.", right behind the parameter they refer to;
 * another alias is one more name in that array. `duration` of `generate_videos` is written out by
 * hand to declare an integer. `Object.freeze` later acts on this very array, not on a copy, and
 * only on its outer level, so entries can't be added or swapped afterwards.
 */
export const SPENDING_TOOLS = [
  tool(
    'edit_shot_image',
    [
      'SPENDS MONEY (one picture). CHANGES the picture a shot already has instead of building a new one. The existing image, also one the user retouched by hand elsewhere, is the starting point, and an edit model changes only what you describe, keeping composition, framing, identities, light and style.',
      'It is the right tool whenever the user says that a picture is ALMOST right: a missing second leg, a foot to push down to the floor, a shirt to make plain white, a sign to remove. Never offer generate_images for such a change, which throws the picture away, and never say that an existing image cannot be edited.',
      'Describe only the change, name the thing concretely (colour, surface, where it sits) and say what must stay. One change per call: a long instruction turns into a new picture.',
      'Character reference photos go along only on request, since for an object or background change they get pasted into the frame. The previous picture is always kept as a version, and use_shot_version puts it back.',
      confirmed('model and that it is one picture'),
      NO_PRICE,
    ],
    {
      modelReason: REASON,
      code: text('The exact shot code or id, such as "S11", from list_shots.'),
      shot: text('Same as `code`.'),
      instruction: required(text('ONLY the change, in one or two sentences of English: what should differ and what must stay. Name the thing so that the model finds it, be concrete about position, colour and surface, and end with what should not change. Rotating or repositioning a subject is a valid edit. Never re-describe the whole shot: whatever is described may be rebuilt.')),
      ...Object.fromEntries(['change', 'edit', 'prompt'].map((name) => [name, text('Same as `instruction`.')])),
      baseVersion: text('Edit an EARLIER version instead of the current picture: a path from list_shot_versions, from this shot’s own history only.'),
      withCharacterRefs: yesNo('Default false. true sends the tagged characters’ reference photos: only for a change to a character’s own face, body or clothing.'),
      size: text('Output size. Leave it out, and the picture keeps its shape.'),
      adopt: yesNo('Default true: the edit becomes the shot’s image. false keeps it as a version only, without touching the shot, to look at it first with read_reference_image (`path`: the answer’s `file`). The previous picture is kept as a version either way.'),
      model: text('Almost always leave this out: then the film’s anchored model is used if it can edit, else the cheapest model that can, and the result names it. A text-to-image model is refused here, because it would ignore the existing picture.'),
    },
  ),
  tool(
    'generate_images',
    [
      'SPENDS MONEY. Renders the STILL of shots with the project’s image model and the same engine as the board’s batch image generation (references, prompt and saving are identical).',
      'Shots the user names go by their exact codes in `shots` and are rendered even when they have a still, ignoring `scope`; otherwise `scope` decides.',
      confirmed('number of images'),
      NO_PRICE,
    ],
    {
      ignorePreflight: yesNo('Before anything is generated the target shots are checked for problems that are certain without looking at any picture: a prompt that contradicts a tagged character’s reference sheet, or an interior shot tagged with an outdoor location or none, so that no room plate rides along. When such problems are found NOTHING is generated or spent, and you get the list instead of a confirmation. Fix the findings with set_shot_prompt, set_shot_location or set_shot_characters, call again with this true and say in one sentence what you changed. Set it only after you have seen the findings and dealt with them.'),
      scope: scopeOf('only shots without a still, never touching an existing one', 'every shot is rendered again'),
      shots: texts('Exact shot codes such as ["S05", "S07"], from list_shots. Overrides `scope`.'),
      model: text('ALMOST ALWAYS OMIT THIS: the film’s anchored image model, which list_models marks and get_work_journal reports, is then used. Name a model only when the USER asked for another one, and then with `modelReason`; a model named without a reason is replaced by the anchor, and the result says so.'),
      modelReason: text('Why this run leaves the anchored model, quoting what the user asked for. Required whenever `model` names a model outside the anchor’s family; without it the anchor wins.'),
      noRefs: yesNo('Default false. true renders text-only, with no character photos, no sketch and no room plate: for a pure environment, an object, a landscape or an abstract shot, and as the fix when a reference-driven render keeps failing or ignoring the layout. It also moves off the pixel-holding edit model onto a plain text-to-image model, the way to a genuinely new composition. Leave it false whenever likeness or a sketch’s layout matters.'),
    },
  ),
  tool(
    'generate_videos',
    [
      'SPENDS MONEY. Turns shots’ stills into CLIPS (image to video) with the same engine as the board’s batch video generation. A clip is animated from a still, so shots without a still are skipped.',
      'Named shots go by code in `shots` and are animated again even if they have a clip, as long as they have a still; otherwise `scope` decides.',
      'MOTION FIRST: when the user described how a shot should move, call set_shot_motion for those shots first, keeping the exact direction, because the clip reads each shot’s motion prompt. Reuse the existing still prompt only when the user says so.',
      'SPOKEN DIALOGUE: a clip does not speak a shot’s line. Every line a character says goes verbatim into set_shot_vo (the character’s name and the exact words), never into the motion prompt; generate_voiceovers records it, and the film lays the recording over the clip.',
      'END FRAME: a shot that carries a first and last frame pair lands on that last image when the model supports one.',
      confirmed('number of clips'),
      NO_PRICE,
    ],
    {
      scope: scopeOf('shots with a still but no clip', 'every shot with a still, making existing clips again'),
      shots: texts('Exact shot codes. Overrides `scope`. Only shots with a still.'),
      model: text('A video model key such as "seedance-2-i2v". Leave it out to use the app’s default video model, which is recommended. "best", "fastest" and "cheapest" are resolved by the app.'),
      resolution: text('Such as 480p, 720p or 1080p, only when the user asks for a size. One that the model does not make is refused, and the answer names a model that does. Left out gives the model’s default (720p on Seedance).'),
      ratio: text('Leave it out, and each clip takes the shape of its still. Else such as 16:9, 9:16 or 21:9. It is refused where the model would give the clips another shape.'),
      duration: { type: 'integer', description: 'Seconds, one of the lengths that the model makes: 4 to 15 on Seedance. Others are refused. Leave it out, and each clip is as long as its shot needs.' },
    },
  ),
  tool(
    'generate_voiceovers',
    [
      'SPENDS MONEY. Records the VOICE-OVER of shots that carry a spoken line (`vo`), with the same ElevenLabs engine as the board’s batch voice generation. Each shot’s voice comes from the speaker’s name, the cast or the narrator, as in the app. Shots without a line are skipped.',
      'Named shots go by code in `shots` and are recorded again even if they have audio, as long as they have a line; otherwise `scope` decides.',
      confirmed('number of lines'),
      NO_PRICE,
    ],
    {
      scope: scopeOf('shots with a line but no recording of it, or one in another voice', 'every shot with a line, recording existing audio again'),
      shots: texts('Exact shot codes. Overrides `scope`. Only shots with a line.'),
    },
  ),
  tool(
    'import_storyboard_pdf',
    [
      'SPENDS TOKENS of the user’s Claude key. Imports a PRE-DRAWN STORYBOARD PDF (hand-drawn panels with captions, each row a sketch, a shot number, a description and a camera move) into the open project, with the same engine as the app’s own import.',
      'Each page is rendered and read with Claude vision (one call per page, which is the spend), every drawing is cropped, and one shot per panel is added in order: the drawing becomes the shot’s board image and a composition reference, the caption its description, so that later renders on a reference/edit model follow the sketches.',
      'For users who already HAVE a drawn storyboard, not for a text script (that is import_script). It needs a Claude key.',
      'When the user gave no path, leave `path` out and the app opens a file picker.',
      confirmed('file and its number of pages, which equals the number of vision reads'),
    ],
    {
      path: text('Absolute path of the PDF. Leave it out unless the user wrote it: a file picker opens.'),
      mode: oneOf(['append', 'replace'], 'Default "append": adds the shots to the open project. "replace" swaps the project’s acts and shots for them, keeping cast, mood board and budget.'),
    },
  ),
  tool(
    'import_script',
    [
      'SPENDS TOKENS of the user’s Claude or OpenAI key. Reads a SCRIPT FILE and turns it into shots in the open project with the app’s own storyboard generator (the same parser, director style and model as the app’s script import).',
      'A script that broke off, here or on the board, goes on where it ended. Leave out every option that the user doesn’t name now: it stays as it was begun, and another one has all of it read and paid for anew.',
      'When the user gave no path, leave `path` out and the picker opens. When the document holds several films, the first call returns the list of films; call again with `film` set to the chosen index from 0.',
      confirmed('file and how many AI calls it will make'),
    ],
    {
      path: text('Absolute path of the script. Leave it out unless the user wrote it: the picker opens.'),
      mode: oneOf(['append', 'replace'], 'Default "append". "replace" swaps acts and shots, keeping cast, mood board and budget.'),
      film: number('Index from 0 of the film to import when the document holds several. Leave it out on the first call.'),
      lang: oneOf(['de', 'en'], 'Default "en". The language of the IMAGE DESCRIPTIONS: always "en" unless the user explicitly insists on German descriptions. Dialogue and voice-over stay in the script’s own language anyway.'),
      scenes: numbers('Scene numbers as list_script_scenes reports them, such as [30, 35] or a run [30, 31, 32, 33]. Leave it out to import the whole script or film; only these scenes become shots.'),
      detail: oneOf(['balanced', 'detailed', 'maximum'], 'Default "detailed", the standard density. "balanced" makes fewer shots, "maximum" the most.'),
      preset: text('A director style’s name or id from list_presets, in any letter case. Leave it out to use the project’s or the app’s default style.'),
      model: text('Id of the language model that writes the storyboard, a Claude id or one beginning with gpt. Leave it out to use the app’s default, which is recommended.'),
      additionalContext: text('A tone and direction brief for the storyboard writer, a few sentences: feel, era, a named reference, things to stress or avoid. It shapes every description.'),
      angleCoverage: oneOf(['1', '2', '3'], 'Default "2", a master plus close coverage. "1" makes one shot per beat, "3" professional coverage of two to four angles per key beat in the order master, MS, CU, OTS, INSERT. More angles give more shots and a longer, dearer import.'),
      targetSec: number('The finished film’s target runtime in seconds. The writer plans backwards from it and keeps the total within about ±10%. Leave it out unless the user named a length.'),
    },
  ),
  tool(
    'generate_character_sheet',
    [
      'SPENDS MONEY. Builds a REAL CHARACTER SHEET and adds it to the cast, exactly like the app’s own sheet generator. So you CAN create characters: never say that you cannot, and never fake a sheet as storyboard shots.',
      'From a text description it writes a locked look and one prompt per view, generates a canonical front, then the other views reference-locked to that front so that they show the same person, gives every view to the character as a reference image, and assembles all views into one labelled model sheet, the character’s cover.',
      'Whoever is called `name` gets it, and keeps their shots: a new sheet takes the place of the earlier one, whose files stay, and their own photo becomes the front. Where nobody has the name, a new character is made.',
      'When a sheet broke off, the same call again orders only what is missing. So do `views` without "front" for somebody who has a sheet: they join it.',
      'Build a whole cast in ONE call through `characters`, with a single confirmation of the total. Default views: front, three-quarter, side, back, full body and face close-up; the two expression views make an expression sheet.',
      'When the user showed a reference image, let the `concept` describe that character faithfully.',
      confirmed('total number of images; your sentence says how many characters and how many views each'),
      NO_PRICE,
    ],
    {
      modelReason: REASON,
      concept: text('One character: face, hair, build, wardrobe, colour palette, era or species, distinctive features. For several characters use `characters`.'),
      name: text('Whose sheet it is: the name or id of somebody of the cast, else the name of somebody new. Leave it out to let the sheet’s writer name somebody new.'),
      views: texts('Each one of front, three-quarter, side, back, full-body, face-closeup, expression-smile, expression-angry. Leave it out for the six default views. A whole sheet always includes the front, as the anchor.'),
      seedAttachmentIndex: number(`The ${SEED}. That image’s pixels become the front view, and every other view locks to it.`),
      characters: records('Several characters in one confirmation. With several attached photos, each character takes the number that stands beside their own.', {
        concept: required(text('As `concept` above.')),
        name: text('As `name` above.'),
        views: texts('As `views` above.'),
        seedAttachmentIndex: number(`The ${SEED}.`),
      }),
      model: text('Text-to-image model key for the front. Leave it out: the film’s anchored image model is used when it can make a front, else the app’s default. Recommended.'),
      editModel: text('Reference-capable model key that locks the other views to the front. Leave it out: the film’s anchor or its reference sibling when it can edit, else the first model that can. Recommended.'),
    },
  ),
  tool(
    'generate_location_sheet',
    [
      'SPENDS MONEY. The spatial twin of the character sheet: builds a LOCATION SHEET, the same room or set seen from several camera angles, reference-locked to one establishing view so that the space stays identical, and adds it to the project as a location.',
      'It is the fix when the room feels different from shot to shot, the furniture is in the wrong place or the space looks warped: build the set once, tag the shots that play there with set_shot_location and render them again on a reference/edit model. The establishing angle then rides along as a space reference.',
      'From a text concept it writes a locked description of the space with NO people, generates the establishing view, then the other angles locked to it, gives every angle to the location as a reference, and composes a cover. The location called `name` gets it, in place of an earlier sheet, whose files stay; where there is none, a new one is made. The same call after a sheet broke off, or `views` without the first angle, orders only what its newest sheet lacks. Several rooms go in one call through `locations`.',
      'A photo of the real set anchors the sheet through `seedAttachmentIndex`.',
      confirmed('total number of images; your sentence says how many rooms and how many angles'),
      NO_PRICE,
    ],
    {
      modelReason: REASON,
      concept: text('One room or set: architecture, shape and size, the key furniture and where each piece sits, materials, colour palette, era and style, fixed light sources. The SPACE, not the camera.'),
      name: text('Such as "Diner interior": the name or id of a location that is there, else the name of a new one.'),
      views: texts('Each one of establishing, reverse, corner-left, corner-right, high-angle, entrance, detail. Leave it out for all seven. The first angle is the anchor the others lock to, so begin with establishing.'),
      seedAttachmentIndex: number(`The ${SEED}, whose pixels become the establishing view.`),
      locations: records('Several rooms in one confirmation.', {
        concept: required(text('As `concept` above.')),
        name: text('The room’s name.'),
        views: texts('As `views` above.'),
        seedAttachmentIndex: number(`The ${SEED}.`),
      }),
      model: text('Text-to-image model key for the establishing view. Leave it out: the film’s anchored image model when it can, else the app’s default. Recommended.'),
      editModel: text('Reference-capable model key that locks the other angles. Leave it out: the film’s anchor or its reference sibling when it can edit, else the first model that can. Recommended.'),
    },
  ),
  tool(
    'lipsync_shots',
    [
      'SPENDS MONEY (cheap compared with a full clip, but never put a number on that). Gives dialogue shots REAL LIP-SYNC: for each shot with a spoken line, its recording and a still, a talking-head model animates the still so that the mouth matches the words.',
      'For close-ups and medium shots of ONE speaking person. The previous clip is kept as a video version.',
      'Each shot needs a spoken line, its recording (generate_voiceovers) and a still, so the order is images, voice-overs, lip-sync. Without `shots` it targets every ready shot in which one person is seen to speak and whose clip doesn’t do so yet.',
      confirmed('number of shots'),
    ],
    {
      shots: texts('Shot codes such as ["S05", "S08"]. Leave it out for every ready shot that lacks it.'),
      resolution: oneOf(['480p', '720p'], 'Default "720p".'),
      prompt: text('A short direction for expression and posture, such as "weary, quiet, minimal head movement". Leave it out for a natural delivery.'),
    },
  ),
];

/** Claude's service runs it itself, a few times at most for one request. */
export const WEB_SEARCH_TOOL: Dict = Object.freeze({ type: 'web_search_20250305', name: 'web_search', max_uses: 5 });
