/*
 * Searches the chosen drives for project files and links a found folder to the shelf.
 * openScanModal draws the dialog, runScan starts the search, progress messages fill in the
 * counters, showHits lists the result and linkScanResult links the clicked row. The scan lives
 * longer than the dialog: closing it does not stop the search, and opening it again shows the
 * search still under way. So the state is kept in the module, and the dialog's parts are looked up
 * afresh each time.
 */
import { SUPPORT_ADDRESS } from '../../../buildSettings.ts';
import { messageOf } from '../../../core/answers.ts';
import { count } from '../../../core/count.ts';
import { html, type Markup } from '../../../core/escape.ts';
import { safeColour } from '../../../core/values.ts';
import type { ScanHit, ScanResult } from '../../../project/types.ts';
import { USUAL_COLOUR } from '../../../project/records.ts';
import { api } from '../common/api.ts';
import { openDialog, topDialog } from '../common/dialog.ts';
import { oneAtATime } from '../common/oneAtATime.ts';
import { publish } from '../common/operations.ts';
import { notice } from '../common/toast.ts';
import { loadProjects } from './shelf.ts';
import { wallClock } from './words.ts';

const MAX_DEPTH = 10;

/**
 * The rows carry an index into this list, so it may change only together with the rows, as
 * showHits does.
 */
let hits: readonly ScanHit[] = [];
let scanning = false;
/**
 * Set once the progress listener is registered, which then stays for the life of the page.
 */
let listening = false;

/** The dialog's parts; none of them exist while another one, or none, is open. */
const part = (name: string): HTMLElement | null => document.getElementById(`scan-${name}`);
/**
 * Does nothing while the dialog is closed, so progress may arrive at any time. The text is put in
 * as text, not as markup.
 */
const write = (name: string, text: string): void => part(name)?.replaceChildren(text);

/** The system's drive holds few films and takes longest. */
const isWorthScanning = (root: string): boolean => !/^c:\\/i.test(root);

/**
 * Drives start out selected, except the system's: D:\ is drawn pressed, C:\ is not. The
 * aria-pressed of a chip is the selection itself; no other record of it is kept.
 */
async function openScanModal(): Promise<void> {
  const drives = await api.listDrives();
  if (!drives.length) return notice('No drives detected');
  openDialog({
    title: 'Find lost projects',
    body: html`
      <p>
        Scans the selected drives for any <code>zolt-project.json</code> file and shows them sorted by last-modified date.
        Click a result to link it.<br />
        System folders (Windows, AppData, the package folders of development tools) are skipped automatically.
      </p>
      <div class="field">
        <span>Drives to scan</span>
        <div class="chips">
          ${drives.map(
            (root) => html`
              <button class="chip" data-click="toggleDrive" data-a0="@t" data-root="${root}"
                aria-pressed="${String(isWorthScanning(root))}">${root}</button>
            `,
          )}
        </div>
      </div>
      <div class="progress" id="scan-progress" role="status" ${!scanning && 'hidden'}>
        <p id="scan-current">Idle</p>
        <p><b id="scan-folders">0</b> folders scanned · <b id="scan-found">0</b> projects found</p>
      </div>
      <section id="scan-results" hidden>
        <h3 id="scan-title">Results</h3>
        <ul class="hits" id="scan-hits"></ul>
      </section>
    `,
    footer: html`
      <button class="button" data-click="closeDialog">Close</button>
      <button class="button accent" id="scan-start" data-click="runScan" ${scanning && 'disabled'}>${scanning ? 'SCANNING…' : 'START SCAN'}</button>
    `,
    size: 'wide',
  });
  // Without this, each opening of the dialog would add one more listener.
  if (listening) return;
  listening = true;
  api.onScanProgress(({ msg, count: folders }) => {
    write('current', msg);
    write('folders', folders.toLocaleString());
  });
}

function toggleDrive(chip: HTMLElement): void {
  // The roots are read when the scan starts, so a change during it would show a selection that is
  // not the one being scanned.
  if (!scanning) chip.ariaPressed = String(chip.ariaPressed !== 'true');
}

