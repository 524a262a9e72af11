import { messageOf } from '../../../../core/answers.ts';
import { html } from '../../../../core/escape.ts';
import type { CrashLog } from '../../../../shell/types.ts';
import { api } from '../../common/api.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';

const SHOWN = 12;

const logRow = ({ name, size, mtime }: CrashLog) =>
  html`<li><span>${name}</span><span>${(size / 1024).toFixed(1)} KB · ${new Date(mtime).toLocaleString()}</span></li>`;

const listOf = (logs: readonly CrashLog[]) =>
  logs.length
    ? html`${logs.slice(0, SHOWN).map(logRow)}${logs.length > SHOWN && html`<li>… and ${logs.length - SHOWN} more</li>`}`
    : html`<li>✓ No crash logs — ZEMRO has been running cleanly.</li>`;

export async function loadCrashLogs(): Promise<void> {
  const list = await api.listCrashLogs().then(listOf, (error: unknown) => html`<li>Failed to read crash logs: ${messageOf(error)}</li>`);
  byId('crash-logs').innerHTML = list.toString();
}

publish({ loadCrashLogs, openCrashFolder: () => api.openCrashFolder() });
