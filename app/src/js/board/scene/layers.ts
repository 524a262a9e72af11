import type { Object3D } from 'three';

/** The view from outside shows everything; the shot's camera sees only what belongs into the picture. */
export const layers = Object.freeze({ inShot: 1, drawnThings: 2 });

/** Puts a thing with all its parts in front of the shot's camera. */
export const putInShot = (thing: Object3D): void =>
  thing.traverse((part) => {
    part.layers.enable(layers.inShot);
    part.layers.enable(layers.drawnThings);
  });
