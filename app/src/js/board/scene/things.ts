import { Mesh, type Object3D } from 'three';
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js';
import { messageOf } from '../../../../core/answers.ts';
import { isAbsolutePath, lastPathPart } from '../../../../core/fileNames.ts';
import { uid } from '../../../../core/ids.ts';
import { HEAD, isModelHead } from '../../../../core/modelHead.ts';
import { api } from '../../common/api.ts';
import { assetUrl } from '../../common/mediaAddresses.ts';
import type { LampRecord, Origin } from './sceneFile.ts';
import { buildLamp, PRIMITIVES } from './shapes.ts';
import type { Thing } from './stage.ts';

/** What the 3D library has to say, without its own name. */
export const wordsOf = (error: unknown): string => messageOf(error).replace(/^THREE\.\w+: /, '');

/** The loader mostly speaks of its own troubles. */
function reasonOf(error: unknown): string {
  if (error instanceof Error && 'response' in error) return 'the file can’t be found';
  if ([SyntaxError, RangeError, TypeError].some((kind) => error instanceof kind)) return 'the file is damaged';
  return wordsOf(error);
}

/** The loader would read all of a file before it finds out, which may be a film of many gigabytes. */
async function checkHead(address: string): Promise<void> {
  const answer = await fetch(address, { headers: { Range: `bytes=0-${HEAD - 1}` } });
  const head = new Uint8Array(await answer.arrayBuffer());
  if (answer.ok && !isModelHead(String.fromCharCode(...head))) throw new Error('the file is no 3D model');
}

async function loadModel(path: string): Promise<Object3D> {
  if (!isAbsolutePath(path)) throw new Error(`There is no model at “${path}”.`);
  try {
    const address = assetUrl(path);
    await checkHead(address);
    const { scene } = await new GLTFLoader().loadAsync(address);
    scene.traverse((part) => {
      if (part instanceof Mesh) part.castShadow = part.receiveShadow = true;
    });
    return scene;
  } catch (error) {
    throw new Error(reasonOf(error), { cause: error });
  }
}

/** A model may have moved with its library, or come from another computer: then its name finds it. */
async function findModel({ path = '', id }: Origin): Promise<{ node: Object3D; path: string }> {
  try {
    return { node: await loadModel(path), path };
  } catch (error) {
    const name = lastPathPart(path || id);
    const found = (await api.list3DLib()).find((model) => model.name === name && model.path !== path);
    if (!found) throw error;
    return { node: await loadModel(found.path), path: found.path };
  }
}

/** Makes what an origin names; nothing when it names nothing known. */
export async function make(origin: Origin, light?: Partial<LampRecord>): Promise<Thing | undefined> {
  const { source, id } = origin;
  if (source === 'light') return { id: uid(), origin, ...buildLamp(id || light?.type, light) };
  if (source === 'prim') {
    const row = PRIMITIVES.find((one) => one.id === id);
    return row && { id: uid(), origin, ...row.build() };
  }
  const { node, path } = await findModel(origin);
  return { id: uid(), origin: { ...origin, path }, node, label: id };
}
