import { messageOf } from '../../core/answers.ts';
import type { Dict } from '../../core/values.ts';
import type { Asked, Edit } from '../../edits/types.ts';
import { NO_PROJECT } from '../../edits/views/index.ts';
import { changeProject, loadProject, normalizeProject, revisionNow } from '../../project/projectFile/index.ts';
import type { LoadedProject } from '../../project/records.ts';
import type { AgentEvent, ToolResult, Turn } from '../types.ts';
import type { FreeTool } from './tool.ts';

/** Changes the film of a turn, as it is on disk by now; what comes after in the same turn sees it changed. */
export async function changeFilm<Done extends object>({ ctx }: Turn, input: Dict, edit: Edit<Done>): Promise<Asked<Done>> {
  if (!ctx.folder) return { error: NO_PROJECT };
  let film: LoadedProject | undefined;
  try {
    const answer = await changeProject(ctx.folder, (project) => {
      film = project;
      return edit(project, input, ctx);
    });
    // As a load would give it, without the load.
    if (film && answer.error === undefined) ctx.proj = Object.assign(normalizeProject(film), { _rev: film._rev });
    return answer;
  } catch (error) {
    return { error: `Could not ${film ? 'save' : 'load'} the project: ${messageOf(error)}` };
  }
}

/** After a change that was not made here, what comes later in the same turn sees the film as it is by now. */
export async function lookAgain({ ctx }: Turn): Promise<void> {
  ctx.proj = await loadProject(ctx.folder).catch(() => ctx.proj);
}

/** The user goes on with the film while a turn runs, and so may others: each tool meets it as it is by then. */
export async function catchUp(turn: Turn): Promise<void> {
  const { folder, proj } = turn.ctx;
  if (!folder) return;
  // A film that can't be reached just now is said to be that by whoever changes it.
  const { rev } = await revisionNow(folder).catch(() => ({ rev: proj?._rev }));
  if (!proj || rev !== proj._rev) await lookAgain(turn);
}

/** The whole board is drawn anew: its order, its numbers or what holds for all of it may have changed. */
export const FILM_CHANGED: AgentEvent = Object.freeze({ type: 'project-changed' });
export const assetsChanged = (kind: string, shotIds?: string[]): AgentEvent => ({ type: 'assets-changed', kind, ...(shotIds && { shotIds }) });

type Telling<Done> = {
  event?: AgentEvent | ((done: Done) => AgentEvent);
  /** What the model reads; without it, all that the edit answers. */
  tell?: (done: Done, turn: Turn) => ToolResult;
};

const all = (done: object): ToolResult => ({ ...done });

/** A tool that does to the film what everybody may ask for, and says so to the page and to the model. */
export const editTool =
  <Done extends object>(edit: Edit<Done>, { event = FILM_CHANGED, tell = all }: Telling<Done> = {}): FreeTool =>
  async (input, turn) => {
    const answer = await changeFilm(turn, input, edit);
    if (answer.error !== undefined) return answer;
    const done = answer as Done;
    turn.emit(typeof event === 'function' ? event(done) : event);
    return tell(done, turn);
  };
