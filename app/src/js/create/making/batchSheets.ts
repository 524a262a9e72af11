/*
 * Opens a sheet for making stills or clips for several shots at once and starts the run from it.
 * Opening collects the ids, a view of the shots and the usual settings into the sheet's data; the
 * controls change that data, and the start operation reads it back. Text meant for all shots is
 * saved first; only if that succeeds does the sheet close and sbGenRun begin. Stills additionally
 * ask about references that would be lost, and save whether character sheets go along.
 */
import { html } from '../../../../core/escape.ts';
import { shownBy } from '../../../../generation/shotGen/history.ts';
import { isEmpty } from '../../../../film/shots/paidWork.ts';
import type { Shown } from '../../../../generation/types.ts';
import { acceptsLostRefs } from '../../common/lostRefs.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { sbGenRun } from '../batches.ts';
import type { Key } from '../footerKeys.ts';
import { shotName } from '../naming.ts';
import { cameraChips, textField } from '../sheets/controls.ts';
import { openedSheet, openSheet } from '../sheets/frame.ts';
import { sheetShotList } from '../sheets/shotList.ts';
import { S } from '../state.ts';
import { isBusy, toast } from '../work.ts';
import { saveShotsPatch } from '../writing/patches.ts';
import { clipFields, clipOrder, usualClip, type ClipChoice } from './clipFields.ts';
import { FILMS_LOOK, lookChips, lookOpt, type Looked } from './looks.ts';
import { written } from './making.ts';
import { stillFields, usualStill, type StillChoice } from './stillFields.ts';
import { orderList, orderOf } from './stillOrder.ts';
import { saveSheetRefs, sheetsToggle, usesSheets } from './stillSheet.ts';

/** Stills or clips for many shots at once. What stays empty here leaves every shot its own. */

type Batch = Looked & {
  /**
   * Already without the shots that were left out; the title, the list, the saved patch and the run
   * all go by these ids.
   */
  readonly ids: readonly string[];
  /** As they were when the sheet opened. */
  readonly shots: readonly Shown[];
};

/**
 * The result follows the order of S.shots, not that of the ids, and leaves out ids that have no
 * shot there.
 */
const seen = (ids: readonly string[]): Shown[] => S.shots.filter(({ id }) => ids.includes(id)).map(shownBy);
/**
 * hadSheetRefs keeps the setting from the time of opening, so that a change can be noticed and
 * both values given to saveSheetRefs.
 */
type StillsData = Batch & StillChoice & { cine: string; sheetRefs: boolean; readonly hadSheetRefs: boolean };
type ClipsData = Batch & ClipChoice & { motion: string; cameraType: string };

/**
 * Stands for leaving each shot its own camera. It is a value of its own because the chips always
 * need one that is chosen, and it must never be written into a shot.
 */
const UNCHANGED = '*';

/** Whoever goes on after a break easily selects also what was made by then. */
const withAlready = (ids: readonly string[], what: 'src' | 'video'): number => S.shots.filter((shot) => ids.includes(shot.id) && shot[what]).length;

/**
 * Shared by both sheets; closeSheet leaves the shots as they were, since nothing is written before
 * the start key is pressed.
 */
const cancel: Key = { label: 'ABBRECHEN', icon: 'x', act: 'closeSheet', tip: 'Ohne Änderung zurück (Esc)' };

const openImageBatchSheet = oneAtATime(async (selected: readonly string[]): Promise<void> => {
  const shots = S.shots.filter(({ id }) => selected.includes(id));
  const empty = shots.filter((shot) => isEmpty(shot));
  // Of five selected shots with two empty ones, three ids remain: the title and the key say 3, and
  // the warning names the other two. If none remain, no sheet opens.
  const ids = selected.filter((id) => !empty.some((shot) => shot.id === id));
  if (!ids.length) return toast('Die gewählten Shots haben weder Text noch Vorlage — da ist nichts zu zeichnen.');
  // The choice depends on the ids, so it can be made only after the empty shots are out.
  const choice = await usualStill(ids, true);
  const again = withAlready(ids, 'src');
  const sheetRefs = usesSheets();
  openSheet<StillsData>({
    title: `${ids.length} SHOTS · BILDER ERZEUGEN`,
    meta: 'STAPEL-BLATT',
    body: [
      html`
        <p class="label">DIESE SHOTS</p>${sheetShotList(ids)}
        ${empty.length > 0 && html`<p class="warning">Ohne Text und Vorlage bleiben außen vor: ${empty.map(shotName).join(', ')}</p>`}
        ${again > 0 && html`<p class="warning">Schon mit Bild: ${again}. Ein neues kostet wieder; das alte bleibt bei den Versionen.</p>`}
        ${textField('cine', 'FILMLOOK FÜR ALLE', 3, 'Leer lassen — dann behält jeder Shot seinen eigenen Filmlook. Was hier steht, wird in ALLE gelisteten Shots geschrieben.')}
        ${lookChips(FILMS_LOOK, false)}`,
      html`
        ${stillFields(choice)}${orderList(choice)}
        <p class="label">MITSCHICKEN</p>${sheetsToggle()}
        <p class="note">Der Text jedes Shots bleibt seiner. Hier stehen nur die Einstellungen, die für alle gleich gelten.</p>`,
    ],
    keys: [
      cancel,
      {
        label: `${ids.length} BILDER`, icon: 'sparkles', act: 'sheetBatchImages', hot: true, paid: true,
        tip: 'Für jeden gelisteten Shot ein Bild erzeugen — kostet Guthaben',
      },
    ],
    data: { ...choice, ids, shots: seen(ids), cine: '', look: FILMS_LOOK, sheetRefs, hadSheetRefs: sheetRefs },
    // Only text and the sheet setting count as unsaved, because they would be written to the film
    // or the settings. Changed options for the run alone do not.
    isUnsaved: ({ cine, sheetRefs, hadSheetRefs }) => cine.trim() !== '' || sheetRefs !== hadSheetRefs,
  });
});

