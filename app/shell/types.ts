/**
 * Plain records for crash logs and updates; the outcomes of an update check are told apart by
 * their keys.
 */
export type CrashLog = { name: string; path: string; size: number; mtime: string };

export type AvailableUpdate = { version: string; downloadUrl: string; notesUrl: string; mandatory: boolean };

export type UpdateCheck =
  | { disabled: true }
  | ({ available: boolean; currentVersion: string } & AvailableUpdate)
  | { error: string };
