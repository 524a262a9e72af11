import type { AgentEvent } from '../agent/types.ts';
import type { BatchProgress, Bought, CoverageProgress, GenProgress, SplitProgress } from '../generation/types.ts';
import type { SheetProgress } from '../generation/sheets/types.ts';
import type { VoProgress } from '../generation/voices/types.ts';
import type { Ended, Listed } from '../jobs/jobs.ts';
import type { ImportProgress } from '../intake/storyboardPdf/types.ts';
import type { FinalCutProgress } from '../render/types.ts';
import type { AvailableUpdate } from '../shell/types.ts';

/** What the main process tells the pages, by channel. */
export type EventPayloads = {
  'projects:scanProgress': { msg: string; count: number };
  'project:lockWarning': { folderPath: string };
  'project:externalChange': { folder: string };
  /** Chosen files that take a while to read: a camera's pictures are shrunk. */
  'file:reading': { count: number };
  'storyboardPdf:progress': ImportProgress;
  'title-shots-progress': { done: number; total: number };
  'image:progress': GenProgress & { shotId: string };
  'batch:progress': BatchProgress;
  /** Somebody other than the page has bought this for a shot that is gone. */
  'shot:boughtForGone': { shotId: string; bought: Bought };
  'video:progress': GenProgress & { shotId: string };
  'video:batchProgress': BatchProgress;
  'charsheet:progress': SheetProgress;
  'coverage:progress': CoverageProgress;
  'clipsplit:progress': SplitProgress;
  'finalcut:progress': FinalCutProgress;
  'cutlearn:progress': { phase: string; pct: number; note: string };
  'audio:voProgress': VoProgress;
  'agent:event': AgentEvent;
  /** What is under way on the open film; `ended` is for work whose answer no page awaits. */
  'jobs:changed': { now: Listed[]; ended?: Ended };
  /** Whether one of the system's file dialogs is open, perhaps behind the window. */
  'dialog:open': { isOpen: boolean };
  'update:status': { kind: 'available' } & AvailableUpdate;
  'app:flushSave': undefined;
};

export type EventChannel = keyof EventPayloads;

/** The member of `api` that subscribes a page to each event. */
export const EVENTS = Object.freeze({
  onScanProgress: 'projects:scanProgress',
  onLockWarning: 'project:lockWarning',
  onProjectExternalChange: 'project:externalChange',
  onReadingFiles: 'file:reading',
  onStoryboardPdfProgress: 'storyboardPdf:progress',
  onTitleShotsProgress: 'title-shots-progress',
  onImageProgress: 'image:progress',
  onBatchProgress: 'batch:progress',
  onBoughtForGone: 'shot:boughtForGone',
  onVideoProgress: 'video:progress',
  onVideoBatchProgress: 'video:batchProgress',
  onCharSheetProgress: 'charsheet:progress',
  onCoverageProgress: 'coverage:progress',
  onClipSplitProgress: 'clipsplit:progress',
  onFinalCutProgress: 'finalcut:progress',
  onCutLearnProgress: 'cutlearn:progress',
  onVoProgress: 'audio:voProgress',
  onAgentEvent: 'agent:event',
  onJobsChanged: 'jobs:changed',
  onFileDialog: 'dialog:open',
  onUpdateStatus: 'update:status',
  onFlushSave: 'app:flushSave',
} as const satisfies Record<string, EventChannel>);

export type EventApi = {
  [Name in keyof typeof EVENTS]: (callback: (payload: EventPayloads[(typeof EVENTS)[Name]]) => void) => void;
};
