import { publish } from '../common/operations.ts';
import { filmKnown } from './film.ts';
import { render } from './render.ts';
import { hasProject, S, type Step } from './state.ts';
import { toast } from './work.ts';

const within = (value: number, last: number): number => Math.min(last, Math.max(0, Math.trunc(value)));

export function selShot(index: number): void {
  if (!S.shots.length) return;
  S.sel = within(index, S.shots.length - 1);
  render();
}

export const stepShot = (by: number): void => selShot(S.sel + by);

export function setStep(step: number): void {
  if (!hasProject()) return toast('Erst einen Film öffnen oder anlegen.');
  S.step = within(step, 3) as Step;
  render();
}

publish({ selShot, stepShot, setStep: (step: number) => filmKnown.then(() => setStep(step)), selFirst: () => selShot(0), selLast: () => selShot(S.shots.length - 1) });
