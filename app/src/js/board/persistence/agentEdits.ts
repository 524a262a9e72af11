import { toast } from '../../common/toast.ts';
import { board } from '../state.ts';
import { mergeFromDisk } from './disk.ts';
import { save } from './saving.ts';

/** From here on the assistant may write the film at any time, and the board's own changes wait. */
export function beginAgentEdits(): void {
  board.agentInFlight = true;
}

let finishing: Promise<void> | undefined;

async function finish(): Promise<void> {
  const merged = await mergeFromDisk();
  if (!merged.ok) toast('⚠ Could not refresh the project. Your edits remain on screen.');
  board.agentInFlight = false;
  await save(true);
}

/** Told twice at the end of a turn: by its last event and by its answer. */
export function finishAgentEdits(): Promise<void> {
  finishing ??= finish().finally(() => (finishing = undefined));
  return finishing;
}
