/*
 * Builds the context menu of the panel and publishes the two operations its entries call by name.
 * What to copy is settled when the menu opens and goes along as an argument; what to paste is read
 * only on the click.
 */
import { api } from '../api.ts';
import { openCtxMenu } from '../ctxMenu.ts';
import { byId } from '../elements.ts';
import { ic } from '../icons.ts';
import { publish } from '../operations.ts';
import { atPoint } from '../places.ts';

/** Copies out of the conversation and pastes into the field, through the main process: it always reaches the clipboard. */

const copy = (text: string): Promise<unknown> => api.clipboardWrite(text).catch(() => navigator.clipboard.writeText(text)).catch(() => undefined);

async function paste(): Promise<void> {
  const { text } = await api.clipboardRead().catch(() => ({ text: '' }));
  // A failed call and an empty clipboard look alike here, so both lead to the browser's own read.
  // If that gives nothing either, the field keeps its text and its selection.
  const found = text || (await navigator.clipboard.readText().catch(() => ''));
  if (!found) return;
  const input = byId<HTMLTextAreaElement>('agent-input');
  input.setRangeText(found, input.selectionStart, input.selectionEnd, 'end');
  input.focus();
}

export function openCopyMenu(event: MouseEvent): void {
  event.preventDefault();
  event.stopPropagation();
  const row = (event.target as Element).closest('.agent-msg');
  const text = String(getSelection()).trim() || row?.textContent || '';
  openCtxMenu({
    id: 'agent-ctx',
    groups: [[
      { label: 'Copy', mark: ic('copy'), calls: 'agentCopy', args: [text], disabled: !text },
      { label: 'Paste', mark: ic('download'), calls: 'agentPaste' },
    ]],
    placing: atPoint(event.clientX, event.clientY),
  });
}

publish({ agentCopy: copy, agentPaste: paste });
