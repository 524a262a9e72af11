import { clampNumber, textOrEmpty } from '../../core/values.ts';
import { round3, V_ENC } from '../encoding.ts';

export type ChromaComposite = {
  bgPath: string;
  bgIsImage?: boolean;
  fgPath: string;
  /** The foreground brings its own transparency. */
  preKeyed?: boolean;
  /** The colour of the screen, as 0xRRGGBB. */
  color?: unknown;
  similarity?: unknown;
  blend?: unknown;
  despill?: boolean;
  spillType?: unknown;
  W?: unknown;
  H?: unknown;
  /** The seconds a still background is held. */
  dur?: unknown;
  keepFgAudio?: boolean;
  outPath?: string;
  /** Where one frame is written instead of the clip. */
  previewOut?: string;
  previewSec?: unknown;
};

const GREEN_SCREEN = '0x00d800';
const screenColour = (value: unknown): string =>
  /^0x[0-9a-f]{6}$/i.test(textOrEmpty(value)) ? textOrEmpty(value).toLowerCase() : GREEN_SCREEN;

const share = (value: unknown, fallback: number): number => round3(clampNumber(value ?? fallback, 0, 1, fallback));

const pixels = (value: unknown, fallback: number): number => {
  const size = parseInt(String(value), 10);
  return size > 0 ? size : fallback;
};

/**
 * The pass that lays a foreground filmed before a coloured screen over a new background. Nothing of the request enters
 * the filters unread, so that it can't add any.
 */
export function buildChromaCompositeArgs(request: ChromaComposite): string[] {
  const { bgPath, bgIsImage, fgPath, preKeyed, despill, keepFgAudio, outPath = '', previewOut } = request;
  const seconds = round3(clampNumber(request.previewSec, 0, Infinity, 0));
  const seek = previewOut && seconds > 0 ? ['-ss', String(seconds)] : [];
  const held = clampNumber(request.dur, 0, Infinity, 0) || 5;
  const background = bgIsImage ? ['-loop', '1', '-t', String(round3(held)), '-i', bgPath] : [...seek, '-i', bgPath];

  const keying =
    `,chromakey=color=${screenColour(request.color)}:similarity=${share(request.similarity, 0.15) || 0.01}` +
    `:blend=${share(request.blend, 0.05)}` +
    (despill ? `,despill=type=${request.spillType === 'blue' ? 'blue' : 'green'}` : '');
  const [width, height] = [pixels(request.W, 1280), pixels(request.H, 720)];
  const graph = [
    `[1:v]format=rgba${preKeyed ? '' : keying}[ck]`,
    `[0:v]scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height},setsar=1[bg]`,
    '[bg][ck]overlay=shortest=1:format=auto[out]',
  ].join(';');

  const sound = keepFgAudio ? ['-map', '1:a?', '-c:a', 'aac', '-b:a', '192k'] : ['-an'];
  const output = previewOut
    ? ['-frames:v', '1', '-q:v', '3', previewOut]
    : [...V_ENC, ...sound, '-movflags', '+faststart', outPath];
  return ['-y', ...background, ...seek, '-i', fgPath, '-filter_complex', graph, '-map', '[out]', ...output];
}
