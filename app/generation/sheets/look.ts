/*
 * Asks a language model once for the name, the description and the prompts of all views of a
 * sheet, so that every prompt rests on the same description. The kind of sheet and whether there
 * is a picture decide the instructions; the concept, the picture and the intent of each view go
 * into the message. The JSON that comes back is read leniently, with a substitute for each part
 * that is absent. Whatever fails on the way is thrown again in words meant for the user, with the
 * first error as its cause.
 */
import { callSimple } from '../../llm/claude.ts';
import { MODELS } from '../../llm/claudeModels.ts';
import { lacksCredit } from '../../llm/failures.ts';
import { jsonWithin } from '../../llm/modelJson.ts';
import { messageOf } from '../../core/answers.ts';
import { asText, isDict, oneLine, valueAt } from '../../core/values.ts';
import type { Web } from '../../net/web.ts';
import type { SheetKind } from './types.ts';
import { intentOf } from './views.ts';

/** The look that all pictures of a sheet share, put into words by a language model. */

export type Look = {
  name: string;
  description: string;
  /** The prompt of a view. */
  promptOf(view: string): string;
};

/**
 * Shared by the rules of both kinds, so a change here reaches the prompts of characters and of
 * locations alike.
 */
const PLAIN = 'no text, no watermark, no split-screen, no collage';

/** What is asked for, from words alone or with a picture to look at. */
const INSTRUCTIONS: Readonly<Record<SheetKind, (hasPicture: boolean) => { role: string; name: string; description: string; view: string; rules: string }>> = {
  character: (hasPicture) => ({
    role: 'You are a character-design lead.',
    name: 'short name',
    description: oneLine(`ONE tight canonical visual description ${hasPicture ? 'of the EXACT character in the image, only what is visible' : ''}:
      face, hair, build, skin, wardrobe, colour palette, era or style. This identity is reused for every view: no camera or lighting words`),
    view: 'image prompt: the canonical description plus this specific angle or framing only',
    rules: oneLine(`Every view prompt: the SAME subject and identity${hasPicture ? ' as the image' : ''}, plain photographic or clean render
      style, single subject, neutral seamless studio backdrop, even lighting, ${PLAIN}.`),
  }),
  location: (hasPicture) => ({
    role: 'You are a production designer building a LOCATION SHEET.',
    name: 'short location name',
    description: oneLine(`ONE tight canonical description of ${hasPicture ? 'the EXACT space in the image' : 'the space'}: architecture, room
      shape and size, every key furniture piece and where it sits, materials, colour palette, era or style, and fixed light sources as
      physical fixtures. Only the space itself; this layout is reused for every angle: no camera, lens or lighting-direction words`),
    view: 'image prompt: the canonical space description plus this specific camera position only',
    rules: oneLine(`Every view prompt: the SAME room with the SAME layout and furniture in the SAME places, only the camera position
      changes, the room is EMPTY of people, photographic, ${PLAIN}, no floor-plan diagram.`),
  }),
};

/**
 * Spells out the shape of the answer that writeLook reads: name, description and views must keep
 * these spellings, and the views must be keyed exactly as they were asked for, because promptOf
 * looks them up by key.
 */
function instruction(kind: SheetKind, views: readonly string[], hasPicture: boolean): string {
  const { role, name, description, view, rules } = INSTRUCTIONS[kind](hasPicture);
  const task = hasPicture ? 'LOOK at the reference image and return STRICT JSON only:' : 'From a short concept, return STRICT JSON only:';
  return [
    `${role} ${task}`,
    `{"name": "${name}", "description": "${description}", "views": {"<view key>": "${view}"}}`,
    `The "views" object must hold EXACTLY these keys: ${views.join(', ')}.`,
    rules,
    'Reply with ONLY the JSON.',
  ].join('\n');
}

/** A room of seven views fills a good part of it. */
const ROOM = 6000;

const WRONG_KEY =
  'Your Anthropic (Claude) API key was rejected (401 – invalid key). Open Settings → API Keys, paste a valid key from the Anthropic ' +
  'console and press TEST. A Claude subscription does not include the API: that is billed separately, in the console.';
const NO_CREDIT =
  'Anthropic refused the request for billing reasons (no API credit). Add credit to your Anthropic API account in the console, under ' +
  'Billing, then try again.';

/**
 * Turns a failure into advice. Status, type and message are joined into one text, since the
 * telling word may stand in any of them: a status of 401 is enough for the key advice, whatever
 * the message says. The key is checked before the credit, and what matches neither keeps its own
 * message behind a general beginning.
 */
function explained(error: unknown): Error {
  const words = `${asText(valueAt(error, 'status'))} ${asText(valueAt(error, 'type'))} ${messageOf(error)}`;
  if (/\b401\b|authentication_error|invalid x-api-key/i.test(words)) return new Error(WRONG_KEY, { cause: error });
  if (lacksCredit(error) || /credit balance|insufficient|quota|billing/i.test(words)) return new Error(NO_CREDIT, { cause: error });
  return new Error(`Prompt generation failed: ${messageOf(error)}`, { cause: error });
}

type Order = {
  apiKey: string;
  kind: SheetKind;
  /**
   * May be empty where there is a picture; readOrder refuses a wish that has neither.
   */
  concept: string;
  views: readonly string[];
  /** A JPEG of the subject. */
  picture?: Buffer;
  /**
   * An abort ends up in the catch below like any other failure; the caller looks at its signal
   * before it looks at the error.
   */
  signal: AbortSignal;
};

/** Has a language model write one description for all views, and a prompt for each. */
export async function writeLook(web: Web, { apiKey, kind, concept, views, picture, signal }: Order): Promise<Look> {
  const lines = ['Views (key: intent):', ...views.map((key) => `- ${key}: ${intentOf(kind, key)}`)].join('\n');
  const subject = kind === 'location' ? 'location' : 'character';
  // With a picture the concept shrinks to extra notes, and an empty one leaves no line behind.
  // Without a picture the concept is all the model has to go by.
  const userMessage = picture
    ? [
        { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data: picture.toString('base64') } },
        { type: 'text', text: `${concept && `Extra notes: ${concept}\n`}${lines}\nDescribe THIS ${subject} and write the view prompts:` },
      ]
    : `Concept: ${concept}\n${lines}`;
  try {
    const { text } = await callSimple(web, {
      apiKey,
      model: MODELS['claude-sonnet-4-6'].id,
      systemPrompt: instruction(kind, views, Boolean(picture)),
      userMessage,
      maxTokens: ROOM,
      signal,
    });
    const look = jsonWithin(text);
    // Thrown inside the try on purpose: it reaches the user as "Prompt generation failed: the
    // answer of the model could not be read".
    if (!isDict(look)) throw new Error('the answer of the model could not be read');
    const description = asText(look.description).trim() || concept;
    return {
      name: oneLine(look.name || concept, 60) || (kind === 'location' ? 'Location' : 'Character'),
      description,
      // A view that the model left out, or answered with blanks, still gets a prompt: with the
      // description "tall, red coat" it reads "tall, red coat — " followed by the intent of that
      // view. One forgotten key therefore doesn't cost the whole sheet.
      promptOf: (view) => asText(valueAt(look, 'views', view)).trim() || `${description} — ${intentOf(kind, view)}`,
    };
  } catch (error) {
    throw explained(error);
  }
}
