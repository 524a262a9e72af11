/*
 * Lists the drives of the machine, scans the chosen ones for project folders and opens a hit as a
 * film. One module-level scan object holds the drives, the choice, the running flag and the hits;
 * the sheet is drawn from it again after each change, so closing the sheet loses nothing. While a
 * scan runs, that object is neither replaced nor its choice changed, because runScanNow writes its
 * result into the object it started with. Progress messages go past this state straight into two
 * elements of the open sheet. A click on a hit links its folder, reloads the project list and
 * hands over to openProject.
 */
import { answering } from '../../../../core/answers.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { same } from '../../../../project/merge.ts';
import type { ScanHit } from '../../../../project/types.ts';
import { api } from '../../common/api.ts';
import { publish } from '../../common/operations.ts';
import { loadProjects } from '../navigation.ts';
import { openSheet, type Sheet } from '../sheets/frame.ts';
import { T, zemroLang } from '../texts/index.ts';
import { isBusy, toast, whileBusy } from '../work.ts';
import { openProject } from './opening.ts';

/** Looks through drives for films whose place nobody remembers. */

const MAX_DEPTH = 10;

type Scan = {
  /**
   * The chips carry an index into this list, and so does toggleScanDrive, so its order must stay
   * the same as long as a sheet drawn from it is open.
   */
  readonly drives: readonly string[];
  /**
   * The set is changed in place by toggleScanDrive; readonly only keeps the field from being given
   * another set.
   */
  readonly active: Set<string>;
  isRunning: boolean;
  /** Nothing before the first scan. */
  hits?: readonly ScanHit[];
};

let sheet: Sheet | undefined;
/** Goes on without its sheet, which shows it again when it is opened. */
let scan: Scan | undefined;

/** Films seldom lie on the system's drive, which takes longest. */
function firstChoice(drives: readonly string[]): Set<string> {
  // With C:\ and D:\ this leaves D:\ alone, so only D:\ starts out pressed. With C:\ alone nothing
  // is left, and the whole list is taken, so that the first scan has something to search.
  const others = drives.filter((drive) => !/^c:/i.test(drive));
  return new Set(others.length ? others : drives);
}

/**
 * aria-pressed needs the word true or false, so the boolean is turned into text. A running scan
 * disables the chip, in step with the check in toggleScanDrive.
 */
const driveChip = (drive: string, index: number, { active, isRunning }: Scan): Markup => html`
  <button class="chip" translate="no" data-click="toggleScanDrive" data-a0="n:${index}" ${isRunning && html`disabled`}
    aria-pressed="${String(active.has(drive))}">${drive}</button>`;

/**
 * The index points into scan.hits in the order drawn here; linkScanFound looks the folder up again
 * by it.
 */
const hitRow = ({ shots, name, folder, modifiedStr }: ScanHit, index: number): Markup => html`
  <button data-click="linkScanFound" data-a0="n:${index}">
    <span class="count"><b>${shots}</b>SHOTS</span>
    <span class="cut" translate="no">${name || '?'}<small class="cut">${folder}</small></span>
    <span translate="no">${modifiedStr}</span>
    <span>ÖFFNEN</span>
  </button>`;

/**
 * Missing hits and an empty list mean different things: the first asks the user to begin, the
 * second says that a search found nothing. The ids in the running text are those that the progress
 * listener looks for.
 */
function outcome({ isRunning, hits }: Scan): Markup {
  if (isRunning) return html`<p class="note" id="sc-line">Suche läuft …</p><p class="note"><span id="sc-count" translate="no">0</span> <span>Ordner durchsucht</span></p>`;
  if (!hits) return html`<p class="note">Laufwerke wählen und SUCHEN drücken.</p>`;
  if (!hits.length) return html`<p class="note">Nichts gefunden. Andere Laufwerke wählen und noch einmal suchen.</p>`;
  return html`<div class="choices">${hits.map(hitRow)}</div>`;
}

