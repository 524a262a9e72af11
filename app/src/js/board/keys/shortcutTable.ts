/*
 * Holds which key calls which operation on each surface, and finds the call for a key press. Keys
 * of the board's commands are taken from COMMANDS by the place where they work, and the other
 * surfaces add their own by hand. In each map, "always" also holds while somebody types and "free"
 * only when nobody does. shortcutFor turns a press into a chord, looks among the keys that work
 * everywhere and then in the map of the surface it was given.
 */
import { COMMANDS, type CommandName, type KeysWork } from '../../common/boardCommands.ts';
import { callFor, chordOf, type Press } from '../../common/keys.ts';
import type { Call, KeyMap } from '../../common/surfaces.ts';

/**
 * From a chord to the name of an operation followed by its arguments.
 */
type Keys = Readonly<Record<string, Call>>;

/** The keys of commands, with letters as they are typed. */
const keysOf = (...commands: (typeof COMMANDS)[CommandName][]): Keys =>
  Object.fromEntries(commands.flatMap(({ keys, calls }) => (keys ? [[keys.replace(/[A-Z]$/, (letter) => letter.toLowerCase()), calls]] : [])));

const keysThat = (place: KeysWork): Keys => keysOf(...Object.values(COMMANDS).filter(({ work }) => work === place));

/**
 * Looked up before the keys of any surface, so these cannot be given another meaning in KEYS.
 */
const everywhere = keysThat('everywhere');
const onEveryBoard = keysThat('under sheets');
/**
 * The second chord for redo is written out because keysOf would turn its last letter into a small
 * one, while chords with Shift carry a capital here.
 */
const steps: Keys = { ...keysThat('where the film is edited'), 'Ctrl+Shift+Z': COMMANDS.redo.calls };

/**
 * Where two spreads share a chord, the later one wins. The timeline builds on this map and adds
 * the space bar to its free keys.
 */
const board: Required<KeyMap> = {
  always: onEveryBoard,
  free: {
    Escape: ['clearSelection'],
    ...keysThat('on the board'),
    ...steps,
  },
};

/**
 * The keys that undo and redo the film are not taken over here, so "Ctrl+z" reaches the drawing
 * alone, even while a text is typed.
 */
const sketch: Required<KeyMap> = {
  always: {
    'Ctrl+z': ['undoDraw'],
    'Ctrl+y': ['redoDraw'],
    'Ctrl+Shift+Z': ['redoDraw'],
    'Ctrl+s': ['saveDrawing'],
  },
  free: {
    v: ['setTool', 'move'],
    b: ['setTool', 'brush'],
    e: ['setTool', 'eraser'],
    l: ['setTool', 'line'],
    r: ['setTool', 'rect'],
    c: ['setTool', 'circle'],
    f: ['setTool', 'fill'],
    t: ['setTool', 'text'],
  },
};

/**
 * Each arrow gives two entries that differ in the last argument: "ArrowUp" calls nudgeFloat with
 * false, "Shift+ArrowUp" with true.
 */
const nudges: Keys = Object.fromEntries(
  ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown'].flatMap((key): [string, Call][] => [
    [key, ['nudgeFloat', key, false]],
    [`Shift+${key}`, ['nudgeFloat', key, true]],
  ]),
);

/** Those of other editing programs, as far as these agree. */
const editing: Keys = Object.fromEntries(
  Object.entries({
    ' ': 'play', k: 'pause', l: 'faster', j: 'slower', Home: 'start', End: 'end', ArrowLeft: 'previous', ArrowRight: 'next',
    'Shift+ArrowLeft': 'frameBack', 'Shift+ArrowRight': 'frameOn', ',': 'frameBack', '.': 'frameOn', v: 'select', c: 'blade', n: 'snap',
    i: 'in', o: 'out', s: 'cut', q: 'trimStart', w: 'trimEnd', '+': 'zoomIn', '=': 'zoomIn', '-': 'zoomOut', f: 'fit',
    Delete: 'delete', Backspace: 'delete', 'Ctrl+a': 'selectAll', 'Ctrl+c': 'copy', 'Ctrl+x': 'cutOut', 'Ctrl+v': 'paste',
  }).map(([key, command]): [string, Call] => [key, ['tlKey', command]]),
);

/** The keys of the board, and of the surfaces over it: each hands its own to `openSurface`. */
export const KEYS = {
  board,
  timeline: { ...board, free: { ...board.free, ' ': ['animaticToggle'] } },
  /** Of a surface without keys of its own. */
  covered: { always: onEveryBoard },
  palette: { always: { ArrowDown: ['stepCmd', 1], ArrowUp: ['stepCmd', -1], Enter: ['runCmd'] } },
  scene: {
    always: { 'Ctrl+s': ['saveSceneOnly'] },
    free: {
      w: ['setGizmoMode', 'translate'],
      e: ['setGizmoMode', 'rotate'],
      r: ['setGizmoMode', 'scale'],
      Delete: ['deleteSelectedSceneObj'],
      Backspace: ['deleteSelectedSceneObj'],
    },
  },
  sketch,
  /** A part of the sketch is lifted off and has yet to be placed. */
  sketchFloat: { ...sketch, free: { ...sketch.free, ...nudges, Enter: ['commitFloat'] } },
  moodBoard: { always: onEveryBoard, free: { 'Ctrl+m': ['closeMoodBoard'] } },
  lightbox: { always: { ArrowLeft: ['lightboxNav', -1], ArrowRight: ['lightboxNav', 1] } },
  castPictures: { always: { ArrowLeft: ['charRefNav', -1], ArrowRight: ['charRefNav', 1] } },
  clip: { always: { ArrowLeft: ['voNav', -1], ArrowRight: ['voNav', 1] } },
  editing: {
    always: keysOf(COMMANDS.save),
    free: { ...editing, ...steps },
  },
} satisfies Record<string, KeyMap>;

/** What a key does. */
export function shortcutFor(press: Press, keys: KeyMap, isTyping: boolean): Call | undefined {
  // The Meta key counts as Ctrl in a chord, so Meta with s finds the entry "Ctrl+s". That is why
  // the check below has to look at the press itself to tell the two apart.
  const chord = chordOf(press);
  // On macOS this key minimises the window.
  if (press.metaKey && chord === 'Ctrl+m') return undefined;
  // The state of typing matters only for the keys of the surface; those from everywhere are found
  // either way.
  return everywhere[chord] ?? callFor(chord, keys, isTyping);
}
