import type { Refusal } from '../../core/answers.ts';

/** What a sheet takes and answers, as pages and the main process both see it. */

export type SheetKind = 'character' | 'location';

export type SheetWish = {
  kind?: SheetKind;
  /** Whom or what it shows, in the user's words. */
  concept?: string;
  /** The usual ones of its kind when there are none. */
  views?: string[];
  /** A picture that becomes the first view. */
  seedImage?: string;
  /** Makes the first view from words. */
  modelKey?: string;
  /** Makes the other views from the first one, which it must be able to see; the same model unless told. */
  editModelKey?: string;
  size?: string;
  /** Who of the cast it is for; nobody's until somebody takes it otherwise. */
  charId?: string;
};

export type SheetView = { view: string; path: string; fromSeed?: true } | { view: string; error: string };

export type Sheet = {
  kind: SheetKind;
  name: string;
  description: string;
  /** The sheet composed of all views, when there are several, the first view, then the others. */
  references: string[];
  results: SheetView[];
  /** Why its last views were not begun, where whatever else is ordered now would end the same way. */
  endedBy?: string;
};

export type SheetAnswer = ({ ok: true } & Sheet) | (Refusal & Pick<Sheet, 'endedBy'>);

export type SheetInFilm = Sheet & {
  /** Why the pictures, which are paid for, are nobody's. */
  unsaved?: string;
};

/** Somebody's sheet that broke off, which the same order would buy once more. */
export type Unfinished = { id: string; name: string; missing: string[] };

/** A sheet that gets further views, made from its first one. */
export type JoinedSheet = {
  /** What the names of its pictures begin with. */
  sheet: string;
  views: { view: string; path: string }[];
};

export type SheetProgress = { phase: 'thinking' | 'done' } | { phase: 'generating'; view: string; current: number; total: number };

/** A finished sheet that nobody of the cast has yet. */
export type KeptSheet = Pick<Sheet, 'name' | 'description' | 'references'>;
