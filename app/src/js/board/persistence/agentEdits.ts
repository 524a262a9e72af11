import { board } from '../state.ts';
import { mergeFromDisk } from './disk.ts';
import { save, tellNotRefreshed } from './saving.ts';

/** From here on the assistant may write the film at any time. */
export function beginAgentEdits(): void {
  board.agentInFlight = true;
}

let finishing: Promise<void> | undefined;

async function finish(): Promise<void> {
  const merged = await mergeFromDisk();
  if (!merged.ok) tellNotRefreshed(merged.error);
  board.agentInFlight = false;
  await save(true);
}

/** Told twice at the end of a turn: by its last event and by its answer. */
export function finishAgentEdits(): Promise<void> {
  finishing ??= finish().finally(() => (finishing = undefined));
  return finishing;
}
