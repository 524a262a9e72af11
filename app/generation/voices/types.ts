import type { Answer } from '../../core/answers.ts';
import type { VoiceListEntry } from '../../providers/types.ts';

/** What speaking the lines of a film takes and answers, as pages and the main process both see it. */

export type VoiceList = { ok: true; voices: VoiceListEntry[] } | { ok: false; error: string; voices: [] };

export type VoScope = {
  /** Absent: all shots with a spoken line. */
  shotIds?: string[];
  /** Only lines whose recording is missing or was made from other words: off for an estimate, on for a run, unless told. */
  onlyMissing?: boolean;
  model?: string;
};
export type VoEstimate = Answer<{ lines: number; chars: number; credits: number }>;

export type VoWish = VoScope & {
  /** Words and speakers that hold for this run alone, by shot. */
  textById?: Record<string, string>;
  speakerById?: Record<string, string>;
  /** Remembered as the film's own. */
  narratorVoiceId?: string;
  /** For speakers who are nobody of the cast. */
  voicePool?: string[];
  /** Speaks every line that is no dialogue, also those that have a voice of their own on the timeline. */
  voiceId?: string;
};
export type VoFailure = { code: string; error: string };
export type VoRun =
  | {
      ok: true;
      generated: number;
      failed?: number;
      failures?: VoFailure[];
      firstError?: string;
      /** The recordings were paid for and are on disk, but could not be attached to their shots. */
      persistWarning?: string;
      /** Why there was nothing to speak. */
      message?: string;
    }
  | Stopped;

type Stopped = { ok: false; error: string; cancelled?: boolean };

/** Several shots of one moment share one flowing line. */
export type BeatLine = {
  text: string;
  beatId?: string;
  voSpeaker?: string;
  narratorVoiceId?: string;
  model?: string;
  voiceId?: string;
};

export type SingleLine = {
  text: string;
  /** Names the recording. */
  id?: string;
  voiceId?: string;
  narratorVoiceId?: string;
  speaker?: string;
  model?: string;
};
export type SpokenLine =
  | ({ ok: true } & Recorded)
  /** `endsAll`: other lines would fail the same way, or be billed and lost. */
  | { ok: false; error: string; endsAll?: true };

export type NarrationWish = {
  scriptText: string;
  voiceId?: string;
  narratorVoiceId?: string;
  model?: string;
  /** The numbers of the blocks that are to be spoken; without them all are. */
  only?: number[];
};
export type NarrationBlock = { speaker: string; text: string };
/** `seconds` is how long it takes to say, 0 when that is unknown. */
export type Recorded = { relativePath: string; seconds: number; voiceId: string };
export type SpokenBlock = NarrationBlock & (Recorded | { error: string });
/** Stopped, it still names what is recorded by then. */
export type Narration = { ok: true; blocks: SpokenBlock[]; generated: number; total: number } | (Stopped & { blocks?: SpokenBlock[] });

/** How many shots got a line, of how many that appear in the film. */
export type SyncedNarration = { ok: true; assigned: number; total: number } | { ok: false; error: string; assigned?: number };

export type WrittenLinesWish = {
  /** Leaves lines that are there as they are, unless told otherwise. */
  onlyMissing?: boolean;
  shotIds?: string[];
};
/** `total` is how many shots were read; before a failure, those whose lines are kept. */
export type WrittenLines =
  | { ok: true; generated: number; total?: number; message?: string }
  | { ok: false; error: string; generated?: number; total?: number };

export type VoProgress = {
  current: number;
  total: number;
  phase: 'synth' | 'narration';
  shotId?: string;
  shotCode?: string;
  /** What was recorded just now for a block of the narration, by its number. */
  spoken?: Recorded & { block: number };
};
