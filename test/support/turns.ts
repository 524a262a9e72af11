/*
 * Builds an assistant turn that records the events it emits and can be stopped by the test. An
 * empty folder name gives a turn without a project; otherwise the project is loaded from that
 * folder first.
 */
import { loadProject } from '../../app/project/projectFile/index.ts';
import type { AgentEvent, Turn, TurnContext } from '../../app/agent/types.ts';
import { given } from './edits.ts';

export type TestTurn = Turn & { events: AgentEvent[]; stop(): void };

/** A turn of the assistant in a film, for trying its tools one by one. */
export async function testTurn(folder: string, more: Partial<TurnContext> = {}): Promise<TestTurn> {
  const stopping = new AbortController();
  const events: AgentEvent[] = [];
  return {
    ctx: { ...given(), proj: folder ? await loadProject(folder) : null, folder, projectBrief: '', ...more },
    conversation: { folder, messages: [], foreign: [], spent: 0, refusals: new Map(), attachments: [], picked: new Set() },
    provider: 'anthropic',
    signal: stopping.signal,
    made: 0,
    emit: (event) => void events.push(event),
    events,
    // Aborts the signal handed out above, with this text as its reason.
    stop: () => stopping.abort('stopped by user'),
  };
}
