/** A published operation with its arguments. */
export type Call = readonly [name: string, ...args: (string | number | boolean)[]];

type Keys = Readonly<Record<string, Call>>;
/** The `free` keys act only while nobody types. */
type KeyMap = { always: Keys; free?: Keys };

const onEveryBoard: Keys = {
  'Ctrl+s': ['saveNow'],
  'Ctrl+1': ['setView', 'grid'],
  'Ctrl+2': ['setView', 'center'],
  'Ctrl+3': ['setView', 'tree'],
  'Ctrl+4': ['setView', 'timeline'],
};

const board: Required<KeyMap> = {
  always: onEveryBoard,
  free: {
    Escape: ['clearSelection'],
    'Ctrl+a': ['selectAllShots'],
    'Ctrl+m': ['openMoodBoard'],
    'Ctrl+z': ['doUndo'],
    'Ctrl+y': ['doRedo'],
    'Ctrl+Shift+Z': ['doRedo'],
  },
};

const sketch: Required<KeyMap> = {
  always: {
    Escape: ['closeDrawingMode'],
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

const nudges: Keys = Object.fromEntries(
  ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown'].flatMap((key): [string, Call][] => [
    [key, ['nudgeFloat', key, false]],
    [`Shift+${key}`, ['nudgeFloat', key, true]],
  ]),
);

/** Whatever lies uppermost has the keys to itself. */
const KEYS = {
  palette: {
    always: {
      Escape: ['closeCommandPalette'],
      ArrowDown: ['stepCmd', 1],
      ArrowUp: ['stepCmd', -1],
      Enter: ['runCmd'],
    },
  },
  scene: {
    always: { Escape: ['closeSceneEditor'], 'Ctrl+s': ['saveSceneOnly'] },
    free: {
      w: ['setGizmoMode', 'translate'],
      e: ['setGizmoMode', 'rotate'],
      r: ['setGizmoMode', 'scale'],
      Delete: ['deleteSelectedSceneObj'],
      Backspace: ['deleteSelectedSceneObj'],
    },
  },
  sketchText: { always: { Escape: ['closeDrawTextModal'] } },
  sketch,
  /** A part of the sketch is lifted off and has yet to be placed. */
  sketchFloat: { ...sketch, free: { ...sketch.free, ...nudges, Enter: ['commitFloat'] } },
  lightbox: {
    always: { Escape: ['closeLightbox'], ArrowLeft: ['lightboxNav', -1], ArrowRight: ['lightboxNav', 1] },
  },
  dialog: { always: { ...onEveryBoard, Escape: ['closeModal'] } },
  board,
  timeline: { ...board, free: { ...board.free, ' ': ['animaticToggle'] } },
} satisfies Record<string, KeyMap>;

export type Surface = keyof typeof KEYS;

type Press = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey'>;

/** Letters alone are the same with and without Shift; with Command, macOS reports them small in both cases. */
function chordOf({ key, ctrlKey, metaKey, shiftKey }: Press): string {
  const shift = shiftKey ? 'Shift+' : '';
  if (key.startsWith('Arrow')) return shift + key;
  if (!/^[a-z]$/i.test(key)) return ctrlKey || metaKey ? `Ctrl+${key}` : key;
  if (!ctrlKey && !metaKey) return key.toLowerCase();
  return `Ctrl+${shift}${shiftKey ? key.toUpperCase() : key}`;
}

/** What a key does. */
export function shortcutFor(press: Press, surface: Surface, isTyping: boolean): Call | undefined {
  const chord = chordOf(press);
  // On macOS this key minimises the window.
  if (press.metaKey && chord === 'Ctrl+m') return undefined;
  if (chord === 'Ctrl+k') return ['openCommandPalette'];
  const { always, free }: KeyMap = KEYS[surface];
  return always[chord] ?? (isTyping ? undefined : free?.[chord]);
}
