import { messageOf, refuse } from '../../core/answers.ts';
import { isMedia } from '../../core/mediaHead.ts';
import type { Services } from '../../core/services.ts';
import { clampNumber, cutText, isDict, oneLine, textOrEmpty, valueAt, type Dict } from '../../core/values.ts';
import { orderBytes, pointless } from '../../net/orders.ts';
import { httpRequest, type JsonAnswer } from '../../net/request.ts';
import { serviceError, wrongFields } from '../../net/serviceError.ts';
import { UNSTOPPED, type Ending, type Web } from '../../net/web.ts';
import { keyTest } from '../keyTest.ts';
import type { VoiceListEntry } from '../types.ts';

/** The one provider of speech. It makes no pictures, so the registry of those does not list it. */
export const elevenlabs = Object.freeze({ id: 'elevenlabs', label: 'ElevenLabs' });

export const DEFAULT_MODEL = 'eleven_multilingual_v2';

/** Lively but measured: lines that are read faster sound rushed. */
const VOICE_SETTINGS = { stability: 0.4, similarity_boost: 0.8, style: 0.3, use_speaker_boost: true, speed: 0.9 };

/** Why the service refuses; a prompt that it won't play comes back with a better one. */
function refusal(answer: JsonAnswer): Error {
  const { body } = answer;
  const fields = wrongFields(body);
  if (fields) return new Error(fields.slice(0, 300));
  const error = serviceError(answer);
  const suggestion = textOrEmpty(valueAt(body, 'detail', 'data', 'prompt_suggestion'));
  if (suggestion) error.message += ` — try: ${suggestion}`;
  return Object.assign(error, { code: textOrEmpty(valueAt(body, 'detail', 'status')) });
}

export async function listVoices(services: Services, apiKey: string): Promise<VoiceListEntry[]> {
  const headers = { Accept: 'application/json', 'xi-api-key': apiKey };
  const answer = await httpRequest({ url: `${services.elevenlabs}/v1/voices`, headers });
  const voices = valueAt(answer.body, 'voices');
  if (answer.statusCode !== 200 || !Array.isArray(voices)) throw refusal(answer);
  return voices.filter(isDict).map(({ voice_id, name, category, labels }) => ({
    voice_id: textOrEmpty(voice_id),
    name: textOrEmpty(name),
    category: textOrEmpty(category),
    labels: isDict(labels) ? labels : {},
  }));
}

/** Lists the voices, which costs nothing. */
export const testKey = keyTest(async ({ services }, apiKey) => {
  try {
    return { ok: true, voices: (await listVoices(services, apiKey)).length };
  } catch (error) {
    return refuse(valueAt(error, 'code') === 'invalid_api_key' ? 'Invalid ElevenLabs key' : messageOf(error));
  }
});

type Sound = {
  /** The service as the messages name it. */
  name: string;
  path: string;
  body: Dict;
  timeoutMs: number;
};

/** Buys an MP3. The answer is the sound itself, so it is waited for also when nobody wants it any more. */
async function buySound(web: Web, apiKey: string, { name, path, body, timeoutMs }: Sound, job: Ending): Promise<Buffer> {
  const answer = await orderBytes(
    web,
    {
      method: 'POST',
      url: `${web.services.elevenlabs}/v1/${path}?output_format=mp3_44100_128`,
      headers: { Accept: 'audio/mpeg', 'xi-api-key': apiKey },
      timeoutMs,
      timeoutText: `${name} request timeout`,
    },
    body,
    job,
  );
  const { bytes, statusCode } = answer;
  if (!bytes) {
    const error = refusal(answer);
    // A voice or a text may be refused by itself, but a key or an empty account refuses all.
    throw statusCode === 401 ? pointless(error.message) : error;
  }
  if (!bytes.length) throw new Error(`Empty audio from ${name}`);
  if (!isMedia(bytes)) throw new Error(`${name} answered a text in place of a sound: ${oneLine(bytes.toString('utf8', 0, 400), 200)}`);
  return bytes;
}

export type SpeechOrder = { apiKey: string; voiceId: string; text: string; modelId?: string; voiceSettings?: Dict };

/** Speaks a text with one voice. */
export async function synthesize(web: Web, order: SpeechOrder, job: Ending = UNSTOPPED): Promise<Buffer> {
  const { apiKey, voiceId, text, modelId, voiceSettings = VOICE_SETTINGS } = order;
  if (!voiceId) throw new Error('No voice selected');
  const body = { text, model_id: modelId || DEFAULT_MODEL, voice_settings: voiceSettings };
  const path = `text-to-speech/${encodeURIComponent(voiceId)}`;
  return buySound(web, apiKey, { name: 'ElevenLabs', path, body, timeoutMs: 120_000 }, job);
}

export type MusicOrder = { apiKey: string; prompt: string; lengthMs?: number; instrumental?: boolean };

/** Composes a piece of music; under a film it goes without words. */
export async function composeMusic(web: Web, { apiKey, prompt, lengthMs, instrumental = true }: MusicOrder): Promise<Buffer> {
  const wish = cutText(prompt, 4100);
  if (!wish) throw new Error('No music prompt');
  const body = {
    prompt: wish,
    music_length_ms: Math.round(clampNumber(lengthMs || 30_000, 3000, 600_000, 30_000)),
    force_instrumental: instrumental,
  };
  return buySound(web, apiKey, { name: 'ElevenLabs Music', path: 'music', body, timeoutMs: 300_000 }, UNSTOPPED);
}
