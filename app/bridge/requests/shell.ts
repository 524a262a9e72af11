import type { Answer } from '../../core/answers.ts';
import type { CrashLog, UpdateCheck } from '../../shell/types.ts';
import { request } from './channel.ts';

/** The window, the system around it, crash logs and updates. */
export const SHELL_REQUESTS = {
  navigate: request<(page: string) => void>('nav:go'),
  getAppVersion: request<() => string>('app:getVersion'),
  refocus: request<() => boolean>('ui:refocus'),
  dismissFileDialog: request<() => void>('ui:dismissFileDialog'),
  openExternal: request<(url: string) => Answer>('shell:openExternal'),
  openProjectFolder: request<() => Answer>('shell:openProjectFolder'),
  listCrashLogs: request<() => CrashLog[]>('crash:listLogs'),
  openCrashFolder: request<() => string>('crash:openFolder'),
  readCrashLog: request<(name: string) => Answer<{ content: string; path: string }>>('crash:readLog'),
  updateCheck: request<() => UpdateCheck>('update:check'),
  updateOpenDownload: request<(url?: string) => Answer>('update:openDownload'),
  clipboardWrite: request<(text: string) => Answer>('app:clipboardWrite'),
  clipboardRead: request<() => { ok: true; text: string } | { ok: false; error: string; text: '' }>('app:clipboardRead'),
};
