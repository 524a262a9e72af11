/*
 * Has Claude write one short text for one shot and hands it back to the page, for four kinds of
 * request. A request passes through `withKey`, has its fields cut to length, and becomes a system
 * prompt and a user message. Two of the four also attach the shot's still, if `stillOf` finds one.
 * The reply loses its outer quotes and is returned with `ok: true`; for camera types a known code
 * is picked out of it instead. Input that is too thin is refused before a model is paid.
 */
import { filmFolder } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, refuse } from '../core/answers.ts';
import { cutText, readNumber, textOrEmpty } from '../core/values.ts';
import { loadApiKey } from '../settings/keyVault.ts';
import { readSetting } from '../settings/settings.ts';
import type { Studio } from '../studio.ts';
import { callSimple, type SimpleCall } from '../llm/claude.ts';
import { isClaudeKey, MODELS } from '../llm/claudeModels.ts';
import { estimateCost } from '../llm/costs.ts';
import { findStill, stillForModel } from '../llm/stillForModel.ts';
import type { Content } from '../llm/types.ts';

type ShotTextMember = 'refineShotDesc' | 'describeShot' | 'videoPrompt' | 'suggestCameraType';

export const NO_ANTHROPIC_KEY = 'No Anthropic API key. Set one in Settings.';
const EMPTY = 'Empty response from Claude';
const TOO_SHORT = 'Description too short.';
/**
 * The refined text takes both its model id and its price from this one entry, so the cost shown
 * stays that of the model that was asked.
 */
const WRITER = MODELS['claude-sonnet-4-6'];

/**
 * The reply goes to the page as it comes, apart from outer quotes, so any commentary would land in
 * the field; hence the strict last rules. The 200 characters are a request to the model and are
 * not enforced in code.
 */
const REFINE = `You are a cinematography ghost-writer. Rewrite shot descriptions to be tighter, more evocative, and director-ready — but DO NOT invent facts that weren't there:
- Keep the same subject(s), action, and location.
- Use vivid sensory detail (light, framing, motion, sound implied).
- Stay under 200 characters when possible — shot descriptions are reference labels, not screenplay prose.
- Active voice. Present tense.
- No explanations or commentary. Reply with ONLY the rewritten description, nothing else.
- If a stylistic direction is given by the user (more dramatic / more intimate / etc.), bias toward that mood while preserving facts.`;

/**
 * Closes both prompts below, so a change here reaches descriptions made from a still as well as
 * those made from a name.
 */
const DESCRIBE =
  'Active voice, present tense. Describe subject, action, framing/shot size, setting, lighting and mood. ' +
  "Under 200 characters — it's a storyboard label, not screenplay prose. Reply with ONLY the description, no commentary, no quotes.";
const DESCRIBE_STILL =
  'You are a cinematography ghost-writer. Look at the image and write ONE concise, vivid shot description that works as both ' +
  `a storyboard label and an image-generation prompt. Describe only what is actually visible. ${DESCRIBE}`;
const DESCRIBE_NAME =
  "You are a cinematography ghost-writer. Given a shot's short name/slug and an optional director look, invent ONE concrete, " +
  `vivid storyboard shot description that also works as an image-generation prompt. ${DESCRIBE}`;

/**
 * `seconds` goes into the prompt as it is; `videoPrompt` has brought it to a whole number from 1
 * to 60 by then.
 */
const motionSystem = (seconds: number): string =>
  `You are a film director writing motion direction for AI video generation. Write ONE image-to-video motion prompt in ENGLISH for an AI video model (the shot's still image is the start frame).
Describe ONLY what MOVES: the subject's action, the camera move (push-in, pan, orbit, handheld drift…), speed/easing, and living atmosphere (wind, smoke, rain, flicker, parallax).
Do NOT re-describe the static look, colors or composition — the start frame already defines them.
Scale the amount of motion to a ${seconds}-second clip. Keep one continuous shot — no cuts, no scene changes.
Under 400 characters, active voice, present tense. Reply with ONLY the prompt — no commentary, no quotes.`;

/**
 * The keys are both the list the model chooses from and the test for its reply.
 * `suggestCameraType` looks for runs of capital letters, so a key with a digit or a small letter
 * would never be recognised. `MS` must stay, as it is also the fallback.
 */
