/*
 * Puts things into the open scene, copies and deletes them, and switches the gizmo and the look of
 * the world. Library tiles and duplicates both go through place, which makes the thing, lets the
 * caller adjust it, and then adds and selects it. Loads and questions take time, so the stage is
 * looked at again after each wait before anything is changed.
 */
import { messageOf } from '../../../../core/answers.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { progressToast, toast } from '../../common/toast.ts';
import { free } from './freeing.ts';
import type { Origin } from './sceneFile.ts';
import { shine } from './shapes.ts';
import { press } from './sheet.ts';
import { add, changed, remove, select, stage, thingAt, type Thing } from './stage.ts';
import { make } from './things.ts';

/** A hand is never quite still while it clicks. */
const MOVED_FROM = 4;

/** Makes a thing, adjusts it and selects it; what is ready only after the editor was closed is gone. */
export async function place(origin: Origin, adjust: (thing: Thing) => void, done = '✓ Model loaded'): Promise<void> {
  // Remembered so that, after the load, a scene opened in the meantime does not receive this
  // thing.
  const mine = stage;
  const isModel = origin.source === 'glb';
  const loading = progressToast();
  if (isModel) loading.tell('Loading GLB...');
  try {
    const thing = await make(origin);
    if (!thing) return;
    // No stage has taken the thing in yet, so its geometry and textures have to be given back
    // here.
    if (!mine || stage !== mine) return free(thing.node);
    adjust(thing);
    add(thing);
    changed();
    select(thing);
    if (isModel) toast(done);
  } catch (error) {
    if (stage === mine) toast(`GLB Error: ${messageOf(error)}`);
  } finally {
    loading.end();
  }
}

async function duplicateSelectedSceneObj(): Promise<void> {
  const source = stage?.selected;
  if (!source?.origin) return;
  const { node, lamp, label, origin } = source;
  // Read before the load, like the pose, because the light may be changed while the copy is being
  // made.
  const { color = '', intensity = 0 } = lamp ?? {};
  // The source may be moved while a model loads.
  const position = node.position.clone().setX(node.position.x + 1);
  const rotation = node.rotation.clone();
  const scale = node.scale.clone();
  await place(origin, (copy) => {
    copy.node.position.copy(position);
    copy.node.rotation.copy(rotation);
    if (lamp) shine(copy.lamp!, color, intensity);
    else copy.node.scale.copy(scale);
    copy.label = label;
  }, '✓ Model duplicated');
}

async function deleteSelectedSceneObj(): Promise<void> {
  const thing = stage?.selected;
  if (!stage || !thing) return;
  if (thing === stage.marker) return toast('The camera cannot be deleted.');
  const isSure = await ask({ title: 'Delete object?', yes: 'DELETE', danger: true });
  // The thing may have gone while the question stood open, so it is looked up again in the stage
  // of now.
  if (isSure && stage?.things.includes(thing)) remove(thing);
}

export function setGizmoMode(mode: 'translate' | 'rotate' | 'scale'): void {
  stage?.gizmo.setMode(mode);
  press('#scn-tools', mode);
}

export function setRenderMode(mode: 'render' | 'schematic'): void {
  stage?.world.setSchematic(mode === 'schematic');
  stage?.view.draw();
  press('.scn-look', mode);
}

/** A click selects; whoever drags looks round, or moves what is selected. */
export function selectByClick(screen: HTMLElement): void {
  // The press that may become a click. It is undefined after another button or while the gizmo is
  // dragged, and the release then selects nothing.
  let pressed: PointerEvent | undefined;
  screen.addEventListener('pointerdown', (event) => {
    pressed = event.button === 0 && !stage?.gizmo.dragging ? event : undefined;
  });
  screen.addEventListener('pointerup', (event) => {
    // Measured in a straight line: 3 across and 2 down is about 3.6 and still a click, 3 and 3 is
    // about 4.2 and a drag.
    if (!pressed || Math.hypot(event.clientX - pressed.clientX, event.clientY - pressed.clientY) > MOVED_FROM) return;
    select(thingAt(event));
  });
}

publish({ duplicateSelectedSceneObj, deleteSelectedSceneObj, setGizmoMode, setRenderMode });
