import type { Answer } from '../../core/answers.ts';
import type { FailedFile } from '../../intake/types.ts';
import type { Character } from '../../project/records.ts';

/** What the cast of a film takes and answers, as pages and the main process both see it. */

/** Fields that are left out keep what the character has. */
export type CharacterWish = Partial<Character>;

export type SavedCharacter = Answer<{
  id: string;
  /** The shots whose words still have the name from before. */
  promptsWithOldName?: string[];
  /** Those in which somebody still says it. */
  linesWithOldName?: string[];
  /** What the continuity bible says of them, if not the new description. */
  bibleStillSays?: string;
}>;

export type AddedPhotos =
  | { ok: true; addedPaths: string[]; cancelled: true }
  /** The photos that could not be read are named. */
  | Answer<{ addedPaths: string[]; character: Character; failed: FailedFile[]; cancelled?: undefined }>;

/** Of a film that is not the open one. */
type Found = {
  name: string;
  description: string;
  /** Whether the open film has somebody, or a place, of this name. */
  exists: boolean;
};
export type FoundCharacter = Found & { id: string; color: string; refCount: number };
export type FoundLocation = Found & { id: string; plateCount: number };

type Scan = { folder: string; projectName: string };
export type CastScan = Answer<Scan & { characters: FoundCharacter[]; cancelled?: undefined }>;
export type PlacesScan = Answer<Scan & { locations: FoundLocation[] }>;

export type TakeOverWish = {
  folder: string;
  ids?: string[];
  names?: string[];
  all?: boolean;
};
export type TakenOver = Answer<{
  imported: string[];
  /** How many pictures came along. */
  copied: number;
  /** The first pictures that did not. */
  missing: string[];
  missingCount: number;
  /** Names that nobody has there. */
  notFound: string[];
}>;

type Uncopied = { file: string; why: string };
export type ExportedCast =
  | { ok: false; cancelled: true; error?: undefined }
  | { ok: false; error: string; failures?: Uncopied[]; cancelled?: undefined }
  | { ok: true; targetDir: string; files: number; characters: number; names: string[]; failures?: Uncopied[] };
