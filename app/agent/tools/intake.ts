/*
 * Brings two kinds of outside material into the open film: the rows of a shot list PDF, attached
 * as source text to shots that exist, and a folder of pictures, turned into new shots. Both tools
 * first make sure a film is open, then settle on a path, do the work and emit FILM_CHANGED once it
 * has succeeded. The shot list goes through an edit handed to changeFilm, while the pictures go
 * straight to picturesAsShots with the film's folder. A user who chooses nothing in the dialog
 * yields a skipped answer, not an error.
 */
import { answering } from '../../core/answers.ts';
import { wordsIn, isYes } from '../../edits/reading.ts';
import type { Edit } from '../../edits/types.ts';
import { noFilm } from '../../edits/views/index.ts';
import { picturesAsShots, picturesLeftOut } from '../../generation/picturesAsShots.ts';
import { attachStoryToShots, type AttachedStories } from '../../intake/storyboardPdf/attach.ts';
import { readShotList } from '../../intake/storyboardPdf/index.ts';
import type { ShotListRow } from '../../intake/storyboardPdf/shotList.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { changeFilm, FILM_CHANGED, lookAgain } from './changing.ts';
import { fileFor, folderFor } from './paths.ts';
import type { FreeTool, FreeTools } from './tool.ts';

/** What comes into the film from outside without a model being asked. */

const LISTED = 12;

/**
 * Answered when the PDF could be read but gave no rows at all; a PDF whose reading failed gets the
 * message from `answering` instead.
 */
const SCAN =
  'Dieses PDF enthält keine lesbare Tabelle — vermutlich ein Scan oder ein reines Bild-PDF. Der Text müsste dann von Hand kommen ' +
  '(set_shot_story), oder der Nutzer exportiert die Shotliste noch einmal als echtes Text-PDF.';
const NO_SHOTS = 'Dieser Film hat noch keine Shots. Erst das Storyboard einlesen, dann die Shotliste anheften.';
const NO_MATCH =
  'Keine einzige Zeile passte auf einen Shot-Code. Die Nummerierung der Liste und die der Shots stimmen nicht überein — vergleiche ' +
  'list_shots mit den gefundenen Nummern und setze die Texte mit set_shot_story von Hand.';
const ALL_HAVE_ONE = 'Die Shots, auf die eine Zeile passt, haben schon einen Quelltext. Nur force:true ersetzt ihn.';

/**
 * `shots` counts the whole board, not the shots that got a text, so it can't stand for the size of
 * the change.
 */
type Attached = AttachedStories & { shots: number; stillWithoutStory: number };

/**
 * Takes the rows first and returns the edit, so the PDF is read before any change to the film
 * begins. An `error` in the result marks the edit as refused.
 */
const attachRows =
  (rows: readonly ShotListRow[]): Edit<Attached> =>
  (project, { force }) => {
    const shots = boardShots(project);
    if (!shots.length) return { error: NO_SHOTS };
    // If nothing was attached, the unused rows decide which message fits. With 10 rows of which 10
    // are unused, 10 < 10 fails and the answer is NO_MATCH. With 4 unused and some shots skipped,
    // rows did find their shots, so it is ALL_HAVE_ONE.
    const told = attachStoryToShots(shots, rows, { force: isYes(force) });
    // Nothing was changed, so nothing is saved.
    if (!told.attached) return { ...told, error: told.unusedRows.length < rows.length && told.skipped ? ALL_HAVE_ONE : NO_MATCH };
    return { ...told, shots: shots.length, stillWithoutStory: shots.filter(({ story }) => !story).length };
  };

