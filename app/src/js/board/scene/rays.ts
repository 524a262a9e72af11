import { Plane, Vector2, Vector3, type Ray } from 'three';

const GROUND = new Plane(new Vector3(0, 1, 0));
/** Half the length of the ground, whose middle is the middle of the world. */
const REACH = 50;

export type Point = { clientX: number; clientY: number };
type Box = { left: number; top: number; width: number; height: number };

/** A point of the window as cameras count: from -1 to 1 across a box, and upwards. */
export const pointIn = ({ left, top, width, height }: Box, { clientX, clientY }: Point): Vector2 =>
  new Vector2(((clientX - left) / width) * 2 - 1, 1 - ((clientY - top) / height) * 2);

/** Where a ray meets the ground; the middle of the world when it never does. */
export function onGround(ray: Ray): Vector3 {
  const place = ray.intersectPlane(GROUND, new Vector3());
  return place && Math.max(Math.abs(place.x), Math.abs(place.z)) <= REACH ? place : new Vector3();
}
