import { refuse, type Refusal } from '../../../../core/answers.ts';
import { uid } from '../../../../core/ids.ts';
import { shotPlaces, type ShotPlace } from '../../../../project/boardOrder.ts';
import type { Act, Layer, Project } from '../../../../project/records.ts';
import { takeShots } from '../../../../project/shotSlots/taking.ts';

/** How shots change places on the wall. A shot of the main line takes the inserts that hang on it along. */

type Film = Pick<Project, 'acts'>;
type Ids = ReadonlySet<string>;

const GONE = 'Die gewählten Shots stehen nicht mehr im Film.';
const TARGET_GONE = 'Der Zielshot steht nicht mehr im Film.';
const NO_INSERT = 'Unter den gewählten Shots ist kein Insert — Hauptshots haben keinen Anker.';

const isInsert = ({ li }: ShotPlace): boolean => li > 0;

/** The layer for inserts of another act that is called like this one. */
function layerLike({ layers }: Act, { shots: _, ...like }: Layer): Layer {
  const found = layers.slice(1).find(({ lt }) => lt === like.lt);
  if (found) return found;
  const made = { ...like, id: uid(), shots: [] };
  layers.push(made);
  return made;
}

/** Puts inserts at the end of their layer, or of the like one of the act they go to. */
function settle(film: Film, places: readonly ShotPlace[], target: Act): void {
  const taken = new Set(places.map(({ shot }) => shot));
  takeShots(film, (shot) => taken.has(shot));
  for (const { shot, layer, act } of places) (act === target ? layer : layerLike(target, layer)).shots.push(shot);
}

/** Puts shots of the main line right behind another, in the order of the board, and hangs inserts on it. */
export function moveBehind(film: Film, ids: Ids, targetId: string): Refusal | void {
  const places = shotPlaces(film);
  const chosen = places.filter(({ shot }) => ids.has(shot.id));
  if (!chosen.length) return refuse(GONE);
  const target = places.find((place) => place.shot.id === targetId && !isInsert(place));
  if (!target || ids.has(targetId)) return refuse(TARGET_GONE);

  const main = chosen.filter((place) => !isInsert(place)).map(({ shot }) => shot);
  const leaving = new Set(chosen.filter((place) => !isInsert(place) && place.act !== target.act).map(({ shot }) => shot.id));
  const inserts = chosen.filter(isInsert);
  for (const { shot } of inserts) shot.insertAfter = targetId;
  const coming = places.filter((place) => isInsert(place) && !ids.has(place.shot.id) && leaving.has(place.shot.insertAfter ?? ''));
  settle(film, [...inserts, ...coming], target.act);

  takeShots(film, (shot) => main.includes(shot));
  const { shots } = target.layer;
  shots.splice(shots.indexOf(target.shot) + 1, 0, ...main);
}

/** Hangs the inserts among the shots on another shot of the main line; answers how many. */
export function hangOn(film: Film, ids: Ids, targetId: string): number | Refusal {
  const places = shotPlaces(film);
  const target = places.find((place) => place.shot.id === targetId && !isInsert(place));
  if (!target) return refuse(TARGET_GONE);
  const inserts = places.filter((place) => isInsert(place) && ids.has(place.shot.id));
  if (!inserts.length) return refuse(NO_INSERT);
  for (const { shot } of inserts) shot.insertAfter = targetId;
  settle(film, inserts.filter(({ act }) => act !== target.act), target.act);
  return inserts.length;
}
