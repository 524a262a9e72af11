import type { Answer } from '../../core/answers.ts';
import type {
  BeatLine, Narration, NarrationWish, SingleLine, SpokenLine, SyncedNarration, VoEstimate, VoiceList, VoRun, VoScope, VoWish,
  WrittenLines, WrittenLinesWish,
} from '../../generation/voices/types.ts';
import type { KeyTest } from '../../providers/types.ts';
import type { SavedKey } from '../../settings/types.ts';
import { request } from './channel.ts';

/** Voices, narration and subtitles. */
export const VOICES_REQUESTS = {
  generateSubtitles: request<(wish: WrittenLinesWish) => WrittenLines>('subtitles:generate'),
  syncNarration: request<(wish: { scriptText: string }) => SyncedNarration>('script:syncNarration'),
  generateNarration: request<(wish: NarrationWish) => Narration>('audio:generateNarration'),
  generateLine: request<(line: SingleLine) => SpokenLine>('audio:generateLine'),
  elevenlabsSaveKey: request<(key: string) => SavedKey>('elevenlabs:saveKey'),
  elevenlabsTestKey: request<() => KeyTest>('elevenlabs:testKey'),
  elevenlabsListVoices: request<() => VoiceList>('elevenlabs:listVoices'),
  estimateVO: request<(scope: VoScope) => VoEstimate>('audio:estimateVO'),
  generateVoiceOvers: request<(wish: VoWish) => VoRun>('audio:generateVoiceOvers'),
  generateBeatVO: request<(line: BeatLine) => Answer<{ relativePath: string }>>('audio:generateBeatVO'),
  cancelVoiceOvers: request<() => { ok: true }>('audio:cancelVoiceOvers'),
};
