import { answering } from '../../../../core/answers.ts';
import { html } from '../../../../core/escape.ts';
import type { MediaItem } from '../../../../render/cutItems.ts';
import { api } from '../../common/api.ts';
import { openDialog, type Dialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { findShot } from '../lookups.ts';
import { toThumbSrc } from '../media.ts';
import { renderStatus, timeLeft } from './words.ts';

/** Lies over the page while a film is made: how far it is, and the way to stop it. */

const READING_MS = 9000;
const FRAMES = 9;

type Making = {
  shots: number;
  isStopped: boolean;
  /** When the work that is under way had come how far. */
  since: { at: number; pct: number } | null;
};

let overlay: Dialog<Making> | undefined;

export const isStopped = (): boolean => overlay!.data.isStopped;
export const hideProgress = (): void => overlay?.close();

const part = <T extends HTMLElement>(id: string): T => overlay!.element.querySelector<T>(`#${id}`)!;

/** `end` is the share at which the work under way is done. */
export function setProgress(pct: number, words: string, end = 100): void {
  if (!overlay?.isOpen() || overlay.data.isStopped) return;
  const { data } = overlay;
  if (!pct || !data.since || pct < data.since.pct) data.since = pct ? { at: Date.now(), pct } : null;
  const { at, pct: from } = data.since ?? { at: 0, pct: 0 };
  part<HTMLProgressElement>('fc-bar').value = pct;
  part('fc-frames').style.setProperty('--done', `${pct}%`);
  part('fc-status').textContent = words;
  part('fc-left').textContent = data.since ? timeLeft(Date.now() - at, pct - from, end - pct) : '';
}

/** Shows frames from all over the film, which are lit as far as it is done. */
export function showProgress(items: readonly MediaItem[]): void {
  if (overlay?.isOpen()) return setProgress(0, 'Preparing…');
  const stills = items.filter(({ src }) => src);
  const frames = stills.filter((_, i) => Math.floor((i * FRAMES) / stills.length) !== Math.floor(((i - 1) * FRAMES) / stills.length));
  overlay = openDialog<Making>({
    title: 'EDITING — RENDERING CUT',
    body: html`<div id="fc-progress">
      <div class="cut-frames" id="fc-frames">${frames.map((item) => html`<img src="${toThumbSrc(findShot(item.id) ?? item)}" alt="">`)}</div>
      <progress id="fc-bar" max="100" value="0"></progress>
      <p class="with-button"><output id="fc-status">Preparing…</output><output class="hint" id="fc-left"></output></p>
    </div>`,
    footer: html`<button class="button danger" data-click="cancelFinalCut">■ CANCEL</button>`,
    data: { shots: items.length, isStopped: false, since: null },
    closesBy: [],
  });
}

/** The work itself then answers that it was cancelled, and takes the overlay away. */
async function cancelFinalCut(): Promise<void> {
  overlay!.data.isStopped = true;
  part('fc-bar').removeAttribute('value');
  part('fc-status').textContent = 'Cancelling…';
  part('fc-left').textContent = '';
  const voices = await answering(() => api.cancelVoiceOvers());
  const render = await answering(() => api.cancelFinalCut());
  const failures = Object.entries({ voices, render }).flatMap(([what, answer]) => (answer.ok ? [] : [`${what}: ${answer.error || 'unknown'}`]));
  if (!failures.length) return;
  part('fc-status').textContent = `Cancel failed — ${failures.join(' · ')}`;
  toast(`⚠ Cancel failed (${failures.join(' · ')}) — the render may still be running.`, READING_MS);
}

publish({ cancelFinalCut });

api.onFinalCutProgress((progress) => {
  if (overlay) setProgress(progress.pct ?? 0, renderStatus(progress, overlay.data.shots));
});
