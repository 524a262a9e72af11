import {
  AmbientLight, AxesHelper, BoxGeometry, BufferGeometry, CameraHelper, Color, ConeGeometry, DirectionalLight, Float32BufferAttribute,
  Fog, Group, LineBasicMaterial, LineSegments, Mesh, MeshBasicMaterial, MeshLambertMaterial, PerspectiveCamera, PlaneGeometry, Scene,
  type Material, type Object3D,
} from 'three';
import { fieldOfView, type Lens } from './lens.ts';
import { layers } from './layers.ts';
import { BRIGHT } from './shapes.ts';

/** What stands in every scene: the ground, the light of the day, the shot's camera, and what helps to find one's way. */

const DUSK = '#202028';
const PAPER = '#fafafa';
const GROUND = 100;
const CELL = 2;
/** Of x, y and z: on the cross in the middle of the world, and on the handles of what is selected. */
export const AXIS_COLOURS = ['#ff6b63', '#5fd08a', '#6db3ff'] as const;

function keyLight(): DirectionalLight {
  const light = new DirectionalLight('white', BRIGHT);
  light.position.set(10, 20, 10);
  light.shadow.mapSize.set(2048, 2048);
  // Thin things would throw stripes on themselves.
  light.shadow.normalBias = 0.03;
  Object.assign(light.shadow.camera, { near: 1, far: 80, left: -30, right: 30, top: 30, bottom: -30 });
  return light;
}

function ground(): Mesh {
  const floor = new Mesh(new PlaneGeometry(GROUND, GROUND), new MeshLambertMaterial({ color: '#303038' }));
  floor.rotation.x = -Math.PI / 2;
  floor.receiveShadow = true;
  return floor;
}

/** Of short pieces: without a graphics card a line that passes the eye is left out whole. */
function grid(): LineSegments {
  const ends: number[] = [];
  const colours: number[] = [];
  for (let line = -GROUND / 2; line <= GROUND / 2; line += CELL) {
    const colour = new Color(line ? '#a0a0aa' : '#00f8ff').toArray();
    for (let from = -GROUND / 2; from < GROUND / 2; from += CELL) {
      ends.push(line, 0, from, line, 0, from + CELL, from, 0, line, from + CELL, 0, line);
      colours.push(...colour, ...colour, ...colour, ...colour);
    }
  }
  const shape = new BufferGeometry();
  shape.setAttribute('position', new Float32BufferAttribute(ends, 3));
  shape.setAttribute('color', new Float32BufferAttribute(colours, 3));
  const look = { vertexColors: true, toneMapped: false, transparent: true, opacity: 0.25 };
  const lines = new LineSegments(shape, new LineBasicMaterial(look));
  // On the ground itself the two would show in turns.
  lines.position.y = 0.005;
  return lines;
}

/** The tip of the cone points where the camera looks. */
function cameraMarker(): Group {
  const cone = new Mesh(
    new ConeGeometry(0.35, 0.7, 4).rotateX(-Math.PI / 2).translate(0, 0, -0.35),
    new MeshBasicMaterial({ color: '#00f8ff', wireframe: true, transparent: true, opacity: 0.85 }),
  );
  const body = new Mesh(new BoxGeometry(0.4, 0.3, 0.5), new MeshLambertMaterial({ color: '#00181c', emissive: '#002028' }));
  return new Group().add(cone, body);
}

/** Things alone turn white in the schematic look. */
function keepLook(node: Object3D): void {
  const { material } = node as { material?: Material };
  if (material) material.allowOverride = false;
}

/** What the lens takes in, as far as it helps to place things. */
function frameOf(camera: PerspectiveCamera) {
  const eye = camera.clone();
  eye.far = 8;
  const outline = new CameraHelper(eye);
  outline.setColors(new Color('#00b8c8'), new Color('#00b8c8'), new Color('#00f8ff'), new Color('#404048'), new Color('#404048'));
  const follow = (): void => {
    camera.updateMatrixWorld();
    eye.copy(camera);
    eye.far = 8;
    eye.updateProjectionMatrix();
    eye.updateMatrixWorld();
    outline.update();
  };
  return { outline, follow };
}

export type World = ReturnType<typeof buildWorld>;

export function buildWorld(lens: Lens, aspect: number) {
  const scene = new Scene();
  scene.background = new Color(DUSK);
  scene.fog = new Fog(DUSK, 30, 200);
  const camera = new PerspectiveCamera(fieldOfView(lens), aspect, 0.1, 200);
  camera.position.set(0, 1.7, 5);
  camera.lookAt(0, 1.5, 0);
  camera.layers.set(layers.inShot);
  const { outline, follow } = frameOf(camera);
  const marker = cameraMarker();
  const key = keyLight();
  const fixed = [new AmbientLight('white', 0.4 * BRIGHT), key, ground()];
  for (const part of fixed) part.layers.enable(layers.inShot);
  const axes = new AxesHelper(2).setColors(...AXIS_COLOURS);
  axes.position.y = 0.01;
  // Lines of one kind are prepared once, which takes as long as the ground with its light.
  for (const { material } of [axes, outline]) Object.assign(material, { transparent: true });
  const guides = [axes, grid(), outline];
  for (const node of [...fixed, ...guides]) keepLook(node);
  scene.add(...fixed, ...guides, marker);

  const world = {
    scene, camera, marker,
    isSchematic: false,
    /** Shadows take as long to prepare as all the rest, so they wait for something to throw them. */
    castShadows: (): void => void (key.castShadow = true),
    setLens(worn: Lens): void {
      camera.fov = fieldOfView(worn);
      camera.updateProjectionMatrix();
      follow();
    },
    /** The camera goes where its marker was put. */
    followMarker(): void {
      camera.position.copy(marker.position);
      camera.rotation.copy(marker.rotation);
      follow();
    },
    /** The marker goes where the camera was put. */
    followCamera(): void {
      marker.position.copy(camera.position);
      marker.rotation.copy(camera.rotation);
      follow();
    },
    setSchematic(on: boolean): void {
      world.isSchematic = on;
      scene.background = new Color(on ? PAPER : DUSK);
    },
  };
  world.followCamera();
  return world;
}
