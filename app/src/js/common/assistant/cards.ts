import type { ConfirmEvent } from '../../../../agent/types.ts';
import { html } from '../../../../core/escape.ts';
import { api } from '../api.ts';
import { byId } from '../elements.ts';
import { cardWords } from './cardWords.ts';
import { addRow, showThinking } from './log.ts';
import { signed } from './signs.ts';

/** The cards that ask before anything is spent. */

export const NOTHING_MADE = '⏹ Abgebrochen — nichts generiert.';

const isOpen = (card: Element): boolean => !card.classList.contains('decided');

function close(card: Element, note = ''): void {
  const hadKeys = card.contains(document.activeElement);
  card.classList.add('decided');
  for (const button of card.querySelectorAll('button')) button.disabled = true;
  if (note) card.insertAdjacentHTML('beforeend', html`<p class="agent-note">${signed(note)}</p>`.toString());
  // Else the next keys would be commands of the page.
  if (hadKeys) byId('agent-input').focus();
}

/** The first click counts; whether it came in time, only the main process knows. */
async function decide(card: Element, reqId: string, approved: boolean): Promise<void> {
  if (!isOpen(card)) return;
  close(card);
  const told = addRow('system', approved ? '✅ Confirmed — generating …' : '✋ Skipped.');
  const answer = await api.agentConfirm({ reqId, approved }).catch(() => undefined);
  if (answer?.ok !== false) return;
  told.remove();
  close(card, NOTHING_MADE);
}

export function addCard(event: ConfirmEvent): void {
  const { question, details, isOddModel } = cardWords(event);
  const card = addRow('confirm', '');
  card.setAttribute('role', 'group');
  card.innerHTML = html`
    <p>${question}</p>
    ${details && html`<small class="${isOddModel ? 'odd' : ''}">${details}</small>`}
    <div><button class="button accent">${signed('✅ Confirm')}</button><button class="button danger">${signed('✋ Skip')}</button></div>`.toString();
  // No markup can call these by name.
  card.querySelectorAll('button').forEach((button, index) => button.addEventListener('click', () => void decide(card, event.reqId, index === 0)));
  card.tabIndex = -1;
  card.scrollIntoView({ block: 'end' });
  showThinking();
  if (document.activeElement === byId('agent-input')) focusPanel();
}

/** Gives the keys to the card that waits, whose buttons come next, else to the field. */
export const focusPanel = (): void => (document.querySelector<HTMLElement>('.agent-confirm:not(.decided)') ?? byId('agent-input')).focus();

/** By now the main process has given up whatever waited for a click. */
export function lockCards(note: string): void {
  for (const card of document.querySelectorAll('.agent-confirm')) if (isOpen(card)) close(card, note);
}
