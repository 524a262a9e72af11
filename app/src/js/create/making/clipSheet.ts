/*
 * Opens the sheet in which one shot's movement and camera are entered, and saves them or orders
 * the clip. The sheet's data joins the shot's values with the choice from `usualClip`, and both
 * keys of the sheet write through `persistVideoSheet`. Generating writes first, then closes the
 * sheet and orders last, so a failed write orders nothing.
 */
import { html } from '../../../../core/escape.ts';
import { shotTypeOf } from '../../../../film/shots/shotChoices.ts';
import { api } from '../../common/api.ts';
import { changesSince } from '../../common/changesSince.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { shotName } from '../naming.ts';
import { cameraChips, textField } from '../sheets/controls.ts';
import { followFilm, isEdited } from '../sheets/following.ts';
import { openedSheet, openSheet } from '../sheets/frame.ts';
import { hasProject, S, shotIdx, type DeskShot } from '../state.ts';
import { isBusy, toast } from '../work.ts';
import { saveShotPatch } from '../writing/patches.ts';
import { clipFields, clipOrder, usualClip, type ClipChoice } from './clipFields.ts';
import { FILMS_LOOK, lookChips, lookOpt, type Looked } from './looks.ts';
import { makeOne, saveSheet, settledFor, setUpFirst } from './making.ts';

/** Everything that one clip is made from. */

type Values = { motion: string; cameraType: string };
/**
 * `opened` holds the values that changes are measured against. Its keys also tell `settledFor`
 * which entries must stay the same during the write.
 */
type ClipData = Values & ClipChoice & Looked & { readonly shotId: string; opened: Values };

/**
 * Trimmed here and again on saving, so blanks at the ends don't count as a change.
 */
const valuesOf = (shot: DeskShot): Values => ({ motion: (shot.motionPrompt ?? '').trim(), cameraType: shotTypeOf(shot) });

const openVideoSheet = oneAtATime(async (shotId: string | undefined = S.shots[S.sel]?.id): Promise<void> => {
  if (!hasProject()) return toast('Erst einen Film öffnen.');
  if (!shotId) return toast('Kein Shot gewählt.');
  if (!S.videoModels.length) return setUpFirst();
  const { [shotId]: line = 0 } = await api.lineSeconds([shotId]);
  // Looked up only after the wait, because the shots may have changed meanwhile; one that is gone
  // ends in the message below.
  const shot = S.shots.find(({ id }) => id === shotId);
  if (!shot) return toast('Kein Shot gewählt.');
  const opened = valuesOf(shot);
  // An empty `src` means there is no still, which bears on the model that is picked. A shot
  // without an entry in the answer has a `line` of 0.
  const choice = usualClip(shot.src !== '', { duration: shot.duration, line });
  const sheet = openSheet<ClipData>({
    title: html`<span>BEWEGUNG · </span><span translate="no">${shotName(shot)}</span>`,
    meta: 'VIDEO-BLATT',
    body: [
      html`
        ${textField('motion', 'WAS SOLL SICH BEWEGEN', 4, 'Nur die BEWEGUNG — wer geht wohin, was fährt die Kamera. Das Bild steht schon; was darauf zu sehen ist, muss hier nicht noch einmal beschrieben werden.')}
        ${cameraChips(opened.cameraType)}
        ${lookChips(FILMS_LOOK)}`,
      clipFields(choice),
    ],
    keys: [
      { label: 'ABBRECHEN', icon: 'x', act: 'closeSheet', tip: 'Ohne Änderung zurück (Esc)' },
      { label: 'SICHERN', icon: 'check', act: 'saveVideoSheet', tip: 'Bewegung und Kamera merken, ohne zu erzeugen' },
      {
        label: 'BEWEGEN', icon: 'play', act: 'sheetVideoGenerate', hot: true, paid: true,
        tip: 'Sichert die Eingaben und erzeugt den Clip — kostet Guthaben',
      },
    ],
    fields: { motion: opened.motion },
    data: { ...opened, ...choice, look: FILMS_LOOK, shotId: shot.id, opened },
    isUnsaved: isEdited,
  });
  followFilm<Values>(sheet, valuesOf);
});

const current = () => openedSheet<ClipData>();

/**
 * A length that was named goes into the shot, and so does that of a longer clip, which the film would cut short there,
 * unless somebody has fixed how long the shot stands.
 */
const persistVideoSheet = ({ shotId, opened, motion, cameraType, duration, isLengthPicked }: ClipData, isOrdering = false): Promise<boolean> => {
  const before = { motionPrompt: opened.motion, cameraType: opened.cameraType };
  const words = changesSince(before, { motionPrompt: motion.trim(), cameraType });
  const shot = S.shots[shotIdx(shotId)];
  // Ordering an 8-second clip for an unlocked 5-second shot makes the shot 8 seconds long. A
  // 4-second clip leaves it at 5, and so does saving without an order.
  const isCut = isOrdering && shot && !shot.lockDur && duration > shot.duration;
  // A named length goes first and is written even on a plain save or for a locked shot. Where
  // neither case holds, the spread adds nothing.
  return saveShotPatch(shotId, { ...words, ...(isLengthPicked ? { chosenSeconds: duration } : isCut && { duration }) });
};

async function sheetVideoGenerate(): Promise<void> {
  const sheet = current();
  if (!sheet || isBusy()) return;
  const { data } = sheet;
  // If an entry changed during the write, this is false as well: the sheet stays open and nothing
  // is ordered.
  if (!(await settledFor(sheet, () => persistVideoSheet(data, true)))) return;
  sheet.close();
  const { shotId, look, motion } = data;
  await makeOne({
    kind: 'video', shotId, words: motion, doing: 'Erzeuge Clip …', done: 'Clip fertig.', failed: 'Videogenerierung fehlgeschlagen.',
    // The movement isn't part of this call, as it was written to the shot above; `words` only
    // serves the message after a refusal.
    order: () => api.generateVideo({ shotId, ...clipOrder(data), lookStyle: lookOpt(look) }),
  });
}

/**
 * Stricter than the sheet itself, which also opens for a shot without a still. No id is handed on,
 * so the selected shot is used.
 */
function genVideo(): void {
  if (isBusy()) return;
  const shot = S.shots[S.sel];
  if (!shot) return toast('Kein Shot gewählt.');
  if (!shot.src) return toast('Dieser Shot hat noch kein Bild — erst im Schritt BILDER erzeugen.');
  void openVideoSheet();
}

// `saveSheet` returns before it calls the writer when no sheet is open, so `current()!` is reached
// only with one.
publish({ openVideoSheet, saveVideoSheet: () => saveSheet(current(), () => persistVideoSheet(current()!.data)), sheetVideoGenerate, genVideo });
