import type { Project } from '../project/records.ts';

/** In which shape a film is made: its pictures are ordered in it, and its exports begin with it. */

export type FrameSize = readonly [width: number, height: number];

/** The frames of films by the aspect that the board gives them. */
export const FRAME_SIZES: Readonly<Record<string, FrameSize>> = Object.freeze({
  '169': [1920, 1080],
  '916': [1080, 1920],
  '235': [2048, 872],
  '239': [2048, 858],
  '219': [2560, 1080],
  '185': [1920, 1038],
  '143': [1920, 1342],
  '11': [1080, 1080],
  '43': [1440, 1080],
});

/** What they are called, by the same aspects. */
export const FRAME_NAMES = Object.freeze({
  '169': '16:9',
  '916': '9:16',
  '235': '2.35:1',
  '239': '2.39:1',
  '219': '21:9',
  '185': '1.85:1',
  '143': '1.43:1',
  '11': '1:1',
  '43': '4:3',
});

const WIDESCREEN = FRAME_SIZES['169']!;

/** Width by height, of a size or an aspect ratio in whichever way a provider writes it. */
export function ratioOf(size: string): number | undefined {
  const [, width, height] = /(?<!\d)(\d+)\s*[*x:_]\s*(\d+)/i.exec(size) ?? [];
  return Number(width) / Number(height) || undefined;
}

/** What people call the shapes of screens. */
const SPOKEN: readonly (readonly [words: RegExp, shape: number])[] = [
  [/^(upright|vertical|portrait|hoch)/i, 9 / 16],
  [/^(landscape|horizontal|wide|quer|breit)/i, 16 / 9],
  [/^(square|quadrat)/i, 1],
];

/** Width by height, as people write it: "2,39:1", "16x9", "2.35" and "upright" are shapes. */
export function shapeCalled(wanted: string): number | undefined {
  const name = wanted.trim();
  const spoken = SPOKEN.find(([words]) => words.test(name));
  if (spoken) return spoken[1];
  const [, width, height = 1] = /^(\d+(?:\.\d+)?)(?:\s*[:x*/]\s*(\d+(?:\.\d+)?))?$/i.exec(name.replaceAll(',', '.')) ?? [];
  return Number(width) / Number(height) || undefined;
}

/** How much the frame of one shape would have to grow or shrink on one side to have the other. */
export const distanceOf = (ratio: number, other: number): number => Math.abs(Math.log(ratio / other));

function frameLike(size: string): FrameSize {
  const ratio = ratioOf(size);
  if (!ratio) return WIDESCREEN;
  const distance = ([width, height]: FrameSize): number => distanceOf(width / height, ratio);
  return Object.values(FRAME_SIZES).reduce((best, frame) => (distance(frame) < distance(best) ? frame : best));
}

/** A frame so many lines high, or so many points wide where it is upright, as films in widescreen are counted. */
export function scaledFrame([width, height]: FrameSize, lines: number): { width: number; height: number } {
  // Half the points of a film carry no colour of their own.
  const scaled = (length: number): number => 2 * Math.round((length * lines) / WIDESCREEN[1] / 2);
  return { width: scaled(width), height: scaled(height) };
}

/** The sizes of exports, by the names that people know them by. Films of another shape get as many lines. */
export const FINALCUT_RES = Object.freeze({
  '1080p': [1920, 1080],
  '4K': [3840, 2160],
  '1440p': [2560, 1440],
  '720p': [1280, 720],
  '480p': [854, 480],
} as const satisfies Record<string, FrameSize>);

export type ExportSize = keyof typeof FINALCUT_RES;
export const EXPORT_SIZES = Object.freeze(Object.keys(FINALCUT_RES) as ExportSize[]);
/** Where somebody asks for a film in words and names no size. */
export const USUAL_EXPORT: ExportSize = '720p';

/** How many lines a picture has: "1080P", "1080" and "1920x1080" are one size. */
function linesOf(size: string): number | undefined {
  const [, width, height = width] = /^(\d{3,4})(?:p|\s*[x*×]\s*(\d{3,4}))?$/i.exec(size) ?? [];
  return /^4k$/i.test(size) ? 2160 : Math.min(Number(width), Number(height)) || undefined;
}

/** Which of these sizes is meant, however it is written. */
export function sizeCalled<Size extends string>(sizes: readonly Size[], wanted: string): Size | undefined {
  const name = wanted.trim().toLowerCase();
  const lines = linesOf(name);
  return sizes.find((one) => one.toLowerCase() === name || (lines && linesOf(one) === lines));
}

type Shaped = Pick<Project, 'workspace'>;

/**
 * The frame of a film in pixels. Every film begins in widescreen, so that says nothing yet, and the size in which the
 * user has stills made decides.
 */
export function frameOf({ workspace: { aspect } }: Shaped, usualSize: string): FrameSize {
  const own = Object.hasOwn(FRAME_SIZES, aspect) ? FRAME_SIZES[aspect]! : WIDESCREEN;
  return own === WIDESCREEN ? frameLike(usualSize) : own;
}

/** The key of that frame. */
export const aspectOf = (film: Shaped, usualSize: string): string => {
  const frame = frameOf(film, usualSize);
  return Object.keys(FRAME_SIZES).find((aspect) => FRAME_SIZES[aspect] === frame)!;
};

/** What people call that frame, such as 9:16. */
export const frameNameOf = (film: Shaped, usualSize: string): string => FRAME_NAMES[aspectOf(film, usualSize) as keyof typeof FRAME_NAMES];

/** The size of a film's stills where nobody names one, in pixels: the usual one, unless the film has another shape. */
export function stillSizeOf(film: Shaped, usualSize: string): string {
  const frame = frameOf(film, usualSize);
  return frame === frameLike(usualSize) ? usualSize : frame.join('x');
}
