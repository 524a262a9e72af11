import {
  BoxGeometry, CapsuleGeometry, ConeGeometry, CylinderGeometry, Group, Mesh, MeshBasicMaterial, MeshStandardMaterial,
  PointLight, SphereGeometry, SpotLight, type BufferGeometry, type Material, type Object3D,
} from 'three';
import { safeColour } from '../../../../core/values.ts';
import type { IconName } from '../../common/iconDrawings.ts';
import type { LampRecord, Triple } from './sceneFile.ts';

/** What can be placed without a file: built from a few shapes each, in metres, with x to the right and y up. */

export type Lamp = LampRecord & { light: PointLight | SpotLight; handle: MeshBasicMaterial };
/**
 * `lamp` is set for lights only; adding to the stage and saving tell a light by it.
 */
export type Built = { node: Object3D; label?: string; lamp?: Lamp };

/** A white wall in light of the power 1 is white. */
export const BRIGHT = Math.PI;

const lit = (color: string, roughness = 1): MeshStandardMaterial => new MeshStandardMaterial({ color, roughness });

function solid(shape: BufferGeometry, material: Material, position: Triple = [0, 0, 0]): Mesh {
  const mesh = new Mesh(shape, material);
  mesh.position.set(...position);
  mesh.castShadow = true;
  return mesh;
}

/**
 * The shape is centred on its node: a box 1 high reaches from -0.5 to 0.5, so at height 0 half of
 * it is under the ground.
 */
function simple(shape: BufferGeometry, color = '#888888'): Built {
  const node = solid(shape, lit(color, 0.5));
  node.receiveShadow = true;
  return { node };
}

function figure(label: string, color: string): Built {
  const skin = lit(color, 0.6);
  // One geometry and one material serve both sides; changing either for one arm changes the other
  // too.
  const arm = new CapsuleGeometry(0.08, 0.55, 3, 8);
  const leg = new CapsuleGeometry(0.1, 0.7, 3, 8);
  // Without a nose nobody sees who looks at whom.
  const nose = new ConeGeometry(0.04, 0.1, 8);
  const node = new Group().add(
    solid(new CapsuleGeometry(0.25, 0.7, 4, 12), skin, [0, 1.05, 0]),
    solid(new SphereGeometry(0.18, 16, 12), skin, [0, 1.6, 0]),
    solid(nose, skin, [0, 1.68, 0.17]),
    ...[-1, 1].flatMap((side) => [solid(arm, skin, [side * 0.32, 1.05, 0]), solid(leg, skin, [side * 0.13, 0.35, 0])]),
  );
  return { node, label };
}

function tree(): Built {
  // A cylinder is placed by its middle: 1.2 high at 0.6 it stands on the ground and ends at 1.2,
  // where the crown, 2 high at 2.2, begins.
  const trunk = solid(new CylinderGeometry(0.15, 0.2, 1.2, 8), lit('#553311'), [0, 0.6, 0]);
  const crown = solid(new ConeGeometry(0.8, 2, 8), lit('#224422'), [0, 2.2, 0]);
  return { node: new Group().add(trunk, crown), label: 'Tree' };
}

function car(): Built {
  const rubber = lit('#111111');
  // A cylinder stands upright at first; the turn lays its axis along x. Placed at 0.32, its own
  // radius, it just touches the ground.
  const tyre = new CylinderGeometry(0.32, 0.32, 0.25, 16).rotateZ(Math.PI / 2);
  const node = new Group().add(
    solid(new BoxGeometry(2, 0.7, 4), lit('#444466'), [0, 0.8, 0]),
    solid(new BoxGeometry(1.7, 0.7, 2), lit('#222233'), [0, 1.55, -0.2]),
    ...[-1.2, 1.2].flatMap((z) => [-0.9, 0.9].map((x) => solid(tyre, rubber, [x, 0.32, z]))),
  );
  return { node, label: 'Car' };
}

type Row = { id: string; label: string; icon: IconName };

/**
 * The ids are written into scene files and looked up by `make`, so things saved under a renamed id
 * come back as lost.
 */
export const PRIMITIVES: readonly (Row & { build(): Built })[] = [
  { id: 'human-male', label: 'Male Stand-in', icon: 'man', build: () => figure('Male', '#6688aa') },
  { id: 'human-female', label: 'Female Stand-in', icon: 'woman', build: () => figure('Female', '#cc8899') },
  { id: 'box', label: 'Box', icon: 'box', build: () => simple(new BoxGeometry(1, 1, 1)) },
  { id: 'cylinder', label: 'Cylinder', icon: 'cylinder', build: () => simple(new CylinderGeometry(0.5, 0.5, 1, 24)) },
  { id: 'sphere', label: 'Sphere', icon: 'sphere', build: () => simple(new SphereGeometry(0.5, 24, 16)) },
  { id: 'tree', label: 'Tree', icon: 'tree', build: tree },
  { id: 'car-basic', label: 'Car (block)', icon: 'car', build: car },
  { id: 'wall', label: 'Wall', icon: 'wall', build: () => simple(new BoxGeometry(4, 3, 0.2), '#4a4a4a') },
];

export const LIGHTS: readonly Row[] = [
  { id: 'point', label: 'Point Light', icon: 'bulb' },
  { id: 'spot', label: 'Spot Light', icon: 'spot' },
];

/**
 * The record keeps the plain intensity and only the light gets the scaled one: 3 is saved as 3 but
 * shines with about 9.42. Saving the light's own value would brighten it at each reopening.
 */
export function shine(lamp: Lamp, color: string, intensity: number): void {
  Object.assign(lamp, { color, intensity });
  lamp.light.color.set(color);
  lamp.light.intensity = intensity * BRIGHT;
  lamp.handle.color.set(color);
}

/** Aimed at a point of its own, it turns with what holds both. */
function spotLight(): SpotLight {
  const light = new SpotLight('white', 1, 0, Math.PI / 6, 0.45, 0);
  // three.js starts a spot light one unit up; here it sits at the origin of its node, where the
  // handle is.
  light.position.set(0, 0, 0);
  light.target.position.set(0, -2, 0);
  return light;
}

/**
 * A light with a body to be seen and taken by. It casts no shadows, which would cost too many frames, and does not fade
 * with the distance.
 */
export function buildLamp(kind: unknown, { color, intensity }: Partial<LampRecord> = {}): Built {
  // Whatever is not 'spot' becomes a point light, an unknown or absent kind included.
  const isSpot = kind === 'spot';
  const light = isSpot ? spotLight() : new PointLight('white', 1, 0, 0);
  const handle = new MeshBasicMaterial({ transparent: true, opacity: 0.95 });
  // A cone points up by default; turned over, its tip points down, the way the spot shines.
  const shape = isSpot ? new ConeGeometry(0.16, 0.4, 18).rotateX(Math.PI) : new SphereGeometry(0.17, 18, 12);
  const node = new Group().add(light, new Mesh(shape, handle));
  // The target has to be in the scene graph for its place in the world to follow when the lamp is
  // moved or turned.
  if (light instanceof SpotLight) node.add(light.target);
  const usual = isSpot ? 6 : 3;
  // Colour and intensity are only filled in by `shine` on the next line.
  const lamp = { type: isSpot ? 'spot' : 'point', color: '', intensity: 0, light, handle };
  // The check is for the type, so a saved intensity of 0 stays 0 and doesn't fall back to the
  // usual one.
  shine(lamp, safeColour(color, '#ffffff'), typeof intensity === 'number' ? intensity : usual);
  return { node, label: isSpot ? 'Spot Light' : 'Point Light', lamp };
}
