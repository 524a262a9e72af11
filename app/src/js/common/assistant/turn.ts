import type { AgentEvent } from '../../../../agent/types.ts';
import { answering, CANCELLED, refuse, type Answer } from '../../../../core/answers.ts';
import { asText, readNumber } from '../../../../core/values.ts';
import { api } from '../api.ts';
import { refocus } from '../dialog.ts';
import { byId } from '../elements.ts';
import { addCard, lockCards, NOTHING_MADE } from './cards.ts';
import { addRow, addUserRow, removeProgress, removeRow, showProgress, showThinking } from './log.ts';
import { chosenModel } from './models.ts';
import { signed } from './signs.ts';
import { panel, type Attachment } from './state.ts';

/** What a page that shows the film does around a turn, since the assistant works on the film's file. */
export type ShownFilm = {
  /** Brings what is unsaved to disk, or says why the turn can't begin. */
  flush(): Promise<Answer>;
  begin(): void;
  finish(): Promise<unknown>;
  /** Brings what the assistant has written onto the page. */
  reload(): Promise<unknown>;
  /** The files behind the media of these shots may be new ones. */
  showAnew(shotIds: readonly string[]): void;
  /** The marked shots, which the user may mean by "these". */
  selection(): string[];
};

let film: ShownFilm | undefined;

export const workOn = (shown: ShownFilm | undefined): void => void (film = shown);

const RETRY = 'agent-retry';
const LOOK_EVERY_MS = 3000;

/** The board takes up the last of a turn before the next one can begin. */
let finishing: Promise<unknown> = Promise.resolve();
let answered: Promise<unknown> = Promise.resolve();
let latest = 0;

/** The field is locked, not disabled: what is typed into it meanwhile must not become commands of the page. */
function showState(): void {
  byId<HTMLTextAreaElement>('agent-input').readOnly = panel.isRunning;
  for (const button of document.querySelectorAll<HTMLButtonElement>('.agent-send, #agent-attach')) button.disabled = panel.isRunning;
  byId('agent-overlay').classList.toggle('agent-works', panel.isRunning);
  showThinking();
}

/** Told by the last event of a turn and by the answer to its message, whichever comes first. */
function endTurn(): void {
  if (!panel.isRunning) return;
  panel.isRunning = false;
  finishing = Promise.resolve(film?.finish());
  removeProgress();
  showState();
  // Whoever has gone on elsewhere keeps the keys there.
  if (panel.isOpen && document.activeElement === document.body) byId('agent-input').focus();
  refocus();
}

function offerRetry(): void {
  const text = panel.lastUserText;
  if (!text) return;
  removeRow(RETRY);
  const button = document.createElement('button');
  button.className = 'button';
  button.innerHTML = signed('↻ Send again').toString();
  button.addEventListener('click', () => {
    if (!panel.isRunning) void say(text);
  });
  addRow('system', '', RETRY).append(button);
}

function tellFailure(error: string): void {
  addRow('system', `⚠️ ${error || 'Error'}`);
  offerRetry();
}

const tellStopped = (made = 0): void => void addRow('system', `⏹ Gestoppt.${made ? ` Bis dahin erzeugt: ${made}.` : ''}`);

async function send(text: string, attachments: readonly Attachment[]): Promise<Answer> {
  await finishing;
  const saved = (await film?.flush()) ?? { ok: true };
  if (!saved.ok) return refuse(saved.error || 'Could not save the board before starting the agent.');
  // Saving a long film takes a while, and the main process knew of nothing to stop.
  if (panel.isStopped) return refuse(CANCELLED);
  film?.begin();
  return api.agentSend({ text, model: chosenModel(), attachments: attachments.map(({ dataURL }) => dataURL), selection: film?.selection() ?? [] });
}

/** Sends a message; the answer comes when the assistant is done with it. */
export async function say(text: string, attachments: readonly Attachment[] = []): Promise<void> {
  addUserRow(text, attachments);
  panel.lastUserText = text;
  removeRow(RETRY);
  panel.isRunning = true;
  panel.isStopped = false;
  showState();
  byId('agent-input').focus();
  const turn = ++latest;
  const sending = answered.then(() => answering(() => send(text, attachments)));
  answered = sending;
  const answer = await sending;
  // Mostly its last event has told all of it, and the next turn may have begun.
  if (!panel.isRunning || turn !== latest) return;
  endTurn();
  if (answer.ok) return;
  if (answer.error === CANCELLED) tellStopped();
  else tellFailure(answer.error);
}

/** Goes on with a turn that another page has begun. Its answer goes there, and its last event may have gone there too. */
export function joinTurn(): void {
  panel.isRunning = true;
  film?.begin();
  showState();
  const turn = latest;
  const isOver = (): boolean => !panel.isRunning || turn !== latest;
  const look = setInterval(async () => {
    const history = isOver() ? undefined : await api.agentHistory().catch(() => undefined);
    if (!isOver() && history?.isRunning !== false) return;
    clearInterval(look);
    if (isOver()) return;
    endTurn();
    lockCards(NOTHING_MADE);
  }, LOOK_EVERY_MS);
}

async function showNewFiles(shotIds: readonly string[] = []): Promise<void> {
  await film?.reload();
  film?.showAnew(shotIds);
}

/** Everything that is heard of a turn, whether the panel is open or not. */
export function onAgentEvent(event: AgentEvent): void {
  switch (event.type) {
    case 'text':
      removeProgress();
      if (event.text) addRow('assistant', event.text);
      break;
    case 'tool':
      addRow('system', `🔧 ${event.name || 'tool'}`);
      break;
    case 'retry':
      addRow('system', `⏳ API overloaded — retry ${event.attempt || 1}/${Math.max(1, (event.attempts || 4) - 1)} …`);
      break;
    case 'usage':
      removeProgress();
      addRow('system', `📊 ${event.text}`);
      break;
    case 'confirm':
      removeProgress();
      addCard(event);
      break;
    case 'progress':
      showProgress(`🎨 Generating ${readNumber(event.done) || 0}/${readNumber(event.total) || 0} …`);
      break;
    case 'agent-progress':
      showProgress(`⏳ ${asText(event.note)}`);
      break;
    case 'assets-changed':
      void showNewFiles(event.shotIds);
      break;
    case 'project-changed':
      void film?.reload();
      break;
    case 'done':
      endTurn();
      break;
    case 'stopped':
      endTurn();
      lockCards(NOTHING_MADE);
      tellStopped(event.made);
      break;
    case 'error':
      endTurn();
      lockCards('⚠️ Abgebrochen.');
      tellFailure(event.error);
  }
}