/**
 * Takes the disabled state from scanning, so that has to be set before the call.
 */
function showStart(caption: string): void {
  const button = part('start') as HTMLButtonElement | null;
  if (!button) return;
  button.textContent = caption;
  button.disabled = scanning;
}

async function runScan(): Promise<void> {
  // Set below before the first wait, so a second click finds it true and starts nothing.
  if (scanning) return;
  const roots = [...document.querySelectorAll<HTMLElement>('.chip[aria-pressed="true"]')].map((chip) => chip.dataset.root!);
  if (!roots.length) return notice('Select at least one drive');
  scanning = true;
  showStart('SCANNING…');
  part('progress')!.hidden = false;
  part('results')!.hidden = true;
  write('found', '0');
  // A refusal comes as an answer, a broken call as an exception; both end in a notice. Whatever
  // happens, scanning is reset, or the button would stay disabled until the page is loaded again.
  try {
    const answer = await api.scanDrives(roots, { maxDepth: MAX_DEPTH });
    if (answer.ok) showHits(answer);
    else notice(`SCAN FAILED: ${answer.error}`);
  } catch (error) {
    notice(`SCAN FAILED: ${messageOf(error)}`);
  } finally {
    scanning = false;
    showStart('RESCAN');
  }
}

function showHits({ found, durationMs, timedOut }: ScanResult): void {
  const results = part('results');
  // The dialog was closed during the scan: the result is dropped and the earlier hits stay.
  if (!results) return;
  hits = found;
  write('found', String(found.length));
  // A scan of 12345 ms reads "in 12.3s".
  const time = timedOut ? '(scan timed out at 5 min)' : `in ${(durationMs / 1000).toFixed(1)}s`;
  write('title', `Found ${count(found.length, 'project')} ${time}`);
  // The rows keep the order in which the scan delivered them; nothing is sorted here.
  part('hits')!.innerHTML = String(found.length ? found.map(hitRow).join('') : nothingFound);
  results.hidden = false;
}

const nothingFound = html`
  <li class="miss">
    <strong>No zolt-project.json files found on the selected drives.</strong>
    <span>If your project predates the folder-based format, it may have a different filename.</span>
    ${SUPPORT_ADDRESS && html`<span>We help you look: <strong>${SUPPORT_ADDRESS}</strong></span>`}
  </li>
`;

/**
 * The row carries the action, so a click anywhere on it links the film. Its colour was read from a
 * file on the drive and goes through safeColour before it enters the style attribute.
 */
const hitRow = (hit: ScanHit, index: number): Markup => html`
  <li class="hit" style="--film: ${safeColour(hit.color, USUAL_COLOUR)}" data-click="linkScanResult" data-a0="n:${index}">
    <p class="shots"><b>${hit.shots}</b> ${hit.shots === 1 ? 'SHOT' : 'SHOTS'}</p>
    <div>
      <h4>${hit.name}${hit.subtitle && html`<span> · ${hit.subtitle}</span>`}</h4>
      <p class="folder" title="${hit.folder}"><bdi>${hit.folder}</bdi></p>
      <p>${wallClock(hit.modifiedTs)} · ${count(hit.acts, 'act')} · ${hit.sizeKB} KB</p>
    </div>
    <button class="button">LINK</button>
  </li>
`;

const linkScanResult = oneAtATime(async (index: number): Promise<void> => {
  const hit = hits[index];
  // An index that has no entry in the present list is ignored.
  if (!hit) return;
  // Remembered before the wait, so that a dialog opened later is not closed in its place.
  const list = topDialog();
  const answer = await api.linkExistingFolder(hit.folder);
  if (!answer.ok) return notice(`LINK FAILED: ${answer.error}`);
  list?.close();
  notice(`✓ LINKED — ${count(hit.shots, 'shot').toUpperCase()}`);
  await loadProjects();
});

publish({ openScanModal, toggleDrive, runScan, linkScanResult });
