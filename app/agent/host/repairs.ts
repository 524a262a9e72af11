import { blocksOf, completedWorkNote, isFromUser, isToolPair, isToolUse, salvageFailedTurn, textBlock } from '../loop/history.ts';
import type { AgentMessage } from '../types.ts';

/** What becomes of a turn that did not end in words: what was done in it is remembered, so that it is not done again. */

const STOPPED =
  'HINWEIS: Der Zug wurde gestoppt, nachdem das letzte Werkzeug fertig war. Was in den Ergebnissen davor steht, ist bereits ausgeführt.';
const BROKEN_OFF =
  'HINWEIS: Der Zug ist mittendrin abgebrochen. Was in den Werkzeug-Ergebnissen davor steht, ist bereits ausgeführt — nicht ' +
  'wiederholen, sondern von dort weitermachen.';
const CUT_SHORT =
  'HINWEIS: Das Studio wurde mitten in diesem Werkzeug beendet. Ein Teil der Arbeit kann schon getan und BEZAHLT sein — sieh erst nach, ' +
  'was da ist, bevor du etwas noch einmal machst.';
const UNANSWERED = JSON.stringify({ error: 'The studio was closed while this tool ran. Part of its work may be done.' });

const saying = (note: string): AgentMessage => ({ role: 'assistant', content: [textBlock(note)] });

/** Readies a conversation for its next message, wherever Stop or the end of the studio has left it. */
export function closeStoppedTurn(messages: AgentMessage[]): void {
  const last = messages.at(-1);
  const unanswered = last?.role === 'assistant' ? blocksOf(last).filter(isToolUse) : [];
  if (unanswered.length) {
    messages.push({ role: 'user', content: unanswered.map(({ id }) => ({ type: 'tool_result', tool_use_id: id, content: UNANSWERED })) });
  }
  if (isToolPair(messages.at(-2), messages.at(-1))) {
    const start = Math.max(0, messages.findLastIndex(isFromUser));
    const done = completedWorkNote(messages, start);
    messages.push(saying(unanswered.length ? `${CUT_SHORT} ${done}`.trim() : done || STOPPED));
  }
  while (messages.at(-1)?.role === 'user') messages.pop();
}

/** Keeps what a failed turn has done, and answers the note on it; without any, the turn leaves no trace. */
export function closeFailedTurn(messages: AgentMessage[], start: number): string {
  const kept = salvageFailedTurn(messages, start);
  const note = kept.length > start ? completedWorkNote(kept, start) || BROKEN_OFF : '';
  messages.splice(kept.length);
  if (note) messages.push(saying(note));
  return note;
}
