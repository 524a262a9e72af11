/*
 * Checks `pointIn` and `onGround` together through a real camera, from pointer to ray to ground,
 * with both cases that fall back to the middle.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { PerspectiveCamera, Raycaster } from 'three';
import { onGround, pointIn } from './rays.ts';

test('what is dropped lands on the ground under the pointer, or in the middle', () => {
  const camera = new PerspectiveCamera(90, 2);
  camera.position.set(3, 10, 4);
  camera.lookAt(3, 0, 4);
  camera.updateMatrixWorld();
  const ray = new Raycaster();
  const landing = (clientX: number, clientY: number): number[] => {
    ray.setFromCamera(pointIn({ left: 100, top: 50, width: 400, height: 200 }, { clientX, clientY }), camera);
    return onGround(ray.ray).toArray().map(Math.round);
  };
  assert.deepEqual(landing(300, 150), [3, 0, 4]);
  // The top right corner: 90 degrees from a height of 10 reaches 10 up and 20 across, so 3 + 20
  // and 4 - 10.
  assert.deepEqual(landing(500, 50), [23, 0, -6]);

  camera.lookAt(3, 10, 0);
  camera.updateMatrixWorld();
  assert.deepEqual(landing(300, 100), [0, 0, 0], 'above the horizon');
  // At -0.05 below the middle the ray needs 200 to fall 10, far past `REACH`.
  assert.deepEqual(landing(300, 155), [0, 0, 0], 'behind the end of the ground');
});
