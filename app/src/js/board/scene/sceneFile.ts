import { isDict, textOrEmpty, type Dict } from '../../../../core/values.ts';
import { bodyOf, clampFocal, type Lens } from './lens.ts';

/** A shot's 3D scene as it is kept with the film. Lengths are in metres, angles in radians. */

export type Triple = [x: number, y: number, z: number];
export type Pose = { position: Triple; rotation: Triple; scale: Triple };

/** Where a thing comes from: built in, or a model of the user's own at its place on disk. */
export type Origin = { source: 'prim' | 'light' | 'glb'; id: string; path?: string };

export type LampRecord = { type: string; color: string; intensity: number };
type ThingRecord = Pose & { id: string; libRef: Origin; label?: string; light?: Partial<LampRecord> };

/** Stands first among the objects; the camera's own place is kept in `cam`. */
export const CAMERA_ID = '__camera__';

export type SceneFile = {
  version: 1;
  cam: { preset: string; focal: number; position: Triple; rotation: Triple };
  director: { position: Triple; target: Triple };
  objects: (Dict | (Pose & { id: string }))[];
};

type StoredScene = {
  cam?: { lens: Lens; position: Triple; rotation: Triple };
  director?: SceneFile['director'];
  objects: Dict[];
};

const isTriple = (value: unknown): value is Triple => Array.isArray(value) && value.length === 3 && value.every(Number.isFinite);

function tripleOf(block: Dict, key: string): Triple {
  const value = block[key];
  if (!isTriple(value)) throw new Error(`the camera has no ${key}`);
  return value;
}

/** Throws for what is no scene, which must then not be written over unasked. */
export function readScene(data: unknown): StoredScene {
  if (!isDict(data)) throw new Error('not a scene file');
  if (typeof data.__sceneError === 'string') throw new Error(data.__sceneError);
  const { cam, director, objects } = data;
  if (!Array.isArray(objects) || !objects.every(isDict)) throw new Error('not a scene file');
  return {
    objects: objects.filter(({ id }) => id !== CAMERA_ID),
    ...(isDict(cam) && {
      cam: {
        lens: { body: bodyOf(cam.preset), focal: clampFocal(String(cam.focal)) },
        position: tripleOf(cam, 'position'),
        rotation: tripleOf(cam, 'rotation'),
      },
    }),
    ...(isDict(director) && { director: { position: tripleOf(director, 'position'), target: tripleOf(director, 'target') } }),
  };
}

const SOURCES: readonly unknown[] = ['prim', 'light', 'glb'] satisfies Origin['source'][];

/** What a record places, or nothing when this version of the studio doesn't know how. */
export function readThing(record: Dict): ThingRecord | undefined {
  const { libRef, position, rotation, scale, light } = record;
  if (!isDict(libRef) || !SOURCES.includes(libRef.source) || typeof libRef.id !== 'string') return undefined;
  if (!isTriple(position) || !isTriple(rotation) || !isTriple(scale)) return undefined;
  return {
    id: textOrEmpty(record.id),
    libRef: libRef as Origin,
    position, rotation, scale,
    ...(typeof record.label === 'string' && { label: record.label }),
    ...(isDict(light) && { light }),
  };
}
