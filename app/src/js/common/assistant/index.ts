import type { AgentHistory } from '../../../../agent/types.ts';
import { api } from '../api.ts';
import { byId, isTyping } from '../elements.ts';
import { publish } from '../operations.ts';
import { uppermost } from '../surfaces.ts';
import { agentAttachPick, attachmentsRead, renderAttachments, takePictures } from './attachments.ts';
import { addCard, focusPanel } from './cards.ts';
import { openCopyMenu } from './copying.ts';
import { agentMicToggle, stopDictation } from './dictation.ts';
import { addRow, emptyLog, stayAtEnd } from './log.ts';
import { agentMarkup } from './markup.ts';
import { agentSetModel, showModel } from './models.ts';
import { panel } from './state.ts';
import { AGENT_TEMPLATES, type TemplateKey } from './templates.ts';
import { joinTurn, onAgentEvent, say, workOn, type ShownFilm } from './turn.ts';

/**
 * The assistant's panel, docked beside whatever the page shows. It is there from the page's start, closed: a turn may be
 * under way, and a card of it may wait.
 */

const overlay = document.createElement('aside');
overlay.id = 'agent-overlay';
overlay.ariaLabel = 'ZEMRO Agent';
overlay.hidden = true;
overlay.innerHTML = agentMarkup().toString();
document.body.append(overlay);
takePictures(overlay);
showModel('');

const input = byId<HTMLTextAreaElement>('agent-input');
stayAtEnd();

function show(isOpen: boolean): void {
  panel.isOpen = isOpen;
  overlay.hidden = !isOpen;
  document.body.classList.toggle('agent-docked', isOpen);
  // What measures itself when the window changes has another width now.
  window.dispatchEvent(new Event('resize'));
}

function openAgent(): void {
  if (!panel.isOpen) show(true);
  focusPanel();
  // A key may have been stored since, and another film opened.
  api.agentHistory().then(showSetting, () => undefined);
}

/** With whom the user talks, and about which film: a page may show a hundred others. */
function showSetting({ film, usualModel }: AgentHistory): void {
  showModel(usualModel);
  byId('agent-film').textContent = film ? `Film: ${film}` : 'No film is open';
}

function closeAgent(): void {
  const hadKeys = overlay.contains(document.activeElement);
  stopDictation();
  show(false);
  if (hadKeys) (uppermost()?.element ?? document.querySelector<HTMLElement>('[data-click=openAgent]'))?.focus();
}

async function agentSend(): Promise<void> {
  await attachmentsRead();
  const text = input.value.trim();
  const attachments = panel.attachments;
  if (panel.isRunning || !(text || attachments.length)) return;
  input.value = '';
  panel.attachments = [];
  renderAttachments();
  void say(text, attachments);
}

function agentPickTemplate(key: TemplateKey): void {
  if (!panel.isRunning && Object.hasOwn(AGENT_TEMPLATES, key)) void say(AGENT_TEMPLATES[key].prompt);
}

function agentStop(): void {
  api.agentStop().catch(() => undefined);
  if (!panel.isRunning) return;
  panel.isStopped = true;
  addRow('system', '⏹ Stoppe …');
}

function agentReset(): void {
  if (panel.isRunning) return void addRow('system', 'Stop it first, then reset.');
  api.agentReset().catch(() => undefined);
  panel.lastUserText = '';
  panel.attachments = [];
  renderAttachments();
  emptyLog();
  addRow('assistant', 'New session. Pick a starting point below or just write to me.');
}

input.addEventListener('keydown', (event) => {
  if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
  event.preventDefault();
  void agentSend();
});
overlay.addEventListener('contextmenu', openCopyMenu);
overlay.addEventListener('keydown', (event) => {
  // What is pressed here is no command of the page: it would delete marked shots, or close a dialog beside the panel.
  if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
  if (event.key === 'Escape' && !event.isComposing) closeAgent();
  if (event.key.toLowerCase() !== 'a' || !(event.ctrlKey || event.metaKey) || isTyping()) return;
  event.preventDefault();
  getSelection()?.selectAllChildren(byId('agent-log'));
});
document.addEventListener('keydown', ({ key, isComposing, defaultPrevented }) => {
  if (panel.isOpen && key === 'Escape' && !isComposing && !defaultPrevented) closeAgent();
});

const NOT_KNOWN =
  'The assistant doesn’t know what stands above: it was said on another computer, or before this version of ZEMRO. Tell it what still counts.';

function showHistory({ rows, foreign, isRunning, card }: AgentHistory): void {
  if (rows.length) byId('agent-greeting').remove();
  rows.forEach(({ role, text }, index) => {
    addRow(role, text);
    if (index + 1 === foreign) addRow('system', NOT_KNOWN);
  });
  if (isRunning) joinTurn();
  if (card) addCard(card);
}

/** Called once by a page, when it is ready to hear of the assistant's work on the film it shows. */
export async function joinAssistant(film?: ShownFilm): Promise<void> {
  workOn(film);
  let isTold = false;
  // What is said before the history comes is part of it, and would stand there twice.
  api.onAgentEvent((event) => {
    if (isTold || event.type.endsWith('-changed')) onAgentEvent(event);
  });
  const history = await api.agentHistory().catch(() => undefined);
  isTold = true;
  if (!history) return;
  showSetting(history);
  showHistory(history);
}

publish({ openAgent, closeAgent, agentSend, agentPickTemplate, agentStop, agentReset, agentSetModel, agentMicToggle, agentAttachPick });
