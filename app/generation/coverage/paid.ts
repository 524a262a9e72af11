import { asText, clampNumber, isDict, listOrEmpty, textOrEmpty, valueAt } from '../../core/values.ts';
import { forgetAside, keepAside, keptAside, printOf } from '../../files/keptAside.ts';
import { isPictureIn } from '../../files/mediaFile.ts';
import type { Shot } from '../../project/records.ts';
import { readPlan, type CoveragePlan } from './plan.ts';

/** The finished angles of a shot's still, kept with their plan until they are in the film. */
export async function paidAngles(folder: string, { id, src }: Shot) {
  const aside = { folder, kind: 'angles', source: printOf(id), print: printOf(src) };
  const [kept] = await keptAside(aside);
  const plan = isDict(kept) ? readPlan(kept) : undefined;
  for (const [at, angle] of (plan?.angles ?? []).entries()) {
    const finished = valueAt(listOrEmpty(valueAt(kept, 'angles'))[at], 'finished');
    const picture = textOrEmpty(valueAt(finished, 'src'));
    if (!(await isPictureIn(folder)(picture))) continue;
    angle.finished = { src: picture, label: asText(valueAt(finished, 'label')), cost: clampNumber(valueAt(finished, 'cost'), 0, Infinity, 0) };
  }
  return { plan, keep: ({ angles, voParts }: CoveragePlan) => keepAside(aside, [{ angles, voParts }]), forget: () => forgetAside(aside) };
}