const SIZES = {
  ECU: 'Extreme Close-Up (eye, hand, detail of face)',
  CU: 'Close-Up (face / single object)',
  MCU: 'Medium Close-Up (head + shoulders)',
  MS: 'Medium Shot (waist up)',
  MWS: 'Medium Wide Shot (full body, some environment)',
  WS: 'Wide Shot (subject + significant environment)',
  EWS: 'Extreme Wide / Establishing',
  OTS: 'Over-The-Shoulder',
  POV: "Point of View (through character's eyes)",
  AERIAL: 'Drone / from above (large scale)',
  MACRO: 'Macro / Detail (texture, very close)',
  DUTCH: 'Dutch / Tilted (canted angle, unease)',
  TOP: "Top-Down / Bird's-Eye",
  LOW: 'Low Angle (looking up at subject)',
  HIGH: 'High Angle (looking down at subject)',
};

/**
 * Built from `SIZES` when the module loads, so a code added there is offered to the model and
 * accepted from it alike.
 */
const SUGGEST = `You are a cinematography assistant. Given a shot description, reply with EXACTLY ONE shot-type code from this list and nothing else (no punctuation, no explanation):
${Object.keys(SIZES).join(' ')}

Meanings:
${Object.entries(SIZES).map(([code, meaning]) => `- ${code} = ${meaning}`).join('\n')}

If genuinely uncertain, reply MS.`;

/** Models put what they write into quotes, whatever they are told. */
const unquoted = (text: string): string => text.trim().replace(/^["“]/, '').replace(/["”]$/, '').trim();

/** What a shot is already known to be, a line for each fact. */
const facts = (known: Readonly<Record<string, string>>): string =>
  Object.entries(known).map(([label, fact]) => (fact ? `${label}: ${fact}\n` : '')).join('');

/**
 * Notes win over the still: with both, the still is attached all the same, but the words speak of
 * the notes alone. The still changes the wording when there are no notes.
 */
function motionTask(notes: string, hasStill: boolean): string {
  if (notes) {
    return (
      "The filmmaker's rough motion notes (may be in German or any language — translate the INTENT, keep every concrete " +
      `instruction):\n"${notes}"\n\nTurn them into the motion prompt:`
    );
  }
  return hasStill
    ? 'Look at the start frame and invent a natural, cinematic motion for it. Write the motion prompt:'
    : 'Invent a natural, cinematic motion for this shot. Write the motion prompt:';
}

