/*
 * Keeps the fields of the panel and the scene in step, in both directions. Changes in the scene
 * arrive through the followed signals and are written into the fields; typing runs the handlers
 * further down, which change the thing, the camera or the lens and then call changed. The camera
 * and its marker are one thing seen twice, so whichever is changed takes the other along.
 */
import { html } from '../../../../core/escape.ts';
import { byId, showIn } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { option } from '../../common/options.ts';
import { BODIES, bodyOf, clampFocal, fieldOfView } from './lens.ts';
import { shine } from './shapes.ts';
import { field, sheet } from './sheet.ts';
import {
  changed, lens, lensChanged, poseChanged, resetView, select, selectionChanged, stage, thingsChanged, wear, type Thing,
} from './stage.ts';

/** The numbers behind what is seen: of the selected thing, of the camera and of its lens. */

const AXES = ['x', 'y', 'z'] as const;
type Axis = (typeof AXES)[number];
type Part = 'position' | 'rotation' | 'scale';

const DEGREE = Math.PI / 180;
const SMALLEST = 0.01;

const nameOf = ({ label, origin }: Thing): string => label || origin?.id || 'Object';

/** Things of one name are told apart by their numbers. */
function listThings(): void {
  // Three things called cube are listed as cube, cube 2 and cube 3. The value of an entry is its
  // index in things, which selectListed turns back into the thing.
  const { things = [], selected } = stage ?? {};
  const counts = new Map<string, number>();
  const options = things.map((thing, index) => {
    const name = nameOf(thing);
    const count = (counts.get(name) ?? 0) + 1;
    counts.set(name, count);
    return option(String(index), count > 1 ? `${name} ${count}` : name, String(selected ? things.indexOf(selected) : -1));
  });
  showIn(byId('scn-thing'), html`${option('', 'No object selected', selected ? '-' : '')}${options}`);
}

function showPose({ node }: Thing): void {
  for (const axis of AXES) {
    field(`position.${axis}`).value = node.position[axis].toFixed(2);
    // The node holds radians: 1.5708 is shown as 90.0.
    field(`rotation.${axis}`).value = (node.rotation[axis] / DEGREE).toFixed(1);
    field(`scale.${axis}`).value = node.scale[axis].toFixed(2);
  }
}

function showLamp({ lamp }: Thing): void {
  byId('scn-lamp').hidden = !lamp;
  if (!lamp) return;
  field('color').value = lamp.color;
  field('power').value = String(lamp.intensity);
  byId('scn-power').textContent = lamp.intensity.toFixed(1);
}

function showCamera(): void {
  for (const axis of AXES) field(`camera.${axis}`).value = stage?.world.camera.position[axis].toFixed(2) ?? '';
}

function showSelected(): void {
  const thing = stage?.selected;
  listThings();
  byId('scn-none').hidden = Boolean(thing);
  byId('scn-fields').hidden = !thing;
  // The camera's marker gets neither button. Without a stage both sides are undefined, which
  // disables them too.
  for (const button of sheet.querySelectorAll<HTMLButtonElement>('.scn-pair > button')) button.disabled = thing === stage?.marker;
  if (!thing) return;
  showPose(thing);
  showLamp(thing);
}

function showLens(): void {
  const view = fieldOfView(lens);
  const focal = byId<HTMLInputElement>('scn-focal');
  // It keeps what is typed: on the way to 18 stands a 1.
  if (document.activeElement !== focal) focal.value = String(lens.focal);
  byId<HTMLSelectElement>('scn-body').value = lens.body;
  byId('scn-fov').textContent = `${view.toFixed(1)}°`;
  byId('scn-cap-body').textContent = BODIES[lens.body].label;
  byId('scn-cap-lens').textContent = `${lens.focal}mm · ${Math.round(view)}°`;
}

export function showAll(): void {
  showLens();
  showCamera();
  showSelected();
}

thingsChanged.follow(listThings);
selectionChanged.follow(showSelected);
lensChanged.follow(showLens);
poseChanged.follow(() => {
  showCamera();
  if (stage?.selected) showPose(stage.selected);
});

/** An empty field counts as 0 until a number is typed. */
const numberIn = ({ valueAsNumber }: HTMLInputElement): number => valueAsNumber || 0;

function applyPose({ node }: Thing, part: Part, axis: Axis, value: number): void {
  // A scale of 0 would flatten the thing, so an emptied scale field gives 0.01. Rotation turns 90
  // typed degrees into about 1.571 radians.
  if (part === 'rotation') node.rotation[axis] = value * DEGREE;
  else node[part][axis] = part === 'scale' ? Math.max(SMALLEST, value) : value;
}

/**
 * Color and power are both read whichever was changed, because shine takes them together.
 */
function applyLight({ lamp }: Thing): void {
  if (!lamp) return;
  const power = numberIn(field('power'));
  shine(lamp, field('color').value, power);
  byId('scn-power').textContent = power.toFixed(1);
}

/** Takes over the field that was typed into, and no other: those show rounded numbers. */
function onPropChange(input: HTMLInputElement): void {
  const thing = stage?.selected;
  if (!stage || !thing) return;
  // "rotation.y" gives a part and an axis; "color" and "power" give no axis and go to the light.
  const [part, axis] = input.name.split('.');
  if (axis) applyPose(thing, part as Part, axis as Axis, numberIn(input));
  else applyLight(thing);
  if (thing === stage.marker) {
    // The camera follows first, since showCamera reads its position.
    stage.world.followMarker();
    showCamera();
  }
  changed();
}

function onCamPosChange(input: HTMLInputElement): void {
  if (!stage) return;
  const { world, selected, marker } = stage;
  world.camera.position[input.name.split('.')[1] as Axis] = numberIn(input);
  // The marker has to follow before its pose is shown, or its fields would keep the old place.
  world.followCamera();
  if (selected === marker) showPose(marker);
  changed();
}

/**
 * A new body brings its usual lens and replaces the focal length set before: alexa-65 comes with
 * 50. An unknown key falls back to the usual body.
 */
function onCamPresetChange(key: string): void {
  const body = bodyOf(key);
  wear({ body, focal: BODIES[body].focal });
  changed();
}

/**
 * Runs while typing: on the way to 18, the 1 counts as 8 for a moment. The field still shows 1,
 * because showLens leaves a focused field alone.
 */
function onFocalChange(typed: string): void {
  wear({ ...lens, focal: clampFocal(typed) });
  changed();
}

publish({
  onPropChange,
  onCamPosChange,
  onCamPresetChange,
  onFocalChange,
  // The entry for no object has an empty value and clears the selection, whereas "0" is a text
  // with content and selects the first thing.
  selectListed: (place: string) => select(place ? stage?.things[Number(place)] : undefined),
  resetCamView: () => stage && resetView(stage),
});
