import { Raycaster, Vector3, type Object3D } from 'three';
import { OrbitControls } from 'three/addons/controls/OrbitControls.js';
import { TransformControls } from 'three/addons/controls/TransformControls.js';
import { signal } from '../../../../core/signal.ts';
import type { Dict } from '../../../../core/values.ts';
import type { FrameSize } from '../../../../film/shape.ts';
import { free } from './freeing.ts';
import { layers, putInShot } from './layers.ts';
import { USUAL_LENS, type Lens } from './lens.ts';
import { onGround, pointIn, type Point } from './rays.ts';
import { CAMERA_ID, type Origin } from './sceneFile.ts';
import type { Built } from './shapes.ts';
import { openView, type View } from './view.ts';
import { AXIS_COLOURS, buildWorld, type World } from './world.ts';

/** The scene that is being worked on. Nothing of it outlives its closing. */

/** Something that can be selected; without an origin it is the camera. */
export type Thing = Built & {
  id: string;
  origin?: Origin;
  /** The record of what could not be brought back. It is written again as it was. */
  lost?: Dict;
};

export type Stage = {
  readonly shotId: string;
  readonly world: World;
  readonly view: View;
  readonly orbit: OrbitControls;
  readonly gizmo: TransformControls;
  readonly marker: Thing;
  /** The camera first, then everything in the order it came. */
  readonly things: Thing[];
  selected?: Thing;
  /** Counts the changes; those up to `saved` are on disk. */
  edits: number;
  saved: number;
  /** Settles when the shot's saved scene is back, as far as it could be. */
  restored: Promise<void>;
  /** The file could not be read, and is not written over unasked. */
  isBroken: boolean;
};

/**
 * What waited for something compares it with the one it began with: by now the editor may be closed,
 * or show another shot.
 */
export let stage: Stage | undefined;

/** Outlives the scenes: a shot without one opens with what was used last. */
export let lens: Lens = USUAL_LENS;

export const thingsChanged = signal();
export const selectionChanged = signal();
/** The selected thing, or the camera, was moved by hand. */
export const poseChanged = signal();
export const lensChanged = signal();

const START = Object.freeze({ eye: [8, 6, 12], target: [0, 1, 0] } as const);

export function resetView({ view, orbit }: Pick<Stage, 'view' | 'orbit'>): void {
  view.director.position.set(...START.eye);
  orbit.target.set(...START.target);
  orbit.update();
}

export function openStage(shotId: string, screen: HTMLElement, inset: HTMLElement, frame: FrameSize): Stage {
  const world = buildWorld(lens, frame[0] / frame[1]);
  const view = openView(screen, inset, world, frame);
  const orbit = new OrbitControls(view.director, screen);
  orbit.enableDamping = true;
  orbit.listenToKeyEvents(screen);
  orbit.addEventListener('change', view.draw);
  view.beforeFrame = () => void orbit.update();
  const gizmo = new TransformControls(view.director, screen);
  gizmo.setColors(...AXIS_COLOURS, '#ffffff');
  gizmo.getHelper().traverse((part) => {
    const { material } = part as { material?: { allowOverride: boolean } };
    if (material) material.allowOverride = false;
  });
  world.scene.add(gizmo.getHelper());
  gizmo.addEventListener('change', view.draw);
  gizmo.addEventListener('dragging-changed', ({ value }) => (orbit.enabled = !value));
  gizmo.addEventListener('objectChange', () => {
    if (stage?.selected === stage?.marker) world.followMarker();
    changed();
    poseChanged.tell();
  });
  const marker: Thing = { id: CAMERA_ID, node: world.marker, label: '📷 Camera' };
  stage = {
    shotId, world, view, orbit, gizmo, marker, things: [marker], edits: 0, saved: 0, restored: Promise.resolve(), isBroken: false,
  };
  resetView(stage);
  return stage;
}

export function closeStage(): void {
  if (!stage) return;
  const { world, view, orbit, gizmo } = stage;
  stage = undefined;
  gizmo.detach();
  gizmo.dispose();
  orbit.dispose();
  free(world.scene);
  world.scene.clear();
  view.close();
}

export const isEdited = (): boolean => stage !== undefined && stage.edits !== stage.saved;

/** Called after every edit. */
export function changed(): void {
  if (!stage) return;
  stage.edits += 1;
  stage.view.drawMoved();
}

export function wear(worn: Lens): void {
  lens = worn;
  stage?.world.setLens(lens);
  stage?.view.draw();
  lensChanged.tell();
}

export function select(thing?: Thing): void {
  if (!stage) return;
  stage.selected = thing;
  if (thing) stage.gizmo.attach(thing.node);
  else stage.gizmo.detach();
  stage.view.draw();
  selectionChanged.tell();
}

export function add(thing: Thing): void {
  if (!stage) return;
  const { node, lamp } = thing;
  // Of a lamp only its light is in the picture.
  if (lamp) lamp.light.layers.enable(layers.inShot);
  else putInShot(node);
  stage.world.scene.add(node);
  stage.world.castShadows();
  stage.things.push(thing);
  stage.view.drawMoved();
  thingsChanged.tell();
}

export function remove(thing: Thing): void {
  if (!stage) return;
  stage.things.splice(stage.things.indexOf(thing), 1);
  if (stage.selected === thing) select();
  thing.node.removeFromParent();
  free(thing.node);
  changed();
  thingsChanged.tell();
}

const raycaster = new Raycaster();

/** A ray from the eye through a point of the window. */
function aim({ view, orbit }: Stage, point: Point): Raycaster {
  raycaster.setFromCamera(pointIn(orbit.domElement!.getBoundingClientRect(), point), view.director);
  return raycaster;
}

export const groundAt = (point: Point): Vector3 => (stage ? onGround(aim(stage, point).ray) : new Vector3());

/** What lies under the pointer: the whole thing that was hit in one of its parts. */
export function thingAt(point: Point): Thing | undefined {
  if (!stage) return undefined;
  const { things } = stage;
  const [hit] = aim(stage, point).intersectObjects(things.map(({ node }) => node));
  let node: Object3D | null | undefined = hit?.object;
  while (node && !things.some((thing) => thing.node === node)) node = node.parent;
  return things.find((thing) => thing.node === node);
}
