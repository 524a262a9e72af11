import { answering } from '../../../core/answers.ts';
import { asText } from '../../../core/values.ts';
import type { VoiceListEntry } from '../../../providers/types.ts';
import { api } from '../common/api.ts';

/** The voices of the user's ElevenLabs account. */

let voices: readonly VoiceListEntry[] = [];
let asking: Promise<string> | undefined;

export const knownVoices = (): readonly VoiceListEntry[] => voices;

async function ask(): Promise<string> {
  const answer = await answering(() => api.elevenlabsListVoices());
  if (answer.ok) voices = answer.voices;
  return answer.ok ? '' : answer.error || 'ElevenLabs did not answer';
}

/** Asks for them while there are none, since the service may have been out of reach; answers the refusal, if there was one. */
export const loadVoices = async (): Promise<string> =>
  voices.length ? '' : (asking ??= ask().finally(() => (asking = undefined)));

/** A voice in a list. Whoever looks for one that speaks German finds it by its flag. */
export function voiceLabel({ name, labels }: VoiceListEntry): string {
  const [language, accent, gender, description] = [labels.language, labels.accent, labels.gender, labels.description].map(asText);
  const isGerman = /deutsch|german|\bde\b/i.test([language, accent, description].join(' '));
  return `${isGerman ? '🇩🇪 ' : ''}${[name, language, accent, gender].filter(Boolean).join(' · ')}`;
}
