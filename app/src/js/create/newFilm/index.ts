/*
 * Offers the ways to begin a film and carries out the two that need no script. startLocalBoard
 * creates the project and notes it in pending; openLocalBoard opens it and clears the note. If
 * opening fails the note remains, so a further try opens the same project instead of creating a
 * second one.
 */
import { answering } from '../../../../core/answers.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { api } from '../../common/api.ts';
import { byId } from '../../common/elements.ts';
import type { IconName } from '../../common/iconDrawings.ts';
import { ic } from '../../common/icons.ts';
import { callOperation, publish } from '../../common/operations.ts';
import { openProject } from '../films/opening.ts';
import { loadProjects } from '../navigation.ts';
import { setStep } from '../selecting.ts';
import { openSheet } from '../sheets/frame.ts';
import { S } from '../state.ts';
import { isBusy, toast, whileBusy } from '../work.ts';
import { showNewFilmDraft } from './script.ts';

/** The ways to begin a film: with a script, with an empty storyboard, or with the example. */

type Kind = 'blank' | 'sample';

/** Was made, and could not be opened yet. */
let pending: { id: number; kind: Kind } | undefined;

type Way = { icon: IconName; name: string; about: string; act: string; a0?: string; isPaid?: boolean };

/**
 * Each act is the name of a published operation; newFilm comes from the script module, the others
 * from this one.
 */
const WAYS: readonly Way[] = [
  { icon: 'doc', name: 'SKRIPT IMPORTIEREN', about: 'Eine Textdatei automatisch in Shots aufteilen.', act: 'newFilm', isPaid: true },
  { icon: 'plus', name: 'LEERES STORYBOARD', about: 'Mit einem leeren Shot beginnen. Keine KI-Einrichtung nötig.', act: 'openBlankBoardSheet' },
  {
    icon: 'film', name: 'BEISPIEL ANSEHEN', act: 'startLocalBoard', a0: 'sample',
    about: 'Ein Beispiel öffnen und ausprobieren. Ein vorhandenes Beispiel bleibt erhalten.',
  },
];

const wayRow = ({ icon, name, about, act, a0, isPaid }: Way): Markup => html`
  <button data-click="${act}" ${a0 && html`data-a0="s:${a0}"`}>
    ${ic(icon)}
    <span><b>${name}</b><span class="note">${about}</span></span>
    ${isPaid && html`<span role="img" aria-label="kostet Guthaben">${ic('coin')}</span>`}
  </button>`;

/**
 * A paid draft goes first, then a project that waits to be opened, and the choice of ways comes
 * last.
 */
function openNewFilmSheet(): void {
  if (isBusy()) return;
  if (S.newFilmDraft) return showNewFilmDraft();
  if (!pending) {
    openSheet({
      title: 'NEUER FILM',
      isShort: true,
      body: [html`<div class="choices">${WAYS.map(wayRow)}</div>`],
      keys: [{ label: 'ZURÜCK', icon: 'x', act: 'closeSheet' }],
    });
    return;
  }
  openSheet({
    title: 'PROJEKT BEREIT',
    isShort: true,
    body: [html`<p class="note">Das Projekt ist angelegt. Öffnen erneut versuchen.</p>`],
    keys: [
      { label: 'ZURÜCK', icon: 'x', act: 'closeSheet' },
      { label: 'ÖFFNEN', icon: 'folder', act: 'openLocalBoard', hot: true },
    ],
  });
}

function openBlankBoardSheet(): void {
  if (isBusy()) return;
  openSheet({
    title: 'LEERES STORYBOARD',
    isShort: true,
    body: [html`
      <label class="label" for="new-board-name">NAME</label>
      <input class="input" id="new-board-name" autocomplete="off" data-keydown="startLocalBoard" data-key="Enter" data-a0="s:blank">
      <p class="note">Das Projekt wird im Projektordner angelegt und direkt geöffnet.</p>`],
    keys: [
      { label: 'ZURÜCK', icon: 'x', act: 'openNewFilmSheet' },
      { label: 'ANLEGEN', icon: 'plus', act: 'startLocalBoard', a0: 'blank', hot: true },
    ],
  });
  // The field exists once the sheet has been opened, so the focus has to come after that.
  byId('new-board-name').focus();
}

/**
 * Opens the noted project. A blank one leads to the first step with the shot sheet, the example to
 * the storyboard.
 */
async function openLocalBoard(): Promise<void> {
  if (!pending || isBusy()) return;
  const { id, kind } = pending;
  // pending is still set here, so the sheet that comes up is the one offering to open the project
  // again.
  if (!(await openProject(id))) return openNewFilmSheet();
  pending = undefined;
  if (kind === 'sample') return callOperation('openStoryboard');
  setStep(0);
  callOperation('openShotSheet', true);
}

async function startLocalBoard(kind: Kind): Promise<void> {
  if (isBusy()) return;
  // Without this, another start after a failed opening would create one more project. The kind
  // just chosen is ignored in favour of the waiting one.
  if (pending) return openLocalBoard();
  // The name field belongs to the blank board's sheet; for the example there is none to read.
  const name = kind === 'blank' ? byId<HTMLInputElement>('new-board-name').value.trim() : '';
  if (kind === 'blank' && !name) return toast('Bitte einen Namen eingeben.');
  const answer = await whileBusy('Lege Projekt an …', () =>
    answering(() => (kind === 'sample' ? api.installSampleProject() : api.createNewProject({ name, template: 'blank-board.json' }))),
  );
  if (!answer.ok) return toast(answer.error || 'Anlegen fehlgeschlagen.');
  // Noted before anything else can fail, since from here on the project exists. The list is
  // reloaded before opening, so it shows the project even if that fails.
  pending = { id: answer.id, kind };
  await loadProjects();
  await openLocalBoard();
}

publish({ openNewFilmSheet, openBlankBoardSheet, startLocalBoard, openLocalBoard });
