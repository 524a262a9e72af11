/*
 * Turns a loosely written plan into a uniform one and hands it back with an order to stop.
 * proposePlan passes each raw step through stepOf, drops those without an action, and refuses a
 * plan that has no title or no step left. Nothing is run here: the waiting rests on the wording of
 * the note that the model reads.
 */
import { isDict, listOrEmpty, type Dict } from '../core/values.ts';
import { namesIn, wordsIn } from '../edits/reading.ts';

/** What the assistant is going to do, put to the user before any of it is done. It is kept nowhere but in what is said. */

export type PlanStep = {
  n: number;
  action: string;
  tool?: string;
  shots?: string[];
  model?: string;
  /**
   * Rounded, so 2.5 becomes 3; a number written as text is left out.
   */
  count?: number;
  paid?: true;
};

export type ProposedPlan = {
  plan: { title: string; steps: PlanStep[]; questions: string[] };
  awaitingApproval: true;
  note: string;
};

/**
 * A step that is no object is taken as its own action. Optional fields are omitted rather than set
 * to undefined, which keeps them out of key-by-key comparisons.
 */
function stepOf(written: unknown, index: number): PlanStep {
  const step = isDict(written) ? written : { action: written };
  const [tool, model] = [wordsIn(step, 'tool'), wordsIn(step, 'model')];
  const shots = namesIn(step, 'shots');
  return {
    n: index + 1,
    action: wordsIn(step, 'action'),
    ...(tool && { tool }),
    ...(shots.length && { shots }),
    ...(model && { model }),
    ...(Number.isFinite(step.count) && { count: Math.round(step.count as number) }),
    ...(step.paid === true && { paid: true }),
  };
}

export function proposePlan(input: Dict): ProposedPlan | { error: string } {
  const title = wordsIn(input, 'title');
  // Steps are numbered before the empty ones are dropped, so when the second of three has no
  // action the others keep 1 and 3.
  const steps = listOrEmpty(input.steps as unknown[]).map(stepOf).filter(({ action }) => action);
  if (!title || !steps.length) {
    return { error: 'A plan needs a `title` and at least one `step` (each step needs an `action`).' };
  }
  const questions = namesIn(input, 'questions');
  const paid = steps.filter((step) => step.paid).length;
  return {
    plan: { title, steps, questions },
    awaitingApproval: true,
    note:
      'PLAN RECORDED — now PRESENT it to the user as a short numbered list (the title, each step with its shot codes / ' +
      'counts, and any questions), then STOP and END YOUR TURN. Do NOT call any paid tool until the user approves or ' +
      'corrects the plan in their NEXT message. If they change anything, call propose_plan again with the revised plan.' +
      (questions.length ? ` You listed ${questions.length} open question(s) — ask them now, with the plan.` : '') +
      (paid ? ` ${paid} step(s) spend money; the user must see the plan before that.` : ''),
  };
}