/** One short text for one shot: the page puts it into a field, and the user decides. */
export function shotTextHandlers(studio: Studio): Handlers<ShotTextMember> {
  // `call` is spread last, so a `maxTokens` in it would replace the 300. The key is left out of
  // its type because it is loaded here.
  async function ask(call: Omit<SimpleCall, 'apiKey'>) {
    const answer = await callSimple(studio.web, { apiKey: loadApiKey(studio), maxTokens: 300, ...call });
    // A text that ends in the middle of a sentence must not replace the user's own, so it is
    // thrown away as an error instead of being returned.
    if (answer.isCutOff) throw new Error('The new text was too long and got cut off. Yours stays as it is.');
    return answer;
  }

  /** The still of a shot, for what is better written by looking at it. */
  async function stillOf(src: unknown) {
    const path = await findStill(filmFolder(studio.session), textOrEmpty(src).trim());
    // Gives something falsy when there is no path, so callers test for truth and carry on with
    // words alone.
    return path && stillForModel(path, 1024, 82);
  }

  /** Everything here needs the key, and fails with an answer. */
  const withKey = <T extends object>(work: () => Promise<T>) =>
    answering(async () => (loadApiKey(studio) ? work() : refuse(NO_ANTHROPIC_KEY)));

  return {
    refineShotDesc: (wish) =>
      withKey(async () => {
        const description = cutText(wish.desc);
        // Checked before the model is asked, so a refusal costs nothing: "Mara" has 4 characters
        // and is refused, "Mara." passes.
        if (description.length < 5) return refuse(TOO_SHORT);
        const direction = cutText(wish.direction);
        const task = direction ? `Stylistic direction: ${direction}\n\nRewrite:` : 'Rewrite to be tighter and more evocative:';
        const userMessage = `Original:\n${description}\n\n${task}`;
        const { text, usage } = await ask({ model: WRITER.id, systemPrompt: REFINE, userMessage });
        const refined = unquoted(text);
        // A reply of nothing but a pair of quotes is empty once `unquoted` is through with it, and
        // is refused like a missing one.
        return refined ? { ok: true as const, refined, cost: estimateCost(usage, WRITER).total } : refuse(EMPTY);
      }),

    describeShot: (shot) =>
      withKey(async () => {
        const still = await stillOf(shot.src);
        // Empty facts drop out: a shot coded S01 with no style gives "Shot name: S01" and a line
        // break, and with neither the result is an empty string.
        const known = facts({ 'Shot name': cutText(shot.code, 200), 'Director look / style': cutText(shot.style, 600) });
        // Either fact is enough without a still, so a look with no name passes too.
        if (!still && !known) return refuse('Attach an image, or give the shot a name first.');
        const userMessage: Content = still
          ? [still, { type: 'text', text: `${known}Describe this shot:` }]
          : `${known}Write the shot description:`;
        // The system prompt must match the message: one tells the model to look at an image, the
        // other to invent from a name.
        const { text } = await ask({ model: WRITER.id, systemPrompt: still ? DESCRIBE_STILL : DESCRIBE_NAME, userMessage });
        const desc = unquoted(text);
        return desc ? { ok: true as const, desc, fromImage: Boolean(still) } : refuse(EMPTY);
      }),

    videoPrompt: (wish) =>
      withKey(async () => {
        const still = await stillOf(wish.src);
        const notes = cutText(wish.rough, 1000);
        // A length that can't be read, or that truncates to 0, becomes 5 before the limits apply.
        // So 7.9 gives 7, 0.4 gives 5, -3 gives 1 and 90 gives 60.
        const seconds = Math.min(60, Math.max(1, Math.trunc(readNumber(wish.duration)) || 5));
        // The first of the two that is a Claude key wins. A default model of another service is
        // passed over, and `MODELS[model]` below always gets a key it can look up.
        const model = [wish.model, readSetting(studio, 'defaultModel')].find(isClaudeKey) ?? 'claude-sonnet-4-6';
        const known = facts({
          Shot: cutText(wish.code, 200),
          'Planned shot type': cutText(wish.cameraType, 40),
          'Storyboard description': cutText(wish.desc, 1000),
        });
        // Each fact ends with its own line break, so the task can follow directly.
        const words = known + motionTask(notes, Boolean(still));
        const userMessage: Content = still ? [still, { type: 'text', text: words }] : words;
        const { text } = await ask({ model: MODELS[model].id, systemPrompt: motionSystem(seconds), userMessage });
        const prompt = unquoted(text);
        // `refined` tells the page whether the user's notes were worked up or the motion was
        // invented; `model` is the catalogue key, not the id sent to the service.
        return prompt ? { ok: true as const, prompt, fromImage: Boolean(still), refined: notes !== '', model } : refuse(EMPTY);
      }),

    suggestCameraType: (given) =>
      withKey(async () => {
        const description = cutText(given, 800);
        if (description.length < 5) return refuse(TOO_SHORT);
        // This call goes around `ask`, whose check would turn a reply cut off at 60 tokens into an
        // error although the code may already stand in it.
        const model = MODELS['claude-haiku-4'].id;
        // A model that explains itself has named the code by then.
        const { text } = await callSimple(studio.web, { apiKey: loadApiKey(studio), model, systemPrompt: SUGGEST, userMessage: description, maxTokens: 60 });
        // Takes the first word in capitals that is a known code. In "A WS, not CU" the "A" is
        // passed over and WS is the answer; the word boundaries keep CU from being found inside
        // ECU.
        const code = text.match(/\b[A-Z]+\b/g)?.find((word) => Object.hasOwn(SIZES, word));
        // `fallback` sets an MS that stands in for an unusable reply apart from one that the model
        // chose.
        return code ? { ok: true as const, code } : { ok: true as const, code: 'MS', fallback: true as const };
      }),
  };
}
