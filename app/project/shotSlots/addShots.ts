import { ID_OK } from '../../core/ids.ts';
import { cutText, isDict, listOrEmpty, oneLine, readNumber, type Dict } from '../../core/values.ts';
import { boardShots, type ShotPlace } from '../boardOrder.ts';
import { codesApart } from '../codesApart.ts';
import { secondsFrom, SHOT_LIMITS } from '../normalForm/shotLimits.ts';
import type { Layer, Project, Shot } from '../records.ts';
import { refuseNamesakes } from '../shotNames.ts';
import { findAct, findLayer, findShot, noLayer } from './find.ts';
import { actLabel, layerLabel, NO_PROJECT, said, textOf, type SlotAnswer, type SlotRefusal } from './texts.ts';

const MOST_AT_ONCE = 200;

export type AddRequest = { shots?: unknown; count?: unknown; after?: unknown; act?: unknown; layer?: unknown };
export type Added = {
  added: Pick<Shot, 'id' | 'code' | 'duration'>[];
  act: string;
  layer: string;
  /** Index in the layer of the first new shot. */
  at: number;
  created?: 'act' | 'layer';
  anchorIgnored?: string;
  note?: string;
};

const forwardSlashes = (value: unknown): string => said(value).replaceAll('\\', '/');

/** What a shot gets that is made for a picture copied into the project's `imports/`. */
function importedPicture(spec: Dict): Partial<Shot> {
  const src = forwardSlashes(spec.src);
  if (!/^imports\/[^/]/.test(src) || src.split('/').includes('..')) return {};
  const references = listOrEmpty(spec.references).map(forwardSlashes).filter((path) => path === src);
  const note = isDict(spec.refNotes) ? cutText(said(spec.refNotes[src]), SHOT_LIMITS.refNote) : '';
  return {
    src,
    status: 'wip',
    model: said(spec.model) || 'IMPORT',
    ...(references.length > 0 && { references }),
    ...(references.length > 0 && note && { refNotes: { [src]: note } }),
    ...(spec.compositionLock === true && { compositionLock: true }),
  };
}

/** A shot for a picture that does not exist yet; a bare text is its code. */
export function makeShot(spec: unknown, newId: () => string): { shot: Shot } | (SlotRefusal & { shot?: undefined }) {
  const wanted: Dict = isDict(spec) ? spec : { code: spec };
  const id = said(wanted.id) || newId();
  if (!ID_OK.test(id)) {
    return {
      error: `Bad shot id "${id}" — only letters, digits, _ and - (anything else is silently regenerated on load and would break insert anchors).`,
    };
  }
  const title = oneLine(said(wanted.title), SHOT_LIMITS.title);
  const characters = listOrEmpty(wanted.characters).filter(Boolean).map(textOf);
  const shot = {
    id,
    type: 'main',
    code: said(wanted.code) || 'NEW SHOT',
    desc: said(wanted.desc),
    model: '—',
    status: 'missing',
    duration: secondsFrom(wanted.duration),
    src: '',
    video: '',
    notes: '',
    audio: '',
    vo: '',
    voSpeaker: '',
    cameraType: said(wanted.cameraType),
    insertAfter: '',
    characters,
    ...(title && { title }),
    ...importedPicture(wanted),
    // A hand-picked cast must outlast the filter that drops people the text does not mention.
    ...(characters.length > 0 && { castLocked: true }),
  };
  // The lists a shot starts without are put in by the next load.
  return { shot: shot as Partial<Shot> as Shot };
}

const newLayer = (newId: () => string): Layer => ({
  id: newId(), lt: 'A', title: 'LAYER A', name: '', note: '', shots: [],
});

function wantedSpecs({ shots, count }: AddRequest): unknown[] {
  const specs = listOrEmpty(shots).filter(Boolean);
  if (specs.length > 0) return specs;
  const length = Math.min(MOST_AT_ONCE, Math.trunc(readNumber(count)));
  return length > 0 ? Array.from({ length }, () => ({})) : [];
}

