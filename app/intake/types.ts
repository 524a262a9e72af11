import type { Answer } from '../core/answers.ts';
import type { Dict } from '../core/values.ts';
import type { MoodBoardItem } from '../project/records.ts';

/** What pages learn of files that were brought in. */

export type PickedMedia = {
  /** Relative to the project folder when the file lies inside it; always with forward slashes. */
  path: string;
  isRelative: boolean;
  name: string;
  /** Why the file can't be used, as a sentence for the user. */
  problem?: string;
};

/** A file of a batch that could not be taken in; the others were. */
export type FailedFile = { name: string; error: string };

export type NewMoodBoardItems = Answer<{ added: MoodBoardItem[]; failed: FailedFile[] }>;

export type ThumbWish = { id: string; src: string };

export type SavedImage = Answer<{ relativePath: string; absolutePath: string }>;

/** `seconds` is 0 when nobody could tell its length. */
export type SavedSound = Answer<{ relativePath: string; name: string; seconds: number }>;

export type ModelCategory = 'characters' | 'vehicles' | 'cameras' | 'lights' | 'props';

export type Lib3dItem = {
  name: string;
  path: string;
  size: number;
  thumb: string | null;
  category: ModelCategory;
};

export type ImportedModels = Answer<{ count: number; names: string[]; failed: FailedFile[] }>;

export type ImportedPack = Answer<{
  count: number;
  /** Models whose names the library had already. */
  skipped: number;
  failed: FailedFile[];
  /** What the pack says about itself. */
  manifest: Dict | null;
  folderName: string;
}>;

export type SavedModelThumb = { ok: true; path: string } | { ok: false; error?: string };

export type SavedScene = { ok: true; path: string } | { ok: false; error?: string };

export type ScriptStats = { words: number; lines: number; chars: number; estTokens: number };

export type PickedScript =
  | { ok: true; path: string; text: string; stats: ScriptStats; name: string }
  | { ok: false; cancelled: true }
  | { ok: false; error: string; path: string; name: string };
