import type { Answer, Refusal } from '../core/answers.ts';
import type { LoadedProject } from './records.ts';

/** What pages learn of projects beyond the records of the project file itself. */

/** The open film as pages hold it. */
export type OpenProject = LoadedProject & {
  /** Where it was loaded from; a save handed this never lands in another film. */
  _folder: string;
};

export type OpenOptions = {
  /** Leaves the window on its page. */
  stay?: boolean;
};

/** `stale`: another running copy held the film and may still do; the user decides whether to take it over. */
export type Opening = { ok: true } | (Refusal & { stale?: true });

/** `stale`: the file has moved on since the film was loaded, and nothing was written. */
export type Saving = { ok: true; _rev: string } | (Refusal & { stale?: true });

export type ProjectMeta = { name?: string; subtitle?: string; color?: string };
export type RenamedProject = Answer<Required<ProjectMeta>>;

export type BackupEntry = { filename: string; path: string; timestamp: string; size: number };
