/*
 * Shows one shot's texts and picture settings in a sheet, saves what was changed there, and orders
 * a still on request. The sheet's data holds the live values beside the ones it began with;
 * switches flip the live ones by name, and saving compares the two sets. Ordering first asks about
 * lost references, then saves, closes the sheet and sends an order that carries no shot texts of
 * its own.
 */
import { html } from '../../../../core/escape.ts';
import { SHOT_LIMITS } from '../../../../project/normalForm/shotLimits.ts';
import { api } from '../../common/api.ts';
import { changesSince } from '../../common/changesSince.ts';
import { acceptsLostRefs } from '../../common/lostRefs.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { shotName } from '../naming.ts';
import { textField } from '../sheets/controls.ts';
import { followFilm, isEdited } from '../sheets/following.ts';
import { openedSheet, openSheet } from '../sheets/frame.ts';
import { hasProject, S, shotIdx, type DeskShot } from '../state.ts';
import { isBusy, toast } from '../work.ts';
import { saveProjectFlag, saveShotPatch } from '../writing/patches.ts';
import { FILMS_LOOK, lookChips, lookOpt, type Looked } from './looks.ts';
import { makeOne, saveSheet, settledFor, setUpFirst } from './making.ts';
import { stillFields, usualStill, type StillChoice } from './stillFields.ts';
import { orderList, orderOf } from './stillOrder.ts';
import { toggle } from './switches.ts';

/** Everything that one still is made from. */

type Values = { desc: string; blocking: string; cine: string; lock: boolean; sheetRefs: boolean };
/**
 * The keys of Values lie at the top level because a switch flips data[name]. The copy in opened
 * has to stay as it was, or a change could not be told from what the film already had.
 */
type StillData = Values & StillChoice & Looked & { readonly shotId: string; opened: Values };

/**
 * Names the same flag that usesSheets reads. If the two drifted apart, saving would not change
 * what the switch shows.
 */
const SHEETS = 'ai.image.useCharacterSheet';

export const usesSheets = (): boolean => S.project?.ai.image?.useCharacterSheet === true;

/**
 * A sheet with this switch needs sheetRefs in its data, filled from usesSheets(). Were it absent
 * while the switch is drawn as on, the first click would turn undefined into true and the switch
 * would seem stuck.
 */
export const sheetsToggle = () => toggle('sheetRefs', 'KOMPLETT-SHEET STATT EINZELFOTOS', usesSheets());

/** Whether people are shown by their whole sheet is one choice for the whole film. */
export const saveSheetRefs = async (before: boolean, now: boolean): Promise<boolean> => before === now || saveProjectFlag(SHEETS, now);

/**
 * Brings a shot into the form the sheet edits: absent texts count as empty, an absent lock as
 * false. The last value comes from the film, so it is the same whichever shot is passed in.
 */
const valuesOf = ({ desc, blocking = '', cine = '', compositionLock }: DeskShot): Values => ({
  desc: desc.trim(), blocking, cine: cine.trim(), lock: Boolean(compositionLock), sheetRefs: usesSheets(),
});

