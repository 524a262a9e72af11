import { namesApart } from '../../core/fileNames.ts';
import { listOrEmpty, oneLine } from '../../core/values.ts';
import type { Act, Loose } from '../../project/records.ts';

/** The parts of a long script are read one by one, and an act may begin in one and end in a later one. */

type LooseAct = Loose<Act>;

const NUMBERED = /^((?:act|akt) )(\d+)\b/i;
/** As the subtitle of an act begins: "Sc. 3" or "Sc. 3–7". */
const SCENES = /^(sc\. ?)(\d+)(?:[–-](\d+))?/i;

const titleOf = ({ title }: LooseAct): string => oneLine(title);

/** What an act is known by: "ACT 2". The words behind it are worded anew in every answer. */
const markOf = (act: LooseAct): string => titleOf(act).split(/ [—–-] |: /)[0]!.toLowerCase();

const numberOf = (act: LooseAct): number => Number(NUMBERED.exec(titleOf(act))?.[2] ?? 0);

/** The subtitle of an act whose scenes go on up to the last one that the next subtitle names. */
function spanned(subtitle: string, next: string): string {
  const [begun, more] = [SCENES.exec(subtitle), SCENES.exec(next)];
  const last = more?.[3] ?? more?.[2];
  return begun && last && last !== begun[2] ? subtitle.replace(SCENES, `$1$2–${last}`) : subtitle;
}

const codesOf = ({ layers }: LooseAct): string[] =>
  listOrEmpty(layers).flatMap((layer) => listOrEmpty(layer?.shots).flatMap((shot) => shot?.code || []));

/** Inserts name the shot they follow by its code, so an act gives each code to one shot only. */
function layersOf(act: LooseAct, taken: readonly string[]) {
  const renamed = namesApart(taken, codesOf(act));
  const rename = (name: string): string => renamed.get(name) ?? name;
  return listOrEmpty(act.layers).map((layer) => ({
    ...layer,
    shots: listOrEmpty(layer?.shots).map((shot) => ({
      ...shot,
      ...(shot?.code && { code: rename(shot.code) }),
      ...(shot?.insertAfter && { insertAfter: rename(shot.insertAfter) }),
    })),
  }));
}

function continued(act: LooseAct, more: LooseAct): LooseAct {
  const layers = listOrEmpty(act.layers).map((layer) => ({ ...layer, shots: [...listOrEmpty(layer?.shots)] }));
  for (const layer of layersOf(more, codesOf(act))) {
    const same = layers.find(({ lt }) => lt === layer.lt);
    if (same) same.shots.push(...layer.shots);
    else layers.push(layer);
  }
  return { ...act, ...(act.subtitle && { subtitle: spanned(act.subtitle, more.subtitle ?? '') }), layers };
}

/** New acts that are counted from 1 again are counted on from those before them. */
export function countActsOn<Given extends object>(before: readonly object[], next: readonly Given[]): Given[] {
  const last = Math.max(0, ...before.map(numberOf));
  const first = next.map(numberOf).find((number) => number > 0) ?? last + 1;
  const shift = Math.max(0, last + 1 - first);
  return next.map((act) =>
    shift && numberOf(act) ? { ...act, title: titleOf(act).replace(NUMBERED, `$1${numberOf(act) + shift}`) } : act,
  );
}

/** The acts so far with those of the next part; one that merely goes on there stays one act. */
export function joinActs<Given extends object>(acts: readonly Given[], next: readonly Given[]): Given[] {
  const [last, first] = [acts.at(-1), next[0]];
  if (!last || !first || !markOf(first) || markOf(first) !== markOf(last)) return [...acts, ...countActsOn(acts, next)];
  return [...acts.slice(0, -1), continued(last, first) as Given, ...countActsOn(acts, next.slice(1))];
}
