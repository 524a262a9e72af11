/*
 * Turns the open stage into the scene record kept for a shot, and such a record back into things
 * on the stage. `restoreScene` marks the stage as broken when loading fails; `saveScene` waits for
 * the restoring to settle, asks before it overwrites a broken file, and then writes. Things that
 * can't be made again stay on the stage as placeholders holding their old record, so a save
 * doesn't drop them. After waits `stage` is compared with `mine`, because the editor may have been
 * closed or show another shot.
 */
import { Group } from 'three';
import { answering, messageOf } from '../../../../core/answers.ts';
import type { Dict } from '../../../../core/values.ts';
import { api } from '../../common/api.ts';
import { byId } from '../../common/elements.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { free } from './freeing.ts';
import { readScene, readThing, type Pose, type SceneFile, type Triple } from './sceneFile.ts';
import { add, lens, poseChanged, stage, wear, type Stage, type Thing } from './stage.ts';
import { make } from './things.ts';

const LONG_NOTICE_MS = 12_000;

type Place = Pick<Thing['node'], 'position' | 'rotation'>;

/**
 * The array of an Euler ends with its order, as in [0, 1.5, 0, 'XYZ']; only the three angles are
 * kept.
 */
const placeOf = ({ position, rotation }: Place) => ({
  position: position.toArray(),
  rotation: rotation.toArray().slice(0, 3) as Triple,
});

function recordOf({ id, origin, label, node, lamp, lost }: Thing): SceneFile['objects'][number] {
  const pose: Pose = { ...placeOf(node), scale: node.scale.toArray() };
  // A placeholder can be moved, so its present pose replaces the one in the old record. A record
  // that `readThing` can't read never gave a pose, and is written back untouched.
  if (lost) return readThing(lost) ? { ...lost, ...pose } : lost;
  const light = lamp && { type: lamp.type, color: lamp.color, intensity: lamp.intensity };
  return { id, libRef: origin, label, ...pose, light };
}

function sceneOf({ world, view, orbit, things }: Stage): SceneFile {
  return {
    version: 1,
    cam: { preset: lens.body, focal: lens.focal, ...placeOf(world.camera) },
    director: { position: view.director.position.toArray(), target: orbit.target.toArray() },
    objects: things.map(recordOf),
  };
}

function pose({ node }: Thing, { position, rotation, scale }: Pose): void {
  node.position.set(...position);
  node.rotation.set(...rotation);
  node.scale.set(...scale);
}

/** Brings back one thing; what can't be made keeps its record and its place in the list. */
async function bringBack(record: Dict): Promise<Thing> {
  const known = readThing(record);
  try {
    // `make` answers nothing for an unknown built-in id and throws when a model can't be loaded;
    // both end in the placeholder below.
    const thing = known && (await make(known.libRef, known.light));
    if (thing) {
      pose(thing, known);
      return { ...thing, id: known.id || thing.id, label: known.label ?? thing.label };
    }
  } catch (error) {
    console.warn('GLB restore fail:', messageOf(error));
  }
  const lost: Thing = { id: '', node: new Group(), label: `⚠ ${known?.label ?? known?.libRef.id ?? 'Unknown'}`, lost: record };
  if (known) pose(lost, known);
  return lost;
}

async function restore(mine: Stage): Promise<void> {
  const data = await api.loadScene(mine.shotId);
  // With null the stage keeps its starting view and the lens that was used last.
  if (data === null || stage !== mine) return;
  const { cam, director, objects } = readScene(data);
  const { world, view, orbit } = mine;
  if (cam) {
    wear(cam.lens);
    world.camera.position.set(...cam.position);
    world.camera.rotation.set(...cam.rotation);
    world.followCamera();
    poseChanged.tell();
  }
  if (director) {
    view.director.position.set(...director.position);
    orbit.target.set(...director.target);
    orbit.update();
  }
  const lost: string[] = [];
  for (const record of objects) {
    // One after the other, so that the things keep the order they have in the file.
    const thing = await bringBack(record);
    // It was not added yet, so closing its stage could not free it.
    if (stage !== mine) return free(thing.node);
    add(thing);
    if (thing.lost) lost.push(thing.label!);
  }
  if (lost.length) toast(`Not found in the 3D library:\n${lost.join('\n')}\nThe saved scene keeps them.`, LONG_NOTICE_MS);
}

const BROKEN =
  'SCENE FILE COULD NOT BE READ — showing an empty scene. Saving is blocked so the file on disk stays repairable.';

export async function restoreScene(mine: Stage): Promise<void> {
  const notice = byId('scn-loading');
  notice.hidden = false;
  try {
    await restore(mine);
  } catch (error) {
    if (stage !== mine) return;
    mine.isBroken = true;
    console.error('[scene3d] scene load failed:', error);
    toast(`${BROKEN} (${messageOf(error)})`, LONG_NOTICE_MS);
  } finally {
    // While a newer stage is open, the notice is left to that one.
    if (!stage || stage === mine) notice.hidden = true;
  }
}

const mayOverwrite = (): Promise<boolean> =>
  ask({
    title: 'Overwrite anyway?',
    message:
      'The saved scene file for this shot could not be read, so the editor is showing an EMPTY scene.\n\n' +
      'Saving now overwrites that file and destroys whatever is still in it.',
    yes: 'OVERWRITE',
    danger: true,
  });

/** Answers whether all of the scene is on disk, and still open. */
export async function saveScene(mine: Stage): Promise<boolean> {
  // Half a scene would take the place of the whole one.
  await mine.restored;
  if (stage !== mine) return false;
  if (mine.isBroken && !(await mayOverwrite())) {
    toast('Not saved — the scene file on disk was left untouched.');
    return false;
  }
  if (stage !== mine) return false;
  // Taken before the write: with 5 edits now and a sixth made meanwhile, `saved` becomes 5 and the
  // scene still counts as edited.
  const { edits } = mine;
  const saved = await answering(() => api.saveScene(mine.shotId, sceneOf(mine)));
  if (!saved.ok) {
    toast(`SAVE ERROR: ${saved.error || 'the scene could not be written'}`);
    return false;
  }
  mine.isBroken = false;
  mine.saved = edits;
  toast('✓ SCENE SAVED');
  // The file is written either way; false here means that this scene is no longer the open one.
  return stage === mine;
}
