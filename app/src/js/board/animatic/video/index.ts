/*
 * Leads the export of the animatic through one dialog: layers and format are chosen,
 * `renderAnimatic` reads them, has the export begun and sends the shots, and the dialog shows
 * progress until the outcome is told. `dialog` and `running` are shared by all steps. `running`
 * outlives a closed dialog, so progress is recorded there first and drawn only if a dialog is
 * open. `cancelAnimatic` merely signals the end; `renderAnimatic` is what clears the state and
 * tells the user.
 */
import { answering, CANCELLED } from '../../../../../core/answers.ts';
import { count } from '../../../../../core/count.ts';
import { html } from '../../../../../core/escape.ts';
import { allowedInNames, dayStamp } from '../../../../../core/fileNames.ts';
import { heldSeconds } from '../../../../../core/lengths.ts';
import { frameOf, type FrameSize } from '../../../../../film/shape.ts';
import { boardShots } from '../../../../../project/boardOrder.ts';
import { orderedShots } from '../../../../../project/film-order.ts';
import type { AnimaticFormat, AnimaticRequest } from '../../../../../render/types.ts';
import { api } from '../../../common/api.ts';
import { openDialog, type Dialog } from '../../../common/dialog.ts';
import { tellMissing } from '../../../common/exporting.ts';
import { oneAtATime } from '../../../common/oneAtATime.ts';
import { publish } from '../../../common/operations.ts';
import { paidWork } from '../../../common/paidWork.ts';
import { toast } from '../../../common/toast.ts';
import { openProject, type BoardShot } from '../../state.ts';
import { sizeOf } from './drawing.ts';
import { choices, choicesFooter, failure, progress, progressFooter } from './markup.ts';
import { sendAnimatic, type Progress } from './rendering.ts';

/** From the shots of the board to the animatic as a file. */

const TITLE = 'EXPORT ANIMATIC VIDEO';
const READING_MS = 6000;
/**
 * How long the finished bar stays up at least before the dialog closes.
 */
const DONE_MS = 400;
const ANIMATIC = {
  title: 'The animatic is still being exported. Leave the board?',
  message: 'Its pictures are drawn here, so the export would end.',
};

/** The dialog that is open for it, or was last. */
let dialog: Dialog | undefined;
/** The export under way. It goes on when its dialog is closed, and is found again in the next one. */
let running: { ending: AbortController; progress: Progress } | undefined;

/**
 * Needs a dialog that has been opened and whose present markup holds the id; the `!` hides a miss
 * from the type checker.
 */
const part = <T extends HTMLElement = HTMLSelectElement>(id: string): T => dialog!.element.querySelector<T>(`#${id}`)!;
const ticks = (): HTMLInputElement[] => [...dialog!.element.querySelectorAll<HTMLInputElement>('.cut-layers input')];

/**
 * The ticks only select layers by id; the order comes from `orderedShots`, not from the list in
 * the dialog.
 */
function chosenShots(): BoardShot[] {
  const ticked = new Set(ticks().flatMap(({ checked, value }) => (checked ? [value] : [])));
  return orderedShots(openProject().acts, { includeLayer: ({ id }) => ticked.has(id) });
}

function avRecount(): void {
  const shots = chosenShots();
  part('av-cnt-shots').textContent = count(shots.length, 'shot');
  // Rounded after adding, so two shots held for 1.4 seconds come to 3s and not 2s.
  part('av-cnt-time').textContent = `${Math.round(shots.reduce((sum, { duration }) => sum + heldSeconds(duration), 0))}s`;
  part<HTMLButtonElement>('av-go').disabled = shots.length === 0;
}

function avTick(which: 'all' | 'main' | 'none'): void {
  // The first layer of each act. An act without layers adds `undefined`, which equals no tick's
  // value.
  const main = new Set(openProject().acts.map(({ layers }) => layers[0]?.id));
  for (const tick of ticks()) tick.checked = which === 'all' || (which === 'main' && main.has(tick.value));
  // Ticks set by script fire no event, so the count has to be renewed here.
  avRecount();
}

function showProgress(): void {
  if (!running || !dialog?.isOpen()) return;
  // The choices are swapped for the progress markup once; later calls find it there and change
  // only the texts and the bar.
  if (!dialog.element.querySelector('#av-progress')) dialog.update({ body: progress, footer: progressFooter });
  const { label, pct } = running.progress;
  const bar = dialog.element.querySelector('progress')!;
  part('av-progress-label').textContent = label;
  part('av-progress-pct').textContent = pct === null ? '' : `${pct}%`;
  // Without its `value` attribute the bar shows that work goes on, but not how far it is.
  if (pct === null) bar.removeAttribute('value');
  else bar.value = pct;
}

