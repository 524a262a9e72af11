/*
 * Changes the film by what is selected on the wall: shots are moved behind another, hung on
 * another or taken out. The published actions first ask, through a list of targets or a sheet, and
 * the answer then goes through `sbMutate`. That writes the film while the desk counts as busy, and
 * clears the selection only after a success.
 */
import { refuse, type Refusal } from '../../../../core/answers.ts';
import { html } from '../../../../core/escape.ts';
import type { Project } from '../../../../project/records.ts';
import { takeShots } from '../../../../project/shotSlots/taking.ts';
import { publish } from '../../common/operations.ts';
import { actTitle, shotName } from '../naming.ts';
import { closeSheet, openedSheet, openSheet } from '../sheets/frame.ts';
import { openPick, type Option } from '../sheets/pickList.ts';
import { sheetShotList } from '../sheets/shotList.ts';
import { S } from '../state.ts';
import { T } from '../texts/index.ts';
import { isBusy, toast, whileBusy } from '../work.ts';
import { changeFilm } from '../writing/steps.ts';
import type { Change } from '../writing/writeFilm.ts';
import { showMarks } from './drawing.ts';
import { hangOn, moveBehind } from './moving.ts';
import { isCardRow } from './rows.ts';
import { W } from './state.ts';

/** Moving, re-anchoring and deleting what is selected on the wall. */

type Edit = (film: Pick<Project, 'acts'>, ids: ReadonlySet<string>) => Refusal | void;

/** Answers whether the film was changed. What is selected stays so when it was not. */
async function sbMutate(doing: string, ids: ReadonlySet<string>, edit: Edit): Promise<boolean> {
  if (isBusy()) return false;
  // An edit that returns nothing makes this return nothing too; a refusal is passed on in the
  // language of the desk, behind a common beginning.
  const change: Change = (film) => {
    const refused = edit(film, ids);
    return refused && refuse(T('Änderung fehlgeschlagen: ') + T(refused.error));
  };
  const isChanged = await whileBusy(doing, () => changeFilm(doing, change));
  // The wall may have been closed while the film was being written. Then no selection is left to
  // clear, but the caller still learns how it went.
  if (!isChanged || !W.open) return isChanged;
  W.open.sel.clear();
  showMarks();
  return true;
}

/**
 * A copy, because the wall's own set loses ids when the film is drawn anew and is emptied after a
 * change.
 */
const selected = (): ReadonlySet<string> => new Set(W.open!.sel);

export async function sbMoveTo(targetId: string): Promise<void> {
  if (await sbMutate('Verschiebe …', selected(), (film, ids) => moveBehind(film, ids, targetId))) toast('Verschoben.');
}

async function sbReanchorTo(targetId: string): Promise<void> {
  // `sbMutate` answers only yes or no, so the edit leaves the number of shots here for the
  // message.
  let count = 0;
  const hang: Edit = (film, ids) => {
    const answer = hangOn(film, ids, targetId);
    // A number means that the shots were hung on the target; everything else is handed on as the
    // edit's answer.
    if (typeof answer !== 'number') return answer;
    count = answer;
  };
  if (await sbMutate('Hänge um …', selected(), hang)) toast(`${count} umgehängt.`);
}

/** Every shot of a main line that is not selected, by the number on its card: names repeat. */
function sbMainTargets(): Option[] {
  const { rows, sel } = W.open!;
  // Rows with an act's title hold no cards and are left out before the numbers are gathered.
  const numbers = new Map(rows.filter(isCardRow).flatMap(({ items }) => items.map(({ main, no }) => [main.shot.id, no])));
  // Only the first layer of an act counts as its main line; an act without layers offers nothing.
  return S.project!.acts.flatMap((act, index) =>
    (act.layers[0]?.shots ?? [])
      .filter(({ id }) => !sel.has(id))
      .map((shot) => ({ value: shot.id, text: `${numbers.get(shot.id)}  ·  ${actTitle(act, index)}  ·  ${shotName(shot)}`, isNamed: true })),
  );
}

/**
 * Without a selection nothing happens, and without a target only `none` is told. The selection is
 * read again once a target is chosen, not kept from here.
 */
function askWhere(title: string, none: string, onChoice: (id: string) => Promise<void>): void {
  if (!W.open!.sel.size) return;
  const targets = sbMainTargets();
  if (!targets.length) return toast(none);
  openPick(title, targets, '', onChoice, 'Nichts ändern');
}

type Question = { readonly ids: readonly string[] };

function sbDelete(): void {
  // The sheet keeps this list as its data, so that what gets deleted is what it showed, whatever
  // is selected by then.
  const ids = [...W.open!.sel];
  if (!ids.length) return;
  const isOne = ids.length === 1;
  openSheet<Question>({
    title: isOne ? 'DIESEN SHOT LÖSCHEN?' : `${ids.length} SHOTS LÖSCHEN?`,
    meta: 'RÜCKFRAGE',
    isShort: true,
    body: [
      html`<p class="label">DIESE SHOTS VERSCHWINDEN</p>${sheetShotList(ids)}`,
      html`
        <p class="warning">Die Shots werden aus dem Film genommen. Bilder und Clips bleiben als Dateien im Ordner liegen — im Storyboard sind sie weg.</p>
        <p class="note">Ein Versehen lässt sich mit Ctrl+Z zurücknehmen.</p>`,
    ],
    keys: [
      { label: 'ABBRECHEN', icon: 'x', act: 'closeSheet', tip: 'Nichts löschen (Esc)' },
      {
        label: isOne ? 'LÖSCHEN' : `${ids.length} LÖSCHEN`, icon: 'x', act: 'sbDeleteRun', hot: true,
        tip: 'Die gelisteten Shots jetzt aus dem Film nehmen',
      },
    ],
    data: { ids },
  });
}

async function sbDeleteRun(): Promise<void> {
  // Read before the sheet is closed, since the ids belong to it. While the desk is busy the sheet
  // stays open, and the question can be answered later.
  const { ids } = openedSheet<Question>()!.data;
  if (isBusy()) return;
  closeSheet();
  // `void` drops what `takeShots` returns, because `sbMutate` would take a returned value for a
  // refusal.
  const remove: Edit = (film, gone) => void takeShots(film, ({ id }) => gone.has(id));
  if (!(await sbMutate(`Entferne ${ids.length} Shot(s) …`, new Set(ids), remove))) return;
  toast(S.shots.length ? `${ids.length} entfernt.` : 'Der Film ist jetzt leer.');
}

publish({
  sbMove: () => askWhere('HINTER WELCHEN SHOT?', 'Es gibt keinen anderen Hauptshot, hinter den das passen würde.', sbMoveTo),
  sbReanchor: () => askWhere('AN WELCHEN HAUPTSHOT HÄNGEN?', 'Es gibt keinen Hauptshot, an den sich das hängen ließe.', sbReanchorTo),
  sbDelete,
  sbDeleteRun,
});
