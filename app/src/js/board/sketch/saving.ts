/*
 * Saves a sketch in one of two ways: as the shot's still, or as a reference beside an untouched
 * image, with a note for the models. Both settle the float, write the picture to a file through
 * keep, and close the drawing mode only once that has worked. The shot they then change is the one
 * keep found after writing. For a reference, a dialog asks for the note first, and its buttons
 * answer through keepSketch.
 */
import { answering } from '../../../../core/answers.ts';
import { html } from '../../../../core/escape.ts';
import { timeStamp } from '../../../../core/ids.ts';
import { withReading } from '../../../../film/shots/sketchReadings.ts';
import { api } from '../../common/api.ts';
import { openDialog, topDialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { editCard } from '../editCard.ts';
import { findShot } from '../lookups.ts';
import { takeStill } from '../newStill.ts';
import { save } from '../persistence/index.ts';
import type { BoardShot } from '../state.ts';
import { noteNow, readingFields } from '../stills/reading.ts';
import { commitFloat, type Sketch } from './sketch.ts';

/** A sketch becomes the picture of its shot, or a reference that the models get to see with it. */

const READING_MS = 7000;
/**
 * Recorded as the model of a drawn still, and given to the shot when it names no real model yet.
 */
const MODEL = 'DRAW';

type Kept = { shot: BoardShot; path: string };

/** Writes the picture to a new file; the shot is looked for when that is done, since it may be another by then. */
async function keep(sketch: Sketch, name: string, folder: string): Promise<Kept | undefined> {
  const { picture, shotId } = sketch;
  // While this is set, atRest lets no change through and the drawing mode refuses to close. It is
  // lifted before the outcome is looked at, so that after an error the user can go on drawing or
  // try again.
  sketch.isBusy = true;
  const saved = await answering(() => api.saveImageFromDataUrl(picture.canvas.toDataURL(), name, shotId, folder));
  sketch.isBusy = false;
  if (!saved.ok) return void toast(`SAVE ERROR: ${saved.error}`);
  const shot = findShot(shotId);
  // The file is already written at this point, so the message says where it is.
  if (!shot) return void toast(`SAVE ERROR: The shot was deleted. The drawing lies in ${saved.relativePath}`, READING_MS);
  return { shot, path: saved.relativePath };
}

export async function saveAsStill(sketch: Sketch, close: () => void): Promise<void> {
  // Comes before the picture is read, so that what still floats is saved with it.
  commitFloat(sketch);
  const code = findShot(sketch.shotId)?.code || 'drawing';
  const kept = await keep(sketch, `${code}_drawing`, 'drawings');
  if (!kept) return;
  const { shot, path } = kept;
  // The name of a model stays: it is the one that goes on with the shot.
  const model = ['', '—', 'IMPORT'].includes(shot.model) ? MODEL : shot.model;
  // The file exists by now, so closing loses nothing; the still is made from its path and no
  // longer needs the sketch.
  close();
  toast('✓ DRAWING SAVED');
  await takeStill('Save drawing', shot, { path, kind: 'drawing', model: MODEL }, model);
}

type Reading = { answer(note: string): void };

/** What the models are told about the sketch; nothing when the user thinks better of it. */
const askReading = (): Promise<string | undefined> =>
  new Promise((resolve) => {
    openDialog<Reading>({
      title: 'WHAT DOES THIS SKETCH SHOW?',
      body: html`
        <p>The model sees your sketch as just another picture — without a word about it, it reads it as a <b>style reference</b>
          and your drawing has no effect. Tell it what to do with it once; it then travels with this sketch into every
          generation, <b>including batch runs</b>.</p>
        ${readingFields()}`,
      footer: html`
        <button class="button" data-click="closeDialog">Cancel</button>
        <button class="button" data-click="keepSketch" data-a0="b:false">Save without a note</button>
        <button class="button accent" data-saves data-click="keepSketch" data-a0="b:true">✓ Save sketch</button>`,
      data: { answer: resolve },
      // Also runs after a button has answered, but a promise keeps its first result, so undefined
      // counts only when the dialog was closed without an answer.
      onClose: () => resolve(undefined),
    });
  });

/**
 * The answer has to come before the close, whose onClose would otherwise settle the promise as
 * cancelled. An empty text means saving without a note, which is not the same as undefined.
 */
function keepSketch(hasNote: boolean): void {
  const dialog = topDialog<Reading>()!;
  dialog.data.answer(hasNote ? noteNow() : '');
  dialog.close();
}

const TOLD =
  '✓ SKETCH SAVED — the shot image is untouched. It now tells the model what it is, so it works in batches too. Generate on a REF/Edit model.';
const UNTOLD =
  '⚠ SKETCH SAVED WITHOUT A NOTE — the model will not know what it is and will likely ignore it. Add a note in the shot’s reference tray.';

export async function saveAsReference(sketch: Sketch, close: () => void): Promise<void> {
  commitFloat(sketch);
  const note = await askReading();
  // Only undefined means cancelled, so a test for falsy values would also drop "Save without a
  // note". The sketch stays open.
  if (note === undefined) return;
  // Serves the file name only: a shot A1 with two references gives A1_sketch_2_ and the time. If
  // the shot is gone the defaults step in, and keep reports it after writing.
  const { code = '', references = [] } = findShot(sketch.shotId) ?? {};
  const kept = await keep(sketch, `${code || 'shot'}_sketch_${references.length}_${timeStamp()}`, 'refs');
  if (!kept) return;
  const { shot, path } = kept;
  // Uses the shot found after writing, not the references read above, which may be out of date. An
  // empty note adds no entry to refNotes.
  editCard('Sketch as reference', shot, {
    references: withReading(shot.references, path, note),
    ...(note && { refNotes: { ...shot.refNotes, [path]: note } }),
  });
  // Not awaited, so closing and the toast do not wait for the project to be saved.
  void save(true);
  close();
  toast(note ? TOLD : UNTOLD, READING_MS);
}

publish({ keepSketch });
