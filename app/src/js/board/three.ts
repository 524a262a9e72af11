import type * as Three from 'three';
import type { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js';
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js';
import type { TransformControls } from 'three/addons/controls/TransformControls.js';
import { messageOf } from '../../../core/answers.ts';
import { toast } from '../common/toast.ts';

export type ThreeLibrary = {
  THREE: typeof Three;
  GLTFLoader: typeof GLTFLoader;
  OrbitControls: typeof OrbitControls;
  TransformControls: typeof TransformControls;
};

const NOTICE_MS = 10_000;

/** What the 3D scene editor draws with, once the window has sent `three-ready`. */
export let three: ThreeLibrary | undefined;
/** Why there is no library, after `three-failed`. */
export let THREE_LOAD_ERROR = '';

async function load(): Promise<ThreeLibrary> {
  const [THREE, gltf, orbit, transform] = await Promise.all([
    import('three'),
    import('three/addons/loaders/GLTFLoader.js'),
    import('three/addons/controls/OrbitControls.js'),
    import('three/addons/controls/TransformControls.js'),
  ]);
  return { THREE, ...gltf, ...orbit, ...transform };
}

/** Loads the library in the background; the board does without it. */
export async function loadThree(): Promise<void> {
  try {
    three = await load();
    window.dispatchEvent(new Event('three-ready'));
  } catch (error) {
    THREE_LOAD_ERROR = messageOf(error);
    console.error('[three]', error);
    window.dispatchEvent(new CustomEvent('three-failed', { detail: THREE_LOAD_ERROR }));
    toast(`3D SCENE unavailable — the 3D library failed to load: ${THREE_LOAD_ERROR}`, NOTICE_MS);
  }
}