function openAnimaticExport(): void {
  const { acts } = openProject();
  if (running) {
    dialog = openDialog({ title: TITLE, body: progress, footer: progressFooter });
    return showProgress();
  }
  if (!boardShots({ acts }).length) return toast('No shots to export');
  dialog = openDialog({ title: TITLE, body: choices(acts), footer: choicesFooter });
  avRecount();
}

function readRequest([across, down]: FrameSize): AnimaticRequest {
  const value = (id: string): string => part(`av-${id}`).value;
  const format = value('format') as AnimaticFormat;
  // The chosen resolution is the long edge. A frame of 239 to 100 at 1920 becomes 1920 × 802:
  // 803.3 is rounded to 803, then lowered to an even number.
  const { width: w, height: h } = sizeOf(across / down, Number(value('res')));
  const suggestedName = allowedInNames(`${openProject().name || 'animatic'}_${dayStamp()}.${format}`);
  return { format, w, h, fps: Number(value('fps')), quality: Number(value('quality')), suggestedName };
}

function tellFailure(error: string): void {
  dialog?.close();
  // Not kept in `dialog`, which still means the closed one, so no progress is written into this
  // message.
  openDialog({
    title: '⚠ EXPORT FAILED',
    body: failure(error || 'Unknown error'),
    footer: html`<button class="button" data-click="closeDialog" autofocus>Close</button>`,
  });
}

const renderAnimatic = oneAtATime(async (): Promise<void> => {
  const { defaultImageSize } = await api.getSettings();
  // The dialog may have been closed while the settings were on their way; then there is nothing
  // left to read the choices from.
  if (!dialog?.isOpen()) return;
  // Shots and request are read before the first progress, which replaces the ticks and menus they
  // come from.
  const shots = chosenShots();
  const request = readRequest(frameOf(openProject(), defaultImageSize));
  const begun = await answering(() => api.animaticBegin(request));
  // A cancelled beginning leaves the dialog with its choices open and says nothing.
  if (!begun.ok) return begun.error === CANCELLED ? undefined : tellFailure(begun.error);

  // Only from here does an export count as running, so a dialog opened earlier still offers the
  // choices.
  const ending = new AbortController();
  const onProgress = (now: Progress): void => {
    running = { ending, progress: now };
    showProgress();
  };
  onProgress({ label: 'Rendering frames…', pct: 0 });
  const answer = await paidWork(ANIMATIC, () => answering(() => sendAnimatic(shots, request, { signal: ending.signal, onProgress })));
  if (answer.ok) {
    onProgress({ label: '✓ Done', pct: 100 });
    // Whoever begins the next one when this is told must not be taken for impatient.
    await Promise.all([tellMissing(shots), new Promise((resolve) => setTimeout(resolve, DONE_MS))]);
  }
  // Cleared on every outcome before anything is told, so that the next opening shows the choices
  // again.
  running = undefined;
  // What it was cancelled in the middle of may have failed.
  const isCancelled = !answer.ok && (ending.signal.aborted || answer.error === CANCELLED);
  if (!answer.ok && !isCancelled) {
    // A real failure leaves the begun export open on the other side, so it is ended here; after an
    // abort, `cancelAnimatic` has already asked for that. If this fails too, the first error is
    // still the one told.
    await api.animaticCancel().catch(() => undefined);
    return tellFailure(answer.error);
  }
  dialog?.close();
  if (!answer.ok) return toast('Export aborted');
  const { path, audioSkipped } = answer;
  if (audioSkipped) toast(`⚠ ${count(audioSkipped, 'audio file')} ${audioSkipped === 1 ? 'was' : 'were'} missing and skipped`, READING_MS);
  // An animatic is heard with the sounds attached to its shots alone.
  const unheard = shots.filter(({ voAudio }) => voAudio).length;
  toast(`✓ ANIMATIC SAVED — ${path}${unheard ? `\nWithout its ${count(unheard, 'recorded line')}: a film with them is made under “Editing”.` : ''}`, READING_MS);
});

async function cancelAnimatic(): Promise<void> {
  if (!running) return;
  // Comes first, so that whatever fails because of the cancelling is already seen as an abort and
  // not reported as a failure.
  running.ending.abort();
  // `running` itself stays set until `renderAnimatic` has come to its end, so a dialog opened
  // meanwhile shows this label.
  running.progress = { label: 'Aborting…', pct: null };
  showProgress();
  await api.animaticCancel();
}

publish({ openAnimaticExport, avTick, avRecount, renderAnimatic, cancelAnimatic });
