import { blocksOf, completedWorkNote, isFromUser, isToolPair, isToolUse, salvageFailedTurn, textBlock } from '../loop/history.ts';
import type { AgentMessage } from '../types.ts';

/** What becomes of a turn that did not end in words: what was done in it is remembered, so that it is not done again. */

const STOPPED =
  'HINWEIS: Der Zug wurde gestoppt, nachdem das letzte Werkzeug fertig war. Was in den Ergebnissen davor steht, ist bereits ausgeführt.';
const BROKEN_OFF =
  'HINWEIS: Der Zug ist mittendrin abgebrochen. Was in den Werkzeug-Ergebnissen davor steht, ist bereits ausgeführt — nicht ' +
  'wiederholen, sondern von dort weitermachen.';

const saying = (note: string): AgentMessage => ({ role: 'assistant', content: [textBlock(note)] });

/** Readies a conversation for its next message, wherever Stop or the end of the studio has left it. */
export function closeStoppedTurn(messages: AgentMessage[]): void {
  if (isToolPair(messages.at(-2), messages.at(-1))) {
    const start = Math.max(0, messages.findLastIndex(isFromUser));
    messages.push(saying(completedWorkNote(messages, start) || STOPPED));
    return;
  }
  const isOpen = (last: AgentMessage | undefined): boolean => last !== undefined && (last.role === 'user' || blocksOf(last).some(isToolUse));
  while (isOpen(messages.at(-1))) messages.pop();
}

/** Keeps what a failed turn has done, and answers the note on it; without any, the turn leaves no trace. */
export function closeFailedTurn(messages: AgentMessage[], start: number): string {
  const kept = salvageFailedTurn(messages, start);
  const note = kept.length > start ? completedWorkNote(kept, start) || BROKEN_OFF : '';
  messages.splice(kept.length);
  if (note) messages.push(saying(note));
  return note;
}
