import { hundredths } from '../../core/rounding.ts';
import { isFile } from '../../files/exists.ts';
import { parseProbe, type ProbeResult } from '../../film/checks/mediaReport.ts';
import { FILM_COLOURS, HDR_TO_FILM, natural, TO_JPEG } from '../encoding.ts';
import { endOfPackets, isEstimated, isHdr, isSilentlyHd, type Loudness, parseLevel, parseLoudness, parseProgress, type SILENT, squareWidth, withoutLongLines } from './report.ts';
import { type FfmpegOptions, runFfmpeg, runFfmpegCapture } from './run.ts';

const PROBE_MS = 60_000;

export type Probed = ProbeResult & {
  /** How long there is something to see: the sound of a clip may go on for longer. */
  shown: number;
  isSilentlyHd: boolean;
  isHdr: boolean;
  squareW: number;
};

/** Lists the last packets of a picture, which takes no longer than a look at the beginning of the file. */
const LAST_PACKETS = ['-map', '0:v:0?', '-c', 'copy', '-f', 'framecrc', '-'];

/** What a file holds; zeros and false for one that can't be read. */
export async function probeMedia(program: string, path: string, signal?: AbortSignal): Promise<Probed> {
  const look = ['-hide_banner', '-copyts', '-start_at_zero', '-sseof', '-1', '-i', path, ...LAST_PACKETS];
  const { out, err } = await runFfmpegCapture(program, look, { timeoutMs: PROBE_MS, signal });
  const report = withoutLongLines(err);
  const probed = parseProbe(report);
  if (isEstimated(report)) {
    // Only who reads all of it knows how long it is.
    const count = ['-hide_banner', '-i', path, '-map', '0', '-c', 'copy', '-f', 'null', '-'];
    const { err: counted } = await runFfmpegCapture(program, count, { timeoutMs: PROBE_MS, signal });
    probed.dur = counted.split(/[\r\n]/).map(parseProgress).findLast((end) => end !== null)?.seconds || probed.dur;
  }
  const end = endOfPackets(out);
  // What a browser recorded doesn't say how long it is.
  const shown = hundredths(Math.min(end || probed.dur, probed.dur || end));
  return { ...probed, shown, isSilentlyHd: isSilentlyHd(report, Math.min(probed.w, probed.h)), isHdr: isHdr(report), squareW: squareWidth(report, probed.w) };
}

/** Fails where this copy of FFmpeg can't turn the light of HDR clips into that of a film. */
export const tryHdr = (program: string, options?: FfmpegOptions): Promise<void> =>
  runFfmpeg(program, ['-f', 'lavfi', '-i', 'color=s=64x64', '-vf', `${FILM_COLOURS},${HDR_TO_FILM}`, '-frames:v', '1', '-f', 'null', '-'], options);

/** What a clip holds, as far as this copy of FFmpeg can colour it: without that its picture is pale, but there. */
export async function probeColours(program: string, path: string, signal?: AbortSignal): Promise<Probed> {
  const probed = await probeMedia(program, path, signal);
  return { ...probed, isHdr: probed.isHdr && (await tryHdr(program, { signal }).then(() => true, () => false)) };
}

export type LoudnessTarget = { I: string; TP: string; LRA: string };

/**
 * The decibels that bring a whole sound to a level, measured several times as fast as below. None where the same for all
 * of it won't do: it would be too loud at its peaks, or goes from too soft to too loud.
 */
export async function measureGain(
  program: string,
  input: readonly string[],
  { I, TP, LRA }: LoudnessTarget,
  options?: FfmpegOptions,
): Promise<number | null> {
  const filter = 'ebur128=peak=true:framelog=verbose';
  const { err } = await runFfmpegCapture(program, ['-hide_banner', ...input, '-vn', '-af', filter, '-f', 'null', '-'], options);
  const level = parseLevel(err);
  if (!level) return null;
  const gain = Number(I) - level.loudness;
  return level.range <= Number(LRA) && level.peak + gain <= Number(TP) ? gain : null;
}

/** The first of two passes that bring a sound to a level. `input` are the arguments that open it. */
export async function measureLoudness(
  program: string,
  input: readonly string[],
  { I, TP, LRA }: LoudnessTarget,
  options?: FfmpegOptions,
): Promise<Loudness | typeof SILENT> {
  const filter = `loudnorm=I=${I}:TP=${TP}:LRA=${LRA}:print_format=json`;
  const { err } = await runFfmpegCapture(program, ['-hide_banner', ...input, '-vn', '-af', filter, '-f', 'null', '-'], options);
  return parseLoudness(err);
}

/** Formats whose transparency the usual decoder leaves out, and what reads it. */
export const SEE_THROUGH_DECODERS: ReadonlyMap<string, string> = new Map([['vp8', 'libvpx'], ['vp9', 'libvpx-vp9']]);

export const NO_PICTURE = 'This clip has no picture.';

type Frame = { at: number; /** Shows what is see-through in black, and the rest in white. */ alpha?: boolean };

/** Writes one frame of a clip as a picture, and tells whether the clip is that long. */
export async function writeFrame(program: string, clip: string, picture: string, { at, alpha }: Frame): Promise<boolean> {
  const { vcodec, ...colours } = await probeColours(program, clip);
  if (!vcodec) throw new Error(NO_PICTURE);
  const decoder = alpha && SEE_THROUGH_DECODERS.get(vcodec);
  const filter = alpha ? 'alphaextract' : [...natural(colours), TO_JPEG].join();
  const input = ['-ss', String(at), ...(decoder ? ['-c:v', decoder] : []), '-i', clip];
  // A sign in the name could otherwise stand for a number.
  const output = ['-vf', filter, '-frames:v', '1', '-q:v', '3', '-update', '1', picture];
  await runFfmpeg(program, ['-y', ...input, ...output], { timeoutMs: PROBE_MS });
  return isFile(picture);
}

/** Writes one early frame of a clip as a picture, and tells whether there was one. */
export const extractVideoPoster = (program: string, clip: string, picture: string): Promise<boolean> =>
  writeFrame(program, clip, picture, { at: 0.1 }).catch(() => false);
