import { html } from '../../../../core/escape.ts';
import { byId } from '../elements.ts';
import { signed } from './signs.ts';
import { panel, type Attachment } from './state.ts';

/** The rows of the conversation. Whatever was said stands in them as plain text. */

type Kind = 'user' | 'assistant' | 'system';

const log = (): HTMLElement => byId('agent-log');

const THINKING = 'agent-typing';
const PROGRESS = 'agent-progress';
const NEARLY = 30;

const scrollToEnd = (): void => log().scrollTo(0, log().scrollHeight);

/** Whoever reads the last row still sees it when the field below takes more room, or the panel opens. */
export function stayAtEnd(): void {
  let isAtEnd = true;
  log().addEventListener('scroll', ({ target }) => {
    const { scrollTop, clientHeight, scrollHeight } = target as Element;
    isAtEnd = scrollTop + clientHeight > scrollHeight - NEARLY;
  });
  new ResizeObserver(() => isAtEnd && scrollToEnd()).observe(log());
}

export const removeRow = (id: string): void => document.getElementById(id)?.remove();

function append(row: HTMLElement): void {
  log().append(row);
  showThinking();
  scrollToEnd();
}

/** Only the studio's own words have signs; whatever the user and the model say is shown as it came. */
function write(row: HTMLElement, text: string): void {
  if (row.matches('.agent-system')) row.innerHTML = signed(text).toString();
  else row.textContent = text;
}

export function addRow(kind: Kind | 'confirm', text: string, id = ''): HTMLElement {
  const row = document.createElement('div');
  row.className = `agent-msg agent-${kind}`;
  row.id = id;
  write(row, text);
  append(row);
  return row;
}

export function addUserRow(text: string, attachments: readonly Attachment[]): void {
  const row = addRow('user', text);
  if (!attachments.length) return;
  const pictures = attachments.map(({ dataURL, name }) => html`<img src="${dataURL}" alt="${name}">`);
  row.insertAdjacentHTML('beforeend', html`<div class="agent-pictures">${pictures}</div>`.toString());
  scrollToEnd();
}

/** Stands last while the assistant works, unless something else tells what is awaited. */
export function showThinking(): void {
  const tells = log().querySelector(`#${PROGRESS}, .agent-confirm:not(.decided)`);
  const row = document.getElementById(THINKING);
  if (!panel.isRunning || tells) return row?.remove();
  if (row) log().append(row);
  else addRow('system', '🤔 thinking …', THINKING);
}

export function showProgress(words: string): void {
  const row = document.getElementById(PROGRESS);
  if (row) write(row, words);
  else addRow('system', words, PROGRESS);
}

export function removeProgress(): void {
  removeRow(PROGRESS);
  showThinking();
}

export function emptyLog(): void {
  log().replaceChildren();
}
