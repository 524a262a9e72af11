import { answering, isRefusal, type Refusal } from '../../../../core/answers.ts';
import { takeBought } from '../../../../generation/shotGen/history.ts';
import { placeOfShot } from '../../../../project/boardOrder.ts';
import { revive, snapshot } from '../../../../project/snapshot.ts';
import type { OpenProject } from '../../../../project/types.ts';
import { api } from '../../common/api.ts';
import type { Asked } from '../../common/film/asked.ts';
import { bringingIn } from '../../common/film/changedShots.ts';
import { withChange } from '../../common/film/withChange.ts';
import { publish } from '../../common/operations.ts';
import { filmForgotten, reloadShots } from '../film.ts';
import { S } from '../state.ts';
import { T } from '../texts/index.ts';
import { isBusy, toast, whileBusy } from '../work.ts';
import { settled, writeFilm, type Change, type Written } from './writeFilm.ts';

/** What the user did to the film, step by step, and the way back. */

const MOST_STEPS = 25;

type Step = Pick<Written, 'before' | 'after'> & { action: string };

const past: Step[] = [];
const future: Step[] = [];

function reset(): void {
  past.length = 0;
  future.length = 0;
}

/** Whatever is done anew ends the way forward. */
function remember(step: Step): void {
  if (step.before === step.after) return;
  future.length = 0;
  past.push(step);
  if (past.length > MOST_STEPS) past.shift();
}

/**
 * Changes the film and tells the user if that fails; answers whether the file holds the change. Without an action it is
 * none that anybody would take back, such as how the film is looked at.
 */
export async function changeFilm(action: string, change: Change): Promise<boolean> {
  const written = await writeFilm(change);
  if (!written.ok) {
    // Whoever asked ends its work first, which takes the last notice away.
    setTimeout(toast, 0, written.error);
    return false;
  }
  const { before, after } = written;
  if (action) remember({ action, before, after });
  return true;
}

/**
 * For what the main process writes into the film for the user: it comes onto the desk, and is one step. Others may have
 * written meanwhile, so `asked` tells what of the film is meant.
 */
export async function writeThroughMain<T extends object>(action: string, asked: Asked, ask: () => Promise<T>): Promise<T | Refusal> {
  const before = S.project && snapshot(S.project);
  const answer = await answering(ask);
  await reloadShots();
  if (isRefusal(answer) || !before || !S.project) return answer;
  const after = snapshot(S.project, before);
  remember({ action, before: asked(after, before, JSON.stringify(answer)), after });
  return answer;
}

/** The film as it is now, and not as it was then: others may have worked on it since. */
const changeBetween =
  (from: OpenProject, to: OpenProject): Change =>
  (film) => {
    const now = snapshot(film);
    const changed = withChange(now, from, to);
    // The shape is stored with how the film is looked at, and is more than that: pictures are bought in it.
    const aspect = now.workspace.aspect === from.workspace.aspect ? to.workspace.aspect : now.workspace.aspect;
    return revive(snapshot({ ...changed, workspace: { ...changed.workspace, aspect } }, changed), now, film);
  };

type Direction = { from: Step[]; to: Step[]; none: string; doing: string; sign: string; states(step: Step): [OpenProject, OpenProject] };

const BACK: Direction = {
  from: past, to: future, none: 'Nichts zum Rückgängigmachen.', doing: 'Mache rückgängig …', sign: '↶',
  states: ({ before, after }) => [after, before],
};
const FORWARD: Direction = {
  from: future, to: past, none: 'Nichts zum Wiederholen.', doing: 'Wiederhole …', sign: '↷',
  states: ({ before, after }) => [before, after],
};

async function go({ from, to, none, doing, sign, states }: Direction): Promise<void> {
  const step = from.at(-1);
  if (!step) return toast(none);
  if (isBusy()) return;
  const written = await whileBusy(doing, () => writeFilm(changeBetween(...states(step))));
  if (!written.ok) {
    if (written.because === 'elsewhere') reset();
    const words = { unreadable: 'Projektdatei konnte nicht gelesen werden.', elsewhere: 'Rückgängig gehört zu einem anderen Projekt.' };
    return toast(written.because ? words[written.because] : written.error);
  }
  from.pop();
  to.push(step);
  const action = T(step.action);
  toast(written.after === written.before ? `„${action}“ bleibt: andere haben dasselbe seither geändert.` : `${sign} ${action}`);
}

export const doUndo = (): Promise<void> => go(BACK);
export const doRedo = (): Promise<void> => go(FORWARD);

filmForgotten.follow(reset);

/** What an agent has paid for and found its shot deleted comes back with it. */
api.onBoughtForGone(async ({ shotId, bought }) => {
  const steps = [...past, ...future];
  const was = steps.flatMap(({ before, after }) => [before, after]).map((film) => placeOfShot(film, shotId)?.shot).findLast(Boolean);
  if (!was) return;
  const now = structuredClone(was);
  takeBought(now, bought);
  const changed = bringingIn<OpenProject>(new Map([[shotId, { was, now }]]));
  for (const step of steps) Object.assign(step, { before: changed(step.before), after: changed(step.after) });
  // It may be on its way back already.
  await settled();
  await changeFilm('', (film) => {
    const shot = placeOfShot(film, shotId)?.shot;
    if (shot && !JSON.stringify(shot).includes(bought.path)) takeBought(shot, bought);
  });
});

publish({ createUndo: doUndo, createRedo: doRedo });