const importShotList: FreeTool = async (input, turn, studio) => {
  if (!turn.ctx.proj) return noFilm(turn.ctx);
  const named = wordsIn(input, 'path');
  // Without a path the dialog opens only on an explicit pickFile; otherwise the model is asked to
  // decide.
  if (!named && !isYes(input.pickFile)) {
    return { error: 'Which shot list? Pass `path` (an absolute path to the PDF), or pickFile:true to let the user choose one.' };
  }
  const path = await fileFor(turn, studio, named, { title: 'Shotliste wählen (PDF)', kinds: [{ name: 'PDF', extensions: ['pdf'] }] });
  if (!path) return { skipped: true, note: 'Der Nutzer hat keine Datei gewählt.' };
  const read = await answering(async () => ({ ok: true as const, pages: await readShotList(path) }), 'Die Textebene dieses PDFs ließ sich nicht lesen: ');
  if (!read.ok) return { error: read.error };
  const rows = read.pages.flatMap((page) => page.rows);
  if (!rows.length) return { attached: 0, error: SCAN };
  // `input` goes along because the edit reads `force` from its second argument.
  const done = await changeFilm(turn, input, attachRows(rows));
  // A refusal with `attached` 0 means rows were there but none was used: it becomes a skip, with
  // up to 60 row numbers to compare with the shot codes. NO_SHOTS comes without `attached`, so it
  // stays an error.
  if (done.error !== undefined) {
    const { error, ...told } = done;
    return told.attached === 0 ? { ...told, skipped: true, note: error, rowNumbers: rows.slice(0, 60).map(({ shotId }) => shotId) } : done;
  }
  turn.emit(FILM_CHANGED);
  const { attached, stillWithoutStory: without } = done;
  const note = `${without} Shot(s) haben weiterhin keinen Quelltext — ihre Beschreibung ist geraten. Vor dem Rendern klären, nicht danach.`;
  // The journal would take all shots of the film for the ones that were changed.
  return { ok: true, imported: attached, ...done, ...(without && { note }) };
};

const importImages: FreeTool = async (input, turn, studio) => {
  const { folder, proj } = turn.ctx;
  if (!proj) return noFilm({ folder });
  const named = wordsIn(input, 'path');
  if (!named && !isYes(input.pickFolder)) {
    return { error: 'Which folder? Pass `path` (an absolute folder path), or pickFolder:true to let the user choose one.' };
  }
  const path = await folderFor(turn, studio, named, 'Ordner mit Bildern wählen');
  if (!path) return { skipped: true, note: 'Der Nutzer hat keinen Ordner gewählt.' };
  const { act, layer, after } = input;
  // Number(...) || undefined turns a missing limit, 0 and "abc" alike into no limit given, while
  // "20" becomes 20.
  const answer = await picturesAsShots({ machine: studio, folder }, { path, limit: Number(input.limit) || undefined, act, layer, after });
  if (!answer.ok) {
    const { error, failures } = answer;
    return failures ? { error: 'Kein einziges Bild konnte kopiert werden.', failures: failures.slice(0, LISTED) } : { error };
  }
  // This import doesn't run through changeFilm, so the turn is brought up to date here, and before
  // the event goes out.
  await lookAgain(turn);
  turn.emit(FILM_CHANGED);
  // Takes the three lists out of the answer so that spreading `slots` doesn't return them whole;
  // they come back below under their own conditions, the skipped and failed files cut to LISTED.
  const { truncated, skipped, failures, ...slots } = answer;
  const imported = slots.added.length;
  return {
    ...slots,
    imported,
    from: path,
    order: slots.added.slice(0, 40).map(({ code }) => code),
    note:
      `${imported} Bilder als Shots angelegt, in der Reihenfolge der Dateinamen (2 vor 10). Sie sind gleichzeitig die Kompositions-Referenz ` +
      'jedes Shots.',
    ...(truncated && { truncated, truncatedNote: picturesLeftOut(truncated) }),
    ...(skipped.length && { skippedFiles: skipped.slice(0, LISTED) }),
    ...(failures.length && { failures: failures.slice(0, LISTED) }),
  };
};

export const intakeTools = { import_shot_list: importShotList, import_images_as_shots: importImages } satisfies Partial<FreeTools>;
