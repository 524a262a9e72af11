import { number, records, required, text, texts, tool, yesNo } from './schema.ts';

/** What a model is told of the tools that look and change nothing. */
export const READING_TOOLS = [
  tool(
    'propose_plan',
    [
      'Present a plan and wait for the user before any multi-step or paid work.',
      'Whenever a request takes more than one step, or spends money in any way (images, clips, voice-overs, character or location sheets, image edits), call this FIRST and lay out the ordered steps, the shots each one touches, the model and roughly how many images or clips, plus any question that must be answered.',
      'Then STOP and END YOUR TURN. Call no paid tool until the user has approved or corrected the plan in their next message; after a change, call this again with the revised plan.',
      'A single trivial free action (one prompt edit, one listing) needs no plan.',
    ],
    {
      title: required(text('One line that names the goal in the user’s own words.')),
      steps: required(
        records('The ordered steps, one action each.', {
          action: required(text('What will be done.')),
          tool: text('The tool this step uses.'),
          shots: texts('The shot codes it touches.'),
          model: text('The model it runs on.'),
          count: number('How many images, clips or lines it produces.'),
          paid: yesNo('true when this step spends money.'),
        }),
      ),
      questions: texts('Real ambiguities only; they are asked together with the plan.'),
    },
  ),
  tool('project_status', [
    'Overview of the open film: its name, the number of acts, the total of shots, how many shots already have a still, a clip or a spoken (VO) line and how many still miss each, and the number of characters.',
    'Call it first to see where the project stands before you advise.',
    'It reports no money figure and you must not quote one. Free, read-only.',
  ]),
  tool('get_project_context', [
    'FREE. Reads the project’s context brain: the continuity bible (the world, recurring elements, one visual anchor per character, all of which ride into every shot’s prompt), the project-wide look and genre, the colour grade as it is, and a compact summary of the cast.',
    'Call it to see the world before you build or change it, and ALWAYS before set_project_context, so that you edit the existing bible instead of overwriting it.',
    'It is the same content that the board’s Context panel shows the user.',
  ]),
  tool(
    'list_shots',
    [
      'Lists the shots, optionally of one act: for each its code, a short description and whether it has a still, a clip and a spoken line.',
      'Use it to see which shots are done and which still need work, and to get exact shot codes.',
      'A long film is cut off after 300 shots; the answer then says so, and you go on with `after`. Free, read-only.',
    ],
    {
      act: number('1-based act number (1 is the first act). Leave it out to list every shot of the project.'),
      after: text('The code of the last shot you know: the list goes on behind it.'),
    },
  ),
  tool(
    'list_selected_shots',
    [
      'The rich read for WRITING PROMPTS. It describes the shots whose codes you pass; else the shots the user has marked (checkbox-selected) on the board; else every shot.',
      'For each shot: the code, the FULL untruncated current prompt, the `camera`, `staging` and `motion` that win over it, its own film look (`cine`) when it has one, its location and moment (`beat`), the characters tagged on it (name and look), how many reference images ride along, the spoken line (`vo`) with its `speaker`, or the `lines` of a dialogue, and `sceneNum`. The result also carries `scenes`, the screenplay text keyed by scene number.',
      'Write each new prompt from THAT SCENE TEXT, not from the old prompt: the old one is an earlier AI paraphrase, and prompts written from prompts drift away from the script. A project imported before screenplays were kept has an empty `scenes` map and a `note` that says so.',
      'Capped at 60 shots per call, with `truncated` and a `note` when there are more.',
      'Call it when the user asks for good prompts for the marked shots ("write a prompt for each of these", "mach mir gute Prompts für die markierten Shots"), then save them together through the `edits` of set_shot_prompt, which takes the action and, optionally, the film look. Free, read-only.',
    ],
    { codes: texts('Exact shot codes to describe instead of the marked selection. Leave it out to use whatever the user has marked.') },
  ),
  tool('list_characters', [
    'Lists the characters of the project, each with its id, name, the whole description of its look and how many reference images it has.',
    'Use it to check that the cast is set up (characters WITH reference images) before you advise on image generation, and ALWAYS before you change a description with set_character. Free, read-only.',
  ]),
  tool('list_presets', [
    'Lists the available director styles (presets) for import_script, each with its name and id.',
    'Use it to offer the user the real style choices BY NAME before importing a script, then pass the chosen one as the `preset` of import_script. Free, read-only.',
  ]),
  tool(
    'list_capabilities',
    [
      'FREE. What the application can do, split into what YOU can do with your own tools and what only the USER can do by hand, with the exact place in the application.',
      'ALWAYS call it before you tell anyone that something is not possible, missing or "coming in a later version": you have far fewer tools than the application has features, and claiming that it cannot do something it can is the worst answer there is.',
      'A capability under `userMustDo` EXISTS: say so and name the place to click. Search words narrow the answer.',
    ],
    { about: text('Search words, such as "subtitles" or "green screen". Leave it out for the whole picture.') },
  ),
  tool('list_models', [
    'Lists the IMAGE models with key, label, provider and the flags `refCapable` (takes reference images at all), `refRequired` (needs a reference, cannot do plain text-to-image) and `textToImage`. The film’s anchored model comes first and is marked.',
    'The list comes back ORDERED CHEAPEST-FIRST and carries no price; never quote one. Free, read-only.',
    'Two uses. (1) Resolve a model that the user names loosely ("Nanobanana", "GPT-2", "Seedream") to its real key by label, key and your own knowledge. (2) Pick the right model for the job: whenever references are involved (tagged characters, image-to-image, a look locked to a reference) you need a `refCapable` one, because a text-to-image model silently ignores references.',
    'Pass the chosen `key` exactly to generate_images or generate_character_sheet.',
  ]),
  tool('list_video_models', [
    'Lists the VIDEO models with key, label, family, mode and `needsFirstFrame` (an image-to-video model, which animates a shot’s existing still).',
    'ORDERED CHEAPEST-FIRST, without a price; never quote one. Free, read-only.',
    'Two uses. (1) Resolve a video model named loosely ("Seedance 2", "Veo", "Kling", "Hailuo") to its real key. (2) Pick by intent when the user says the best, the fastest or the cheapest, by the order (first is cheapest, last most expensive) and your own knowledge: Seedance 2.0 Fast is the cheapest and fastest, Seedance 2.0 the solid middle, Veo 3.1 (up to 4K) and Hailuo are premium.',
    'A clip animates the shot’s still, so choose an IMAGE-TO-VIDEO model and pass its exact `key` to generate_videos.',
  ]),
  tool('analyze_project', [
    'Your PROACTIVE tool: diagnoses the project and recommends the single best `nextStep`. It targets shots as the paid tools do, so its advice matches what would really happen.',
    'It reports how many shots have no still yet (the blocker, since a clip is animated from a still), how many have a still but no clip (ready to animate), how many have a spoken line but no recording, which characters are set up with reference images, who appears more than once without a sheet, and a suggestion for each issue.',
    'Call it whenever the user is vague or stuck ("what now?", "hilf mir weiter", "mach einfach") and before you advise on a large generation run. Free, read-only.',
  ]),
  tool('list_voices', [
    'FREE, read-only. Lists the ElevenLabs voices on the user’s account, each with `voice_id`, name, category and labels (gender, accent and age live in the labels).',
    'Call it before assign_voice to pick a fitting voice for each speaker, and pass its exact name or `voice_id`.',
    'The list is empty when no ElevenLabs key is set; then tell the user to add one in "Settings → API Keys" before voice-overs can be spoken.',
  ]),
  tool('project_readiness', [
    'FREE, read-only. Answers "WHAT DO I STILL HAVE TO ASK?". Call it first on any film without shots, and whenever the user starts something new.',
    'It reports what is still unanswered (kind of film, source material, language, target length, image model anchor, continuity bible, look, director style, cut rhythm, cast, locations, mood board, voices) and hands you, for each gap, the exact question to ask and the choices to offer where there is a catalogue.',
    'Ask everything in ONE message as a short bullet list, the most important first, never one question per turn. The kind of film is a single question that sets three things at once: director style, look and cut.',
    'It also says when NOT to ask: a film already in production, or whose intake was answered or skipped, is never interrogated.',
  ]),
  tool('list_shot_sketches', [
    'FREE, read-only. Which drawings belong to this film, and which shot lacks its own: it lists the images lying in the project (imported storyboard panels, imported pictures) together with the shots, and names plainly the shots that carry NO reference at all. Those render from text alone and follow no drawing.',
    'This really happens: in one film twenty cut-out panels lay in the project and not one shot named them.',
    'Call it whenever a picture does not match its sketch, then attach the right one with set_shot_references.',
  ]),
  tool(
    'list_shot_versions',
    [
      'FREE, read-only. Every picture the shot has ever had, newest first, each with its path, what made it (a generation, an edit, a restore, the one it replaced) and which one is the shot’s still now.',
      'Nothing is thrown away when a shot is regenerated or edited, so an earlier take is almost always still there.',
      'Call it BEFORE you offer to re-render something the user disliked (putting a version back with use_shot_version costs nothing), and after edit_shot_image when the edit went wrong.',
    ],
    { code: text('The exact shot code or id, e.g. "S11", from list_shots.'), shot: text('Same as `code`.') },
  ),
  tool(
    'get_work_journal',
    [
      'FREE, read-only. What has ALREADY BEEN DONE in this film: the durable work journal, which survives restarts and project switches, unlike the conversation, of which only the last 80 messages are kept.',
      'One line per deed with the date, how many, the shots and the model that actually ran. Reads are not journalled.',
      'Use it before you claim that something is missing, before you redo anything that costs money, and when the user asks which model was used.',
      'The newest entries are already summarised at the top of your context; this gives the full list, or filters it by kind.',
    ],
    {
      kind: text('Only deeds of this kind, for example "gen_images", "gen_videos", "gen_vo", "char_sheet", "export_film" or "set_look".'),
      limit: number('How many entries at most: default 60, max 200. Newest first.'),
    },
  ),
  tool('list_mood_board', [
    'FREE, read-only. The user’s own reference pictures for the FEEL of the film (the mood board), with their file paths, tags and notes.',
    'Look at them with read_reference_image and anchor the project’s look on what you actually SEE (set_look). Never describe them back without opening them.',
    'When the board is empty, say so instead of guessing a mood.',
  ]),
  tool('list_locations', [
    'FREE, read-only. Lists the locations (rooms, sets) of the project, each with its id, name, description and how many camera angles its location sheet has.',
    'A location is the spatial twin of a character: a room generated from several angles, so that the shots set there stay consistent.',
    'Use it to see which rooms exist before you offer generate_location_sheet, and to get the id or name to pass to set_shot_location.',
  ]),
];
