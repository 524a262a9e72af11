import { isFile } from '../../files/exists.ts';
import { parseProbe, type ProbeResult } from '../../film/mediaReport.ts';
import { isSilentlyHd, type Loudness, parseLoudness, type SILENT } from './report.ts';
import { type FfmpegOptions, runFfmpeg, runFfmpegCapture } from './run.ts';

const PROBE_MS = 60_000;

export type Probed = ProbeResult & { isSilentlyHd: boolean };

/** What a file holds; zeros and false for one that can't be read. */
export async function probeMedia(program: string, path: string, signal?: AbortSignal): Promise<Probed> {
  // No output is named: FFmpeg describes the input and ends.
  const { err } = await runFfmpegCapture(program, ['-hide_banner', '-i', path], { timeoutMs: PROBE_MS, signal });
  const probed = parseProbe(err);
  return { ...probed, isSilentlyHd: isSilentlyHd(err, Math.min(probed.w, probed.h)) };
}

export type LoudnessTarget = { I: string; TP: string; LRA: string };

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

/** Writes one early frame of a clip as a picture, and tells whether there was one. */
export async function extractVideoPoster(program: string, clip: string, picture: string): Promise<boolean> {
  const args = ['-y', '-ss', '0.1', '-i', clip, '-frames:v', '1', '-q:v', '3', picture];
  const failure = await runFfmpeg(program, args, { timeoutMs: PROBE_MS }).catch((error: Error) => error);
  return !failure && (await isFile(picture));
}
