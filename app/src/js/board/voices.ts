import { answering } from '../../../core/answers.ts';
import { asText } from '../../../core/values.ts';
import { voNeedsGen } from '../../../film/speech/recordings.ts';
import { castVoice, speakersInNarratorsVoice, speakersWithoutVoice, spokenByCast } from '../../../film/speech/speakers.ts';
import type { Shot } from '../../../project/records.ts';
import type { VoiceListEntry } from '../../../providers/types.ts';
import { api } from '../common/api.ts';
import { toast } from '../common/toast.ts';
import { findShots } from './lookups.ts';
import { openProject } from './state.ts';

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

let recording: Promise<unknown> | undefined;

/** Speaks lines. Whoever asks what a film lacks waits for them, or they would be paid for twice, or missing in it. */
export async function recordLines<Run>(speak: () => Promise<Run>): Promise<Run> {
  const run = speak();
  const all = (recording = Promise.allSettled([recording, run]));
  try {
    return await run;
  } finally {
    if (recording === all) recording = undefined;
  }
}

export async function linesRecorded(): Promise<void> {
  if (!recording) return;
  toast('First come the lines that are being recorded');
  await recording;
}

type Line = Pick<Shot, 'vo' | 'voSpeaker' | 'voLines'>;

/** The lines of shots that are to be spoken in the voices of the cast. */
export const linesToSpeak = (shotIds: readonly string[], onlyMissing: boolean): Line[] =>
  spokenByCast(openProject(), findShots(shotIds)).filter((shot) => shot.vo.trim() && (!onlyMissing || voNeedsGen(shot)));

/** What every question about making voices begins with. */
export const SPENDS = 'This spends your ElevenLabs credits.';

/** What such a question says of those without a voice of their own: they would stay silent, or sound like the narrator and be paid for twice. */
export function voicelessTold(lines: readonly Line[], narratorVoiceId?: string): string {
  const film = openProject();
  const silent = speakersWithoutVoice(lines, castVoice(film, { narratorVoiceId }));
  // The dialog of the final cut asks for one itself.
  const where = narratorVoiceId === undefined ? 'in the Audio menu' : 'under AI Voices';
  if (silent.length) return ` Nobody speaks for ${silent.join(', ')}: choose a narrator’s voice ${where}, or these lines stay silent.`;
  const borrowing = speakersInNarratorsVoice(film, lines);
  return borrowing.length
    ? ` In the narrator’s voice, for want of their own: ${borrowing.join(', ')}. Give them voices in Characters first, or their lines are paid for again then.`
    : '';
}

/** A voice in a list. Whoever looks for one that speaks German finds it by its flag. */
export function voiceLabel({ name, labels }: VoiceListEntry): string {
  const [language, accent, gender, description] = [labels.language, labels.accent, labels.gender, labels.description].map(asText);
  const isGerman = /deutsch|german|\bde\b/i.test([language, accent, description].join(' '));
  return `${isGerman ? '🇩🇪 ' : ''}${[name, language, accent, gender].filter(Boolean).join(' · ')}`;
}
