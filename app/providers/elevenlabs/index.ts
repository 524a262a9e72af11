import { messageOf, refuse } from '../../core/answers.ts';
import type { Services } from '../../core/services.ts';
import { isDict, listOrEmpty, textOrEmpty, valueAt } from '../../core/values.ts';
import { keyTest } from '../keyTest.ts';
import { serviceError } from '../../net/serviceError.ts';
import { httpRequest } from '../../net/request.ts';
import type { VoiceListEntry } from '../types.ts';

/** The one provider of speech. It makes no pictures, so the registry of those does not list it. */
export const elevenlabs = Object.freeze({ id: 'elevenlabs', label: 'ElevenLabs' });

export async function listVoices(services: Services, apiKey: string): Promise<VoiceListEntry[]> {
  const headers = { Accept: 'application/json', 'xi-api-key': apiKey };
  const answer = await httpRequest({ url: `${services.elevenlabs}/v1/voices`, headers });
  if (answer.statusCode !== 200) throw serviceError(answer);
  return listOrEmpty(valueAt(answer.body, 'voices')).filter(isDict).map(({ voice_id, name, category, labels }) => ({
    voice_id: textOrEmpty(voice_id),
    name: textOrEmpty(name),
    category: textOrEmpty(category),
    labels: isDict(labels) ? labels : {},
  }));
}

/** Lists the voices, which costs nothing. */
export const testKey = keyTest(async (services, apiKey) => {
  try {
    return { ok: true, voices: (await listVoices(services, apiKey)).length };
  } catch (error) {
    return refuse(valueAt(error, 'status') === 401 ? 'Invalid ElevenLabs key' : messageOf(error));
  }
});
