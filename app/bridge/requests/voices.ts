import type { KeyTest } from '../../providers/types.ts';
import type { SavedKey } from '../../settings/types.ts';
import { request, type Ask } from './channel.ts';

/** Voices, narration and subtitles. */
export const VOICES_REQUESTS = {
  generateSubtitles: request<Ask>('subtitles:generate'),
  syncNarration: request<Ask>('script:syncNarration'),
  generateNarration: request<Ask>('audio:generateNarration'),
  generateLine: request<Ask>('audio:generateLine'),
  elevenlabsSaveKey: request<(key: string) => SavedKey>('elevenlabs:saveKey'),
  elevenlabsTestKey: request<() => KeyTest>('elevenlabs:testKey'),
  elevenlabsListVoices: request<Ask>('elevenlabs:listVoices'),
  estimateVO: request<Ask>('audio:estimateVO'),
  generateVoiceOvers: request<Ask>('audio:generateVoiceOvers'),
  generateBeatVO: request<Ask>('audio:generateBeatVO'),
  cancelVoiceOvers: request<Ask>('audio:cancelVoiceOvers'),
};
