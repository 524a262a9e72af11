import type { FinalCutProgress } from '../types.ts';
import type { Joining, Picture } from './layout.ts';
import type { Burn, Overlay, Screen } from './pictures.ts';
import type { Sound } from './sound.ts';

/** Everything a film consists of, all of it on one clock. */
export type Film = {
  screen: Screen;
  pictures: readonly Picture[];
  joining: Joining;
  overlays: readonly Overlay[];
  sounds: readonly Sound[];
  /** The seconds of the film that are wanted; all of it without them. */
  range: readonly [start: number, end: number] | null;
  /** Brings the sound to the level that players expect. */
  normalize: boolean;
  burn: Burn | null;
  /** Subtitles that can be switched on, as files. */
  tracks: readonly { file: string; iso3: string }[];
};

export type Work = {
  program: string;
  /** Where everything lies until the film is whole; filters name the files in it by their bare names. */
  folder: string;
  signal: AbortSignal;
  onProgress(progress: FinalCutProgress): void;
};

/** What could not be shown or heard as planned. */
export type Trouble = { shotId: string; input: string; what: 'still' | 'black' | 'gone' | 'pale' | 'overlay' | 'sound' | 'level' | 'letters' | 'open' };