const content = (scan: Scan) => ({
  title: 'SUCHEN',
  meta: scan.hits?.length ? `${scan.hits.length} GEFUNDEN` : 'LAUFWERKE',
  body: [html`
    <h3>Wo liegen deine Filme?</h3>
    <p class="note">ZEMRO durchsucht die gewählten Laufwerke nach Projektdateien und zeigt sie nach Datum sortiert. Systemordner werden übersprungen. Ein Klick auf einen Treffer öffnet den Film.</p>
    <p class="label">LAUFWERKE</p>
    <div class="chips">${scan.drives.map((drive, index) => driveChip(drive, index, scan))}</div>
    ${outcome(scan)}`],
  keys: [
    { label: 'ZURÜCK', icon: 'chevron-left', act: 'closeSheet', tip: 'Zurück zum Pult (Esc)' },
    {
      label: scan.isRunning ? 'LÄUFT …' : 'SUCHEN', icon: 'search', act: 'runScanNow', hot: !scan.isRunning, off: scan.isRunning,
      tip: 'Die gewählten Laufwerke durchsuchen',
    },
    { label: 'ORDNER WÄHLEN', icon: 'folder', act: 'pickProject', tip: 'Wenn du weißt, wo er liegt: direkt den Ordner öffnen' },
  ] as const,
});

/**
 * Does nothing while the sheet is closed, which lets a scan end unseen; openScanSheet draws the
 * stored state later.
 */
function paintScanSheet(): void {
  if (scan && sheet?.isOpen()) sheet.update(content(scan));
}

async function openScanSheet(): Promise<void> {
  if (isBusy()) return;
  const drives = await answering(() => api.listDrives());
  if (!Array.isArray(drives)) return toast(T('Die Laufwerke ließen sich nicht lesen: ') + (drives as { error: string }).error);
  if (!drives.length) return toast('Keine Laufwerke gefunden.');
  // A running scan is kept even if the drives differ by now. Otherwise a changed list gives a new
  // scan with a fresh first choice, while earlier hits are carried over. With the same drives the
  // user's own choice stays.
  if (!scan || (!scan.isRunning && !same(scan.drives, drives))) scan = { drives, active: firstChoice(drives), isRunning: false, hits: scan?.hits };
  sheet = openSheet(content(scan));
}

function toggleScanDrive(index: number): void {
  const drive = scan?.drives[index];
  if (!scan || !drive || scan.isRunning) return;
  // Set.delete answers whether the drive was in there, so one line covers both ways: a chosen
  // drive is taken out, another is put in.
  if (!scan.active.delete(drive)) scan.active.add(drive);
  paintScanSheet();
}

async function runScanNow(): Promise<void> {
  // Held in a constant, so that the result after the await lands in the same object that was
  // marked as running.
  const running = scan;
  if (!running || running.isRunning) return;
  if (!running.active.size) return toast('Mindestens ein Laufwerk wählen.');
  // Old hits go before the search starts. If it fails, they stay undefined and the sheet asks
  // again for drives instead of showing a stale list.
  Object.assign(running, { isRunning: true, hits: undefined });
  paintScanSheet();
  const answer = await answering(() => api.scanDrives([...running.active], { maxDepth: MAX_DEPTH }));
  running.isRunning = false;
  if (answer.ok) running.hits = answer.found;
  // Painted before any message, since the last toast speaks of hits that stand below in the sheet.
  paintScanSheet();
  if (!answer.ok) toast(T('Die Suche ist fehlgeschlagen: ') + answer.error);
  else if (!sheet?.isOpen()) return answer.found.length ? toast(answer.found.length + T(' Ordner gefunden — SUCHEN zeigt sie.')) : undefined;
  else if (answer.timedOut) toast('Die Suche wurde nach 5 Minuten abgebrochen — was bis dahin gefunden wurde, steht unten.');
}

async function linkScanFound(index: number): Promise<void> {
  const hit = scan?.hits?.[index];
  if (!hit || isBusy()) return;
  const answer = await whileBusy('Verknüpfe den Film …', () => answering(() => api.linkExistingFolder(hit.folder)));
  if (!answer.ok) return toast(answer.error || 'Der Ordner ließ sich nicht verknüpfen.');
  // The new entry has to be in the project list before the film opens. openProject turns back
  // while the desk is busy, so it is called only after whileBusy has settled.
  await loadProjects();
  await openProject(answer.id);
}

// Registered once when the module loads. The two elements exist only while the sheet shows a
// running search, so a late message changes nothing. A sheet opened in mid-search shows 0 until
// the next message comes.
api.onScanProgress(({ msg, count }) => {
  if (!sheet?.isOpen()) return;
  sheet.element.querySelector('#sc-line')?.replaceChildren(msg);
  sheet.element.querySelector('#sc-count')?.replaceChildren(count.toLocaleString(zemroLang()));
});

publish({ openScanSheet, toggleScanDrive, runScanNow, linkScanFound });
