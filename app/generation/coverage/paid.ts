import { asText, clampNumber, isDict, listOrEmpty, textOrEmpty, valueAt } from '../../core/values.ts';
import { forgetAside, keepAside, keptAside, printOf } from '../../files/keptAside.ts';
import { isPictureIn } from '../../files/mediaFile.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Project, Shot } from '../../project/records.ts';
import { readPlan, type CoveragePlan } from './plan.ts';

/** The finished angles of a shot's still, kept with their plan until they are in the film. */
export async function paidAngles(folder: string, film: Pick<Project, 'acts'>, { id, src }: Shot) {
  const aside = { folder, kind: 'angles', source: printOf(id), print: printOf(src) };
  const [kept] = await keptAside(aside);
  const finished = listOrEmpty(valueAt(kept, 'angles')).map((angle) => valueAt(angle, 'finished'));
  const pictures = finished.map((one) => textOrEmpty(valueAt(one, 'src')));
  // The studio may have ended between saving the film and removing the note.
  const isInFilm = boardShots(film).some((shot) => shot.src && pictures.includes(shot.src));
  const plan = isDict(kept) && !isInFilm ? readPlan(kept) : undefined;
  for (const [at, angle] of (plan?.angles ?? []).entries()) {
    const src = pictures[at]!;
    if (!(await isPictureIn(folder)(src))) continue;
    angle.finished = { src, label: asText(valueAt(finished[at], 'label')), cost: clampNumber(valueAt(finished[at], 'cost'), 0, Infinity, 0) };
  }
  return { plan, keep: ({ angles, voParts }: CoveragePlan) => keepAside(aside, [{ angles, voParts }]), forget: () => forgetAside(aside) };
}