type Place = Omit<ShotPlace, 'shot'> & { created?: 'act' | 'layer' };

/** Where new shots go; a film without a place for them gets one. */
function choosePlace(
  project: Project,
  request: AddRequest,
  anchor: ShotPlace | undefined,
  newId: () => string,
): Place | SlotRefusal {
  const actName = said(request.act);
  const layerName = said(request.layer);
  let created: Place['created'];
  if (project.acts.length === 0) {
    created = 'act';
    const layers = [newLayer(newId)];
    project.acts.push({ id: newId(), title: actName || 'STORYBOARD', subtitle: '', collapsed: false, layers });
  }
  const inAct = (!actName && anchor) || findAct(project, created ? '' : actName);
  if (!inAct) return { error: `No act "${actName}" — this film has ${project.acts.length} act(s).` };
  const { act, ai } = inAct;
  if (!layerName && act.layers.length === 0) {
    created = 'layer';
    act.layers.push(newLayer(newId));
  }
  const inLayer = !layerName && anchor?.act === act ? anchor : findLayer(act, layerName);
  if (!inLayer) return { error: noLayer(act, layerName) };
  return { act, ai, layer: inLayer.layer, li: inLayer.li, created };
}

/** The main-line shot that inserts added beside an anchor play behind. */
function insertAnchor({ act, li }: Place, anchor: ShotPlace | undefined): string {
  if (li === 0 || anchor?.act !== act) return '';
  return anchor.li === 0 ? anchor.shot.id : said(anchor.shot.insertAfter);
}

/** Makes the shots and names them apart from those the film has. */
function makeShots(project: Project, specs: unknown[], newId: () => string): Shot[] | SlotRefusal {
  const existing = boardShots(project);
  const ids = new Set(existing.map(({ id }) => id));
  const shots: Shot[] = [];
  for (const spec of specs) {
    const made = makeShot(spec, newId);
    if (!made.shot) return made;
    const { shot } = made;
    if (ids.has(shot.id)) {
      return { error: `A shot with the id "${shot.id}" already exists. Leave the id out and one will be made.` };
    }
    ids.add(shot.id);
    shots.push(shot);
  }
  codesApart(shots, existing);
  return shots;
}

/** Adds empty shots behind a shot, or at the end of a layer. */
export function applyAddShots(
  project: Project | null | undefined,
  request: AddRequest,
  newId: () => string,
): SlotAnswer<Added> {
  if (!project) return NO_PROJECT;
  const specs = wantedSpecs(request);
  if (specs.length === 0) {
    return { error: 'Nothing to add: pass `shots` (a list of shots to create) or `count`.' };
  }
  if (specs.length > MOST_AT_ONCE) return { error: 'That is more than 200 shots in one go — split it up.' };

  const after = said(request.after);
  const unclear = refuseNamesakes(project, [after]);
  if (unclear) return { error: unclear };
  const anchor = findShot(project, after);
  if (after && !anchor) return { error: `No shot "${after}" — call list_shots for the real codes.` };
  const place = choosePlace(project, request, anchor, newId);
  if ('error' in place) return place;
  const shots = makeShots(project, specs, newId);
  if ('error' in shots) return shots;

  const { act, ai, layer, li, created } = place;
  const insertAfter = insertAnchor(place, anchor);
  for (const shot of shots) shot.insertAfter = insertAfter;
  const behindAnchor = anchor?.layer === layer;
  const at = behindAnchor ? layer.shots.indexOf(anchor.shot) + 1 : layer.shots.length;
  layer.shots.splice(at, 0, ...shots);

  const label = layerLabel(layer, li);
  return {
    ok: true,
    added: shots.map(({ id, code, duration }) => ({ id, code, duration })),
    act: actLabel(act, ai),
    layer: label,
    at,
    ...(created && { created }),
    ...(anchor && !behindAnchor && !insertAfter && {
      anchorIgnored: after,
      note: `Placed at the end of ${label} — "${after}" is not in that layer, so it could not be used as the position.`,
    }),
  };
}
