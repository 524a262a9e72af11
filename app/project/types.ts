import type { Answer, Refusal } from '../core/answers.ts';
import type { LoadedProject, Shot } from './records.ts';

/** What pages learn of projects beyond the records of the project file itself. */

/** The open film as pages hold it. */
export type OpenProject = LoadedProject & {
  /** Where it was loaded from; a save handed this never lands in another film. */
  _folder: string;
};

/** What results have changed in a film. */
export type Results = Pick<LoadedProject, '_rev' | 'budget' | 'narrationVoiceId'> & { shots: Shot[] };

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

/** A linked film on the projects page, as its file describes it now. */
export type ProjectCard = {
  id: number;
  folder_path: string;
  display_name: string;
  display_subtitle: string;
  /** Whatever the file holds: not every text is a colour. */
  display_color: string;
  shot_count: number;
  last_opened: string;
  exists: boolean;
  /** The id of the film that lies there, if it has one. */
  film_id?: string;
  /** The drive does not answer, so nobody knows whether the film is there. */
  isSilent?: true;
};

export type LinkedProject = { id: number; folderPath: string; project: LoadedProject };

export type NewProject = {
  name: string;
  subtitle?: string;
  color?: string;
  description?: string;
  /** The `file` of a `TemplateSummary`. */
  template?: string;
};

export type TemplateSummary = {
  file: string;
  name: string;
  subtitle: string;
  description: string;
  color: string;
  shots: number;
  acts: number;
};

/** A project file found by the drive scan. */
export type ScanHit = {
  folder: string;
  name: string;
  subtitle: string;
  shots: number;
  acts: number;
  color: string;
  modifiedTs: number;
  modifiedStr: string;
  sizeKB: number;
};

export type ScanResult = { found: ScanHit[]; foldersScanned: number; durationMs: number; timedOut: boolean };

export type StoragePaths = {
  defaultProjectDir: string;
  defaultProjectDirDefault: string;
  lib3DDir: string;
  lib3DDirDefault: string;
  userData: string;
};

export type StorageChoice = Answer<{ path: string } | { reset: true }>;

export type CollectOptions = {
  /** Only the files the board shows, without earlier versions. */
  leanImages?: boolean;
  includeBackups?: boolean;
};

export type MissingAsset = { shot: string; field: string; path: string; reason: string };

export type CollectStats = {
  filesCopied: number;
  /** Files from outside the project folder that the copy now holds itself. */
  absoluteFixed: number;
  imagesCopied: number;
  videosCopied: number;
  audioCopied: number;
  storyVideos: number;
  missing: MissingAsset[];
  skippedOld?: number;
  lean?: true;
  warning?: string;
};

export type CollectedProject = Answer<{ dest: string; stats: CollectStats }>;

export type PdfImageOptions = {
  /** The cap on the longer edge in pixels. */
  maxDim?: unknown;
  quality?: unknown;
};