async function sheetBatchImages(): Promise<void> {
  const sheet = openedSheet<StillsData>();
  if (!sheet || isBusy()) return;
  const { ids, shots, cine, sheetRefs, hadSheetRefs, look } = sheet.data;
  const { batch, lost } = orderOf(sheet.data);
  // The sheet may have been closed while the question stood open; then nothing is written and
  // nothing is made.
  if (!(await acceptsLostRefs(S.models, batch.modelKey, lost)) || !sheet.isOpen()) return;
  const text = cine.trim();
  const isWritten = await written(
    async () => (await saveShotsPatch(ids, text ? { cine: text } : {})) && saveSheetRefs(hadSheetRefs, sheetRefs),
  );
  // After a failed save nothing is generated, and the sheet is still there with its entries.
  if (!isWritten) return;
  sheet.close();
  // The batch from orderOf is completed with the shots and the look. Copying the array turns the
  // readonly list into one that the run may own.
  await sbGenRun({ kind: 'img', batch: { ...batch, shots: [...shots], lookStyle: lookOpt(look) } });
}

/** Of what is selected only what has a still can be set in motion. */
function openVideoBatchSheet(ids: readonly string[], leftOut: number): void {
  // The caller has sorted out shots without a still already; leftOut is only their number, for the
  // warning.
  const choice: ClipChoice = usualClip(true);
  const again = withAlready(ids, 'video');
  openSheet<ClipsData>({
    title: `${ids.length} SHOTS · CLIPS ERZEUGEN`,
    meta: 'STAPEL-BLATT',
    body: [
      html`
        <p class="label">DIESE SHOTS</p>${sheetShotList(ids)}
        ${leftOut > 0 && html`<p class="warning">${leftOut} gewählte Shots haben kein Bild und bleiben außen vor — ein Clip entsteht AUS dem Bild.</p>`}
        ${again > 0 && html`<p class="warning">Schon mit Clip: ${again}. Ein neuer kostet wieder; der alte bleibt bei den Versionen.</p>`}
        ${textField('motion', 'BEWEGUNG FÜR ALLE', 4, 'Leer lassen — dann behält jeder Shot seine eigene Bewegung. Was hier steht, wird in ALLE gelisteten Shots geschrieben.')}
        ${cameraChips(UNCHANGED, [{ value: UNCHANGED, text: 'UNVERÄNDERT' }])}
        ${lookChips(FILMS_LOOK, false)}`,
      clipFields(choice),
    ],
    keys: [
      cancel,
      {
        label: `${ids.length} CLIPS`, icon: 'play', act: 'sheetBatchVideos', hot: true, paid: true,
        tip: 'Aus dem Bild jedes gelisteten Shots einen Clip machen — kostet Guthaben',
      },
    ],
    data: { ...choice, ids, shots: seen(ids), motion: '', cameraType: UNCHANGED, look: FILMS_LOOK },
    // A camera chip other than UNCHANGED counts as an entry too, since it would be written into
    // all the listed shots.
    isUnsaved: ({ motion, cameraType }) => motion.trim() !== '' || cameraType !== UNCHANGED,
  });
}

async function sheetBatchVideos(): Promise<void> {
  const sheet = openedSheet<ClipsData>();
  if (!sheet || isBusy()) return;
  const { data } = sheet;
  const { ids, shots, motion, cameraType, look } = data;
  const motionPrompt = motion.trim();
  // Spreading an empty text or false adds nothing, so only what was really set gets into the
  // patch. Blank motion with the camera at UNCHANGED gives an empty object; a motion text alone
  // gives just motionPrompt.
  const patch = { ...(motionPrompt && { motionPrompt }), ...(cameraType !== UNCHANGED && { cameraType }) };
  // Saving comes before closing, so a failure keeps the sheet and its text and starts no paid run.
  if (!(await written(() => saveShotsPatch(ids, patch)))) return;
  sheet.close();
  await sbGenRun({
    kind: 'vid',
    batch: { shots: [...shots], ...clipOrder(data), lookStyle: lookOpt(look) },
  });
}

// The key descriptions and other modules name these operations as text, so renaming a function
// here means changing those names too.
publish({ openImageBatchSheet, sheetBatchImages, openVideoBatchSheet, sheetBatchVideos });