const openImageSheet = oneAtATime(async (shotId: string | undefined = S.shots[S.sel]?.id): Promise<void> => {
  if (!hasProject()) return toast('Erst einen Film öffnen.');
  if (!shotId || shotIdx(shotId) < 0) return toast('Kein Shot gewählt.');
  const choice = await usualStill([shotId]);
  // Looked up anew, because shots may have moved or gone during the wait. A shot that is gone has
  // no place in the list, and the sheet quietly stays away.
  const shot = S.shots[shotIdx(shotId)];
  if (!shot) return;
  const opened = valuesOf(shot);
  const sheet = openSheet<StillData>({
    title: html`<span>BILD ERZEUGEN · </span><span translate="no">${shotName(shot)}</span>`,
    meta: 'BILD-BLATT',
    body: [
      html`
        <div class="shot-words" data-input="showChoice">
          ${textField('desc', 'WAS PASSIERT', 5)}
          <div class="staging" ${!opened.blocking && html`hidden`}>${textField('blocking', 'WO ALLES STEHT', 2, 'Leer — dann gilt allein, was oben steht.', SHOT_LIMITS.blocking)}</div>
        </div>
        ${lookChips(FILMS_LOOK)}`,
      html`
        <p class="note">Beschreiben, Look wählen, ERZEUGEN. Deine Eingaben werden dabei gesichert.</p>
        ${orderList(choice)}
        <details>
          <summary>WEITERE OPTIONEN</summary>
          <div>
            ${textField('cine', 'FILMLOOK', 3, 'Kamera, Objektiv, Licht, Korn — was für JEDEN Shot gleich bleiben soll, gehört in die Einstellungen.')}
            ${stillFields(choice)}
            <p class="label">MITSCHICKEN</p>
            ${toggle('lock', 'KOMPOSITION FOLGT DER SKIZZE', opened.lock)}
            ${sheetsToggle()}
            <p class="note"><span>Nur ein Modell mit</span> <b translate="no">· REF</b> <span>schaut sich die Fotos deiner Figuren überhaupt an.</span></p>
          </div>
        </details>`,
    ],
    keys: [
      { label: 'ABBRECHEN', icon: 'x', act: 'closeSheet', tip: 'Ohne Änderung zurück (Esc)' },
      { label: 'SICHERN', icon: 'check', act: 'saveImageSheet', tip: 'Text und Schalter merken, ohne zu erzeugen' },
      {
        label: 'ERZEUGEN', icon: 'sparkles', act: 'sheetGenerate', hot: true, paid: true,
        tip: 'Sichert die Eingaben und erzeugt das Bild — kostet Guthaben',
      },
    ],
    fields: { desc: opened.desc, blocking: opened.blocking, cine: opened.cine },
    data: { ...opened, ...choice, look: FILMS_LOOK, shotId: shot.id, opened },
    isUnsaved: isEdited,
  });
  followFilm<Values>(sheet, valuesOf);
});

const current = () => openedSheet<StillData>();

async function persistImageSheet({ shotId, opened, desc, blocking, cine, lock, sheetRefs }: StillData): Promise<boolean> {
  // Taken apart because a shot calls this value compositionLock; before and now must share their
  // keys to be comparable.
  const { lock: wasLocked, ...texts } = opened;
  const before = { desc: texts.desc, blocking: texts.blocking, cine: texts.cine, compositionLock: wasLocked };
  // Blanks at the ends are no change: 'Regen' opened and 'Regen ' typed both come out as 'Regen'.
  const now = { desc: desc.trim(), blocking: blocking.trim(), cine: cine.trim(), compositionLock: lock };
  const isSaved = await saveShotPatch(shotId, changesSince(before, now));
  // The film's flag waits for the shot: if the patch fails, the answer is false and the flag stays
  // untouched. An unchanged flag counts as saved.
  return isSaved && saveSheetRefs(opened.sheetRefs, sheetRefs);
}

async function sheetGenerate(): Promise<void> {
  const sheet = current();
  if (!sheet || isBusy()) return;
  const { data } = sheet;
  // The sheet can be closed while the question stands, so it is checked again after the answer;
  // otherwise a paid picture would be ordered from a sheet its user has left.
  if (!(await acceptsLostRefs(S.models, data.modelKey, orderOf(data).lost)) || !sheet.isOpen()) return;
  // When saving fails the sheet stays open with everything typed, and nothing is ordered.
  if (!(await settledFor(sheet, () => persistImageSheet(data)))) return;
  sheet.close();
  const { shotId, modelKey, size, look, desc, cine } = data;
  await makeOne({
    kind: 'image', shotId, words: `${desc} ${cine}`, doing: 'Erzeuge Bild …', done: 'Bild fertig.', failed: 'Bildgenerierung fehlgeschlagen.',
    // Shot texts are not part of the order, which names the shot by its id; that is why they are
    // saved beforehand. An empty size is left out.
    order: () => api.generateImage({ shotId, modelKey, size: size || undefined, lookStyle: lookOpt(look) }),
  });
}

/** For the selected shot; whoever has no key yet is led to where it goes. */
function genImage(): void {
  if (isBusy()) return;
  if (!S.shots[S.sel]) return toast('Kein Shot gewählt.');
  // pickModelKey yields an empty key when it finds no model, and then there is nothing to order
  // with.
  if (!S.modelKey) return setUpFirst();
  void openImageSheet();
}

publish({ openImageSheet, saveImageSheet: () => saveSheet(current(), () => persistImageSheet(current()!.data)), sheetGenerate, genImage });
