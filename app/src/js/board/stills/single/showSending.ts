import { sendingOf } from '../../../../../film/prompts/sending.ts';
import { ignoresRefs, modelForStill, modelOf, refTwinOf } from '../../../../../providers/modelChoice.ts';
import type { ImageModelEntry } from '../../../../../providers/types.ts';
import { topDialog } from '../../../common/dialog.ts';
import { showIn } from '../../../common/elements.ts';
import { publish } from '../../../common/operations.ts';
import { findShot } from '../../lookups.ts';
import { openProject, type BoardShot } from '../../state.ts';
import { missingFiles, noteMissing, usableRefs } from '../missingFiles.ts';
import { followModel, modelOptions } from '../pickers.ts';
import { controlOf, readForm, type Asking, type Framing, type Words } from './form.ts';
import { statusOf } from './sendingStatus.ts';
import { refTiles } from './tiles.ts';

/** Keeps the open dialog true to what it would send. */

const LONG_TEXT = 800;
const TOO_LONG_TEXT = 1500;

/** Without references there is nothing for a model to change that needs some. */
export const offeredModels = (models: readonly ImageModelEntry[], hasRefs: boolean): ImageModelEntry[] =>
  models.filter(({ requiresReference }) => hasRefs || !requiresReference);

function showLength(element: HTMLElement, text: string): void {
  const words = text.trim() ? text.trim().split(/\s+/).length : 0;
  const [tone, note] =
    text.length > TOO_LONG_TEXT
      ? ['danger', ' — very long, the reference image competes with this much text']
      : text.length > LONG_TEXT
        ? ['warning', ' — long; shorten if the look drifts']
        : ['', ''];
  element.textContent = `${text.length} characters · ~${words} words${note}`;
  element.dataset.tone = tone;
}

/** The shot as its still is ordered: its words decide who is in the picture. A last frame has words beside them. */
const orderedShot = (shot: BoardShot, framing: Framing, { action, staging }: Words): BoardShot =>
  framing === 'last' ? { ...shot, blocking: `${action}\n${staging}` } : { ...shot, desc: action, blocking: staging };

export function showSending(dialog = topDialog<Asking>()!): void {
  const { shotId, framing, models } = dialog.data;
  const shot = findShot(shotId);
  if (!shot) return;
  const film = openProject();
  const picker = controlOf<HTMLSelectElement>(dialog, 'model');
  showIn(picker, modelOptions(offeredModels(models, usableRefs(film, shot, framing === 'last') > 0), picker.value));
  const { modelKey, noRefs, words } = readForm(dialog);
  followModel(controlOf(dialog, 'size'), models, modelKey);

  const model = modelOf(models, modelKey);
  const isBlind = ignoresRefs(models, modelKey);
  const ordered = orderedShot(shot, framing, words);
  const sending = sendingOf(film, ordered, noRefs || isBlind ? undefined : model, missingFiles, undefined, framing === 'last');
  const instead = modelForStill({ models, wanted: [modelKey], textKey: film.ai.image?.modelAnchor?.key, withPictures: false });
  const { tone, words: status } = statusOf(sending, {
    noRefs,
    followsSketch: words.followsSketch && sending.sent.some(({ path }) => path === shot.references[0]),
    ignoresRefs: isBlind,
    twin: refTwinOf(models, modelKey),
    instead: noRefs && instead?.key !== modelKey ? instead : undefined,
  });
  showIn(controlOf(dialog, 'refs'), refTiles(shot, sending));
  showIn(controlOf(dialog, 'ref-status'), status);
  controlOf(dialog, 'ref-status').dataset.tone = tone;
  controlOf(dialog, 'comp-lock').parentElement!.hidden = shot.references.length === 0 || sending.hasFirstFrame;
  showLength(controlOf(dialog, 'prompt-len'), controlOf(dialog, 'prompt').value);
}

function useRefTwin(key: string): void {
  const dialog = topDialog<Asking>()!;
  controlOf(dialog, 'model').value = key;
  showSending(dialog);
}

/** For what may end when the dialog has been closed, or lies under another one. */
export function showSendingIfOpen(): void {
  const dialog = topDialog<Asking>();
  if (dialog?.element.querySelector('.still-form')) showSending(dialog);
}

function missReference(path: string): void {
  noteMissing(path);
  showSendingIfOpen();
}

publish({ showSending: () => showSending(), useRefTwin, missReference });
