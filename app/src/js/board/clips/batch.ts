/*
 * Makes clips for many shots from one dialog. openBatchVideoGen gathers the shots and opens the
 * dialog, while measureLines fetches the lengths of their spoken lines in the background and has
 * the shots drawn again once they are there. showShots, handed over as onModel, shows what the
 * chosen model can do with them. startVideoBatch reads the settings at the click, leaves out the
 * shots that the model cannot use and passes the rest to runBatch. The dialog's data carries shots
 * and line lengths between these steps.
 */
import { count } from '../../../../core/count.ts';
import { shownBy } from '../../../../generation/shotGen/history.ts';
import type { Shown } from '../../../../generation/types.ts';
import { shotsOfFilm } from '../../../../project/film-order.ts';
import type { VideoModelEntry } from '../../../../providers/types.ts';
import { api } from '../../common/api.ts';
import { openDialog, topDialog, type Dialog } from '../../common/dialog.ts';
import { showIn } from '../../common/elements.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { runBatch } from '../batches/running.ts';
import { findShots } from '../lookups.ts';
import { selectedShots } from '../selection/index.ts';
import { openProject, type BoardShot } from '../state.ts';
import { clipBatchFooter, clipBatchForm, clipBatchShots } from './batchMarkup.ts';
import { suggestedMode } from './choice.ts';
import { clipModels, linesOf } from './opening.ts';
import { controlOf, readSettings, showClipSettings, type Choosing } from './settings.ts';

/** Clips for many shots in one go. */

type Asking = Choosing & { shots: Shown[]; lines: Record<string, number> };

/**
 * Stands where a single shot's length would, since a batch has no one shot to take it from.
 */
const CLIP_SECONDS = 5;

/**
 * The values of this select, 'shot' and 'fixed', are set in clipBatchForm.
 */
const isPerShot = (dialog: Dialog): boolean => controlOf(dialog, 'length').value === 'shot';

/** Those that the model can do something with: all but one kind begin with a still. */
const madeBy = ({ mode }: VideoModelEntry, { shots }: Asking): BoardShot[] =>
  findShots(shots.map(({ id }) => id)).filter(({ src }) => src || mode === 't2v');

function showShots(dialog: Dialog, model: VideoModelEntry): void {
  const asking = dialog.data as Asking;
  const made = madeBy(model, asking);
  const duration = controlOf(dialog, 'duration') as HTMLInputElement | null;
  // Per shot, the field counts for nothing: startVideoBatch then sends no duration.
  if (duration) duration.disabled = isPerShot(dialog);
  const all = findShots(asking.shots.map(({ id }) => id));
  // The model goes along only when lengths are per shot; without it clipBatchShots writes none
  // under the pictures.
  showIn(controlOf(dialog, 'shots'), clipBatchShots(all, made, { model: isPerShot(dialog) ? model : undefined, lines: asking.lines }));
  // The number on the button depends on the model. Of 12 shots, 3 of them without a still, it
  // tells 9 for a model that needs one and 12 for t2v.
  dialog.update({ footer: clipBatchFooter(made.length) });
}

/** In a long film it takes a while until the recordings are measured. */
async function measureLines(dialog: Dialog<Asking>): Promise<void> {
  const { data } = dialog;
  data.lines = await linesOf(data.shots.map(({ id }) => id));
  // The user may have closed the dialog or chosen another model during the wait, so both are asked
  // for now.
  if (dialog.isOpen()) showShots(dialog, data.models.find(({ key }) => key === controlOf(dialog, 'model').value)!);
}

/** For the given shots, or for all that have a still and no clip yet. */
const openBatchVideoGen = oneAtATime(async (chosen: readonly BoardShot[] = []): Promise<void> => {
  const models = await clipModels();
  if (!models.length) return;
  // An empty list stands for the whole film, not for nothing.
  const shots = chosen.length ? chosen : shotsOfFilm(openProject()).filter(({ src, video }) => src && !video);
  if (!shots.length) return toast('NO SHOTS WITH A STILL & NO CLIP');
  const dialog = openDialog<Asking>({
    title: `BATCH VIDEO — ${count(shots.length, 'shot').toUpperCase()}`,
    body: clipBatchForm(models, suggestedMode(models, true), shots.length),
    footer: clipBatchFooter(shots.length),
    size: 'wide',
    data: { models, timed: { duration: CLIP_SECONDS, line: 0 }, tellsMinimum: false, onModel: showShots, shots: shots.map(shownBy), lines: {} },
  });
  showClipSettings(dialog);
  // Not awaited, so the dialog can be used at once. Until the answer comes, lines is empty and a
  // line counts as 0 seconds.
  void measureLines(dialog);
});

function generateVideoForSelected(): void {
  // Checked here because openBatchVideoGen would take an empty selection as the whole film.
  const shots = selectedShots();
  if (shots.length) void openBatchVideoGen(shots);
  else toast('NO SHOTS SELECTED');
}

async function startVideoBatch(): Promise<void> {
  const dialog = topDialog<Asking>()!;
  const settings = readSettings(dialog);
  const model = dialog.data.models.find(({ key }) => key === settings.modelKey)!;
  // madeBy answers with shots of the board, while the request takes the records kept in the
  // dialog; the ids connect the two.
  const possible = new Set(madeBy(model, dialog.data).map(({ id }) => id));
  const shots = dialog.data.shots.filter(({ id }) => possible.has(id));
  if (!shots.length) return toast('No selected shot has a still — i2v/ref2v needs the storyboard frame (or switch to Text → Video).');
  // duration has to follow the spread, so that undefined replaces the fixed length from the
  // settings.
  const batch = { ...settings, shots, duration: isPerShot(dialog) ? undefined : settings.duration };
  await runBatch('clip', dialog, shots, () => api.generateVideoBatch(batch));
}

// The wrapper passes nothing on, so an argument from the caller cannot be taken for the list of
// shots.
publish({ openBatchVideoGen: () => openBatchVideoGen(), generateVideoForSelected, startVideoBatch });
