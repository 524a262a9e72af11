import { boardShots, shotPlaces, type ShotPlace } from '../boardOrder.ts';
import type { Project, Shot } from '../records.ts';
import { findAct, findLayer, findShot, noLayer } from './find.ts';
import { refuseNamesakes, shotFinder, shotNames, type ShotName } from '../shotNames.ts';
import { takeShots } from './taking.ts';
import { NO_PROJECT, said, saidList, titleOf, type SlotAnswer } from './texts.ts';

export type DeleteRequest = { shots?: unknown; confirmDeleteAll?: unknown };
export type Deleted = { deleted: (Pick<Shot, 'id'> & ShotName)[]; missing: string[]; remaining: number };

/** Deletes the shots found, and only those: an old file may hold others with the same id. */
export function applyDeleteShots(project: Project | null | undefined, request: DeleteRequest): SlotAnswer<Deleted> {
  if (!project) return NO_PROJECT;
  const references = saidList(request.shots);
  if (references.length === 0) return { error: 'Which shots? Pass `shots` with their codes.' };
  const places = shotPlaces(project);
  const unclear = refuseNamesakes(project, references);
  if (unclear) return { error: unclear };
  const named = references.map(shotFinder(project)).map(([shot]) => shot);
  const found = new Set(named.filter((shot) => shot !== undefined));
  const missing = references.filter((_, index) => !named[index]);
  if (found.size === 0) {
    return { error: `None of those shots exist: ${missing.join(', ')}. Call list_shots for the real codes.` };
  }

  const total = places.length;
  const mainLine = places.filter(({ li }) => li === 0);
  if (!request.confirmDeleteAll && total > 1 && found.size === total) {
    return {
      error: `That would delete every shot in the film (${total}). If that is really meant, pass confirmDeleteAll: true.`,
    };
  }
  if (!request.confirmDeleteAll && mainLine.length > 1 && mainLine.every(({ shot }) => found.has(shot))) {
    return {
      error: `That would delete every shot of the main line (${mainLine.length} of ${total}) — the film itself, leaving only inserts. If that is really meant, pass confirmDeleteAll: true.`,
    };
  }

  // Named as they were called until now.
  const nameOf = shotNames(project);
  takeShots(project, (shot) => found.has(shot));
  return {
    ok: true,
    deleted: [...found].map((shot) => ({ id: shot.id, ...nameOf(shot) })),
    missing,
    remaining: total - found.size,
  };
}

export type ReorderRequest = {
  shot?: unknown;
  after?: unknown;
  before?: unknown;
  order?: unknown;
  act?: unknown;
  layer?: unknown;
};
export type Moved = { moved: string; position: number; of: number; order: string[] };
export type Reordered = { reordered: number; trailing: number; order: string[] };

function codesOf(project: Project, shots: readonly Shot[]): string[] {
  const nameOf = shotNames(project);
  return shots.map((shot) => nameOf(shot).code);
}

function moveShot(project: Project, { shot, after, before }: ReorderRequest): SlotAnswer<Moved> {
  const unclear = refuseNamesakes(project, [shot, said(after) || before]);
  if (unclear) return { error: unclear };
  const place = findShot(project, shot);
  if (!place) return { error: `No shot "${said(shot)}" — call list_shots for the real codes.` };
  const behind = said(after) !== '';
  const reference = behind ? said(after) : said(before);
  if (!reference) return { error: "Where to? Pass `after` or `before` with another shot's code." };
  const target = findShot(project, reference);
  if (!target) return { error: `No shot "${reference}" to move it ${behind ? 'after' : 'before'}.` };
  if (target.shot === place.shot) return { error: 'A shot cannot be moved relative to itself.' };
  if (target.act !== place.act) {
    return { error: 'Those two shots are in different acts. Reordering only works inside one; the user can drag a shot to another act on the board.' };
  }
  if (target.layer !== place.layer) {
    return {
      error:
        'Those two shots are on different layers. Reordering only works inside one layer — moving a shot between the main line and an insert layer changes what it is.',
    };
  }
  const order = place.layer.shots.filter((other) => other !== place.shot);
  const index = order.indexOf(target.shot) + (behind ? 1 : 0);
  order.splice(index, 0, place.shot);
  place.layer.shots = order;
  return { ok: true, moved: shotNames(project)(place.shot).code, position: index + 1, of: order.length, order: codesOf(project, order) };
}

function reorderLayer(project: Project, request: ReorderRequest): SlotAnswer<Reordered> {
  const references = saidList(request.order);
  if (references.length === 0) {
    return { error: 'Nothing to reorder: pass `shot` + `after`/`before`, or a full `order` list.' };
  }
  const inAct = findAct(project, request.act);
  if (!inAct) return { error: `No act "${said(request.act)}" — this film has ${project.acts.length} act(s).` };
  const inLayer = findLayer(inAct.act, request.layer);
  if (!inLayer) return { error: noLayer(inAct.act, request.layer) };
  const { layer } = inLayer;
  const places = shotPlaces(project).filter((place) => place.layer === layer);
  if (places.length === 0) return { error: 'That layer has no shots.' };

  const unclear = refuseNamesakes(project, references, (shot) => places.some((place) => place.shot === shot));
  if (unclear) return { error: unclear };
  const find = shotFinder(project);
  const named = references.map((reference) => find(reference).flatMap((shot) => places.find((place) => place.shot === shot) ?? [])[0]);
  const unknown = references.filter((_, index) => !named[index]);
  if (unknown.length > 0) {
    return { error: `Not in that layer: ${unknown.join(', ')}. Call list_shots for the codes of this act.` };
  }
  const first = new Set(named.filter((place): place is ShotPlace => place !== undefined));
  layer.shots = [...new Set([...first, ...places])].map(({ shot }) => shot);
  return { ok: true, reordered: first.size, trailing: places.length - first.size, order: codesOf(project, layer.shots) };
}

/** Moves one shot, or brings the named ones to the front; always within one layer. */
export function applyReorderShots(
  project: Project | null | undefined,
  request: ReorderRequest,
): SlotAnswer<Moved | Reordered> {
  if (!project) return NO_PROJECT;
  return said(request.shot) ? moveShot(project, request) : reorderLayer(project, request);
}

export type Pruned = { removed: string[]; remaining: number; note?: string };

/** Removes the acts without a shot, but never all of them: a new shot needs an act to go to. */
export function applyPruneEmptyActs(project: Project | null | undefined): SlotAnswer<Pruned> {
  if (!project) return NO_PROJECT;
  const full = project.acts.filter((act) => boardShots({ acts: [act] }).length > 0);
  const empty = project.acts.filter((act) => !full.includes(act));
  if (empty.length === 0 || full.length === 0) {
    const note = empty.length === 0
      ? 'There is no empty act.'
      : 'All acts are empty, so the film stays as it is: a new shot needs an act to go to.';
    return { ok: true, removed: [], remaining: project.acts.length, note };
  }
  project.acts = full;
  return { ok: true, removed: empty.map((act) => titleOf(act) || '(untitled)'), remaining: full.length };
}
