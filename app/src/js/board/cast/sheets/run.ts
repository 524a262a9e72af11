import { CANCELLED } from '../../../../../core/answers.ts';
import { html, type Markup } from '../../../../../core/escape.ts';
import type { SheetProgress } from '../../../../../generation/sheets/types.ts';
import { api } from '../../../common/api.ts';
import type { Dialog } from '../../../common/dialog.ts';
import { friendlyGenError } from '../../../common/failures.ts';
import { ic } from '../../../common/icons.ts';
import { progressToast, toast } from '../../../common/toast.ts';
import { underWay, workChanged } from '../../../common/underWay.ts';

/** The one sheet that this page has ordered: told of in the dialog that makes sheets, or in passing while that is closed. */

type Step = {
  words: Markup;
  brief: string;
  /** From 0 to 1. */
  done?: number;
  canStop?: boolean;
};

export const GENERATE = html`${ic('sparkles')} Generate`;

const notice = progressToast();

let dialog: Dialog | undefined;
let now: Step | undefined;

export const isRunning = (): boolean => now !== undefined;

/** One sheet is made at a time, whoever has ordered it. */
function otherSheet(): Step | undefined {
  const job = underWay().find(({ what }) => what === 'sheet');
  const place = job?.current ? ` (${job.current}/${job.total})` : '';
  return job && { words: html`Another sheet is being made${place}…`, brief: '' };
}

const line = ({ words, done, canStop }: Step): Markup => html`
  <div class="progress">
    <div class="with-button"><span>${words}</span>${canStop && html`<button class="button" data-click="csgCancel">Cancel rest</button>`}</div>
    <progress ${done !== undefined && html`value="${done}"`}></progress>
  </div>`;

function show(ended?: Markup): void {
  const box = dialog?.isOpen() && dialog.element;
  if (now && !box) notice.tell(now.brief);
  else notice.end();
  if (!box) return;
  const status = box.querySelector<HTMLElement>('#csg-status')!;
  const step = now ?? otherSheet();
  const words = step ? line(step) : ended;
  status.hidden = !words;
  status.innerHTML = String(words ?? '');
  const button = box.querySelector<HTMLButtonElement>('#csg-go')!;
  button.disabled = step !== undefined;
  button.innerHTML = step ? 'Generating…' : String(GENERATE);
}

/** From now on this dialog tells of the sheet. */
export function tellIn(opened: Dialog): void {
  dialog = opened;
  show();
}

export const tellInPassing = (): void => void (now && show());

function go(step: Step): void {
  now = step;
  show();
}

function stepOf(progress: SheetProgress): Step {
  if (progress.phase !== 'generating') {
    return progress.phase === 'thinking'
      ? { words: html`Writing the locked look + per-view prompts…`, brief: 'Character sheet: writing the prompts…' }
      : { words: html`✓ Images done — saving character…`, brief: 'Character sheet: saving the character…', done: 1 };
  }
  const { view, current, total } = progress;
  return {
    words: html`Generating <b>${view}</b> (${current}/${total})…`,
    brief: `Character sheet: view ${current} of ${total}…`,
    done: (current - 1) / total,
    canStop: current < total,
  };
}

let tellsOther = false;

workChanged.follow(() => {
  const isOther = !isRunning() && otherSheet() !== undefined;
  // Why the last one has failed stays in the dialog.
  if (isOther || (tellsOther && !isRunning())) show();
  tellsOther = isOther;
});

export const begin = (): void => go({ words: html`Starting…`, brief: 'Character sheet: starting…' });

api.onCharSheetProgress((progress) => {
  // Others make sheets too.
  if (isRunning()) go(stepOf(progress));
});

export function end(failure?: string): void {
  now = undefined;
  const reason = failure !== undefined && failure !== CANCELLED && friendlyGenError(failure);
  show(reason ? html`<p class="notice danger">✕ ${reason}</p>` : undefined);
  if (reason) toast(`SHEET FAILED: ${reason}`);
}

export function csgCancel(): void {
  api.cancelCharacterSheet().catch(() => undefined);
  if (now) go({ ...now, words: html`Cancelling after the current view…`, canStop: false });
}
