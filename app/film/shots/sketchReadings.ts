const COMPOSITION = 'The rough sketch shows the intended composition';

/** How a model is told to look at a sketch. Without a word about it, it takes a sketch for the style of the picture. */
export const SKETCH_READINGS = Object.freeze([
  {
    label: 'Composition / framing (drawn from the camera)',
    note: `${COMPOSITION} and camera angle — follow its framing and the placement of everything in it.`,
  },
  {
    label: 'Layout / floor plan (drawn from above)',
    note:
      'The rough sketch is an overhead floor plan of the set — use it only for where things are placed relative to each other; ' +
      "do NOT copy its bird's-eye viewpoint, keep the shot's own camera angle.",
  },
  {
    label: 'Pose / body position',
    note: "The rough sketch shows the pose and body position of the character — match the pose, not the drawing's style.",
  },
  {
    label: 'Prop / object placement',
    note: 'The rough sketch marks where specific objects sit in the frame — place them accordingly.',
  },
]);

/** The references of a shot with one that is read in this way. The first of them is the one that leads a composition. */
export function withReading(references: readonly string[], path: string, note: string): string[] {
  if (note.startsWith(COMPOSITION)) return [path, ...references.filter((one) => one !== path)];
  return references.includes(path) ? [...references] : [...references, path];
}
