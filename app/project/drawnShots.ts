import type { Shot } from './records.ts';

/** Shots of a storyboard that was drawn by hand. */

/** So the note of such a drawing begins in films of every age. */
const PANEL = 'Hand-drawn storyboard panel: the LAYOUT alone.';

/** Goes along whenever the shot is generated. A film keeps 300 characters of such a note. */
export const SKETCH_NOTE =
  `${PANEL} Follow where everyone stands, how large and facing which way. Redraw it photorealistically, never as a sketch. ` +
  'Faces, hair, build and costume come from the character photos unless the words differ; camera, cast, action and speech ' +
  'from the words.';

export const SHARED_SKETCH_NOTE =
  "This drawing is shared by several shots — it shows the WHOLE storyboard page, not this shot's frame. Take from it WHO " +
  'is in the scene, where they sit and what the space is; the FRAMING comes from the action text and the camera size, ' +
  'not from this picture.';

/** Whether a shot came from such a drawing, rather than from a script. It has no other note until it is generated. */
export const isDrawn = ({ model, refNotes = {} }: Pick<Shot, 'model' | 'refNotes'>): boolean =>
  model === 'STORYBOARD' || Object.values(refNotes).some((note) => note.startsWith(PANEL) || note === SHARED_SKETCH_NOTE);
