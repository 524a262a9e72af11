import { clampNumber, textOrEmpty } from '../../core/values.ts';
import { COLOUR_FLAGS, EVEN_SIZE, FILM_COLOURS, natural, round3, TO_FILM, TO_JPEG, V_ENC } from '../encoding.ts';

/** A clip or still of a composite, with what FFmpeg must be told to see it as players show it. */
type Layer = {
  path: string;
  isSilentlyHd?: boolean;
  isHdr?: boolean;
  /** Some formats are read without their transparency, unless by this. */
  decoder?: string;
};

export type ChromaComposite = {
  background: Layer & { isImage?: boolean };
  foreground: Layer;
  /** The foreground brings its own transparency. */
  preKeyed?: boolean;
  /** The colour of the screen, as 0xRRGGBB. */
  color?: unknown;
  similarity?: unknown;
  blend?: unknown;
  despill?: boolean;
  spillType?: unknown;
  /** The size of the foreground as it is shown. */
  W?: unknown;
  H?: unknown;
  keepFgAudio?: boolean;
  /** How long both clips are. Without it, the sound runs on for a moment after the picture. */
  seconds?: number;
  outPath?: string;
  /** Where one frame is written instead of the clip. */
  previewOut?: string;
  previewSec?: unknown;
};

const GREEN_SCREEN = '0x00d800';
const screenColour = (value: unknown): string =>
  /^0x[0-9a-f]{6}$/i.test(textOrEmpty(value)) ? textOrEmpty(value).toLowerCase() : GREEN_SCREEN;

const share = (value: unknown, fallback: number): number => round3(clampNumber(value ?? fallback, 0, 1, fallback));

const evenPixels = (value: unknown, fallback: number): number => {
  const size = Math.floor(parseInt(String(value), 10) / 2) * 2;
  return size > 0 ? size : fallback;
};

const filters = (...steps: (string | false | undefined)[]): string => steps.filter(Boolean).join(',');

/** What a colour is beside its brightness, which doesn't count: screens are never lit evenly. */
function tintsOf(colour: string): [blue: number, red: number] {
  const [red, green, blue] = [1, 2, 3].map((place) => parseInt(colour.slice(2 * place, 2 * place + 2), 16) / 255) as [number, number, number];
  const brightness = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  return [(blue - brightness) / 1.8556, (red - brightness) / 1.5748];
}

/** The colour of the screen as clips hold it. The filter would do this sum too, for the colours of standard definition only. */
const screenTint = (colour: string): string =>
  `0x80${tintsOf(colour).map((tint) => Math.round(128 + 224 * tint).toString(16).padStart(2, '0')).join('')}`;

/** How far a colour is from grey, beside the usual screen. Blue is nearer to it, and to people, who must not be keyed along. */
const strengthOf = (colour: string): number => Math.hypot(...tintsOf(colour)) / Math.hypot(...tintsOf(GREEN_SCREEN));

function keying({ color, similarity, blend, despill, spillType }: ChromaComposite): string {
  const screen = screenColour(color);
  const [near, soft] = [share(similarity, 0.15), share(blend, 0.05)].map((part) => round3(part * strengthOf(screen)));
  return filters(
    `format=yuva444p,${FILM_COLOURS}`,
    `chromakey=color=${screenTint(screen)}:yuv=1:similarity=${near || 0.01}:blend=${soft}`,
    despill && `despill=type=${spillType === 'blue' ? 'blue' : 'green'},${TO_FILM}`,
  );
}

/**
 * The pass that lays a foreground filmed before a coloured screen over a new background. Nothing of the request enters
 * the filters unread, so that it can't add any.
 */
export function buildChromaCompositeArgs(request: ChromaComposite): string[] {
  const { background, foreground, preKeyed, keepFgAudio, outPath = '', previewOut } = request;
  const seconds = round3(clampNumber(request.previewSec, 0, Infinity, 0));
  const seek = previewOut && seconds > 0 ? ['-ss', String(seconds)] : [];
  const open = ({ path, decoder }: Layer): string[] => [...(decoder ? ['-c:v', decoder] : []), '-i', path];

  const [width, height] = [evenPixels(request.W, 1280), evenPixels(request.H, 720)];
  const cover = `scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}`;
  const graph = [
    // Those steps would fill what is see-through.
    `[1:v]${filters(...natural({ ...foreground, isHdr: foreground.isHdr && !preKeyed }), EVEN_SIZE, 'split[time][fg]')}`,
    `[0:v]${filters(background.isImage ? 'trim=end_frame=1' : 'setpts=PTS-STARTPTS', ...natural(background, cover), TO_FILM)},format=yuv420p[bg]`,
    // The background covers the foreground's own frames, so that the result moves as that was filmed.
    `[time]${TO_FILM},format=yuv420p[frames]`,
    `[frames][bg]overlay=format=yuv420${background.isImage ? '' : ':shortest=1'}[scene]`,
    `[fg]${filters(TO_FILM, !preKeyed && keying(request))},format=yuva420p[ck]`,
    `[scene][ck]overlay=format=yuv420:shortest=1,${FILM_COLOURS}${previewOut ? `,${TO_JPEG}` : ''}[out]`,
  ].join(';');

  const sound = keepFgAudio ? ['-map', '1:a?', '-c:a', 'aac', '-b:a', '192k', '-shortest', ...(request.seconds ? ['-t', String(round3(request.seconds))] : [])] : ['-an'];
  const output = previewOut
    ? ['-frames:v', '1', '-q:v', '3', previewOut]
    : [...V_ENC, ...COLOUR_FLAGS, ...sound, '-movflags', '+faststart', outPath];
  return [
    '-y', ...(background.isImage ? [] : seek), ...open(background), ...seek, ...open(foreground), '-filter_complex', graph, '-map', '[out]', ...output,
  ];
}
