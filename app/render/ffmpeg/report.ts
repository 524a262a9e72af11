import { isDict, valueAt } from '../../core/values.ts';

const LONGEST_LINE = 500;

/** A report without the rest of its long lines: FFmpeg prints the title of a file whole, and one can be made to take hours to read. */
export const withoutLongLines = (report: string): string =>
  report.split('\n').map((line) => line.slice(0, LONGEST_LINE)).join('\n');

/** How far a pass has come, as its lines tell while it runs. */
export type Progress = { seconds: number; frame: number };

const seconds = (hours: string, minutes: string, rest: string): number =>
  Number(hours) * 3600 + Number(minutes) * 60 + Number(rest);

/** None for a line that tells something else. */
export function parseProgress(line: string): Progress | null {
  const frame = /^\s*frame=\s*(\d+)/.exec(line)?.[1];
  const time = /\btime=(\d+):(\d+):(\d+(?:\.\d+)?)/.exec(line);
  // Before the first frame is out the time reads N/A, or far below zero.
  if (!frame && !/^\s*size=.*\btime=/.test(line)) return null;
  return { seconds: time ? seconds(time[1]!, time[2]!, time[3]!) : 0, frame: Number(frame ?? 0) };
}

/** Whether a pass lost the end of its file. Older copies of FFmpeg may end well all the same. */
export const isUnfinished = (report: string): boolean => /^(?:\[[^\]\n]*\] )?Error (?:writing trailer|closing file)/m.test(report);

/** Whether a pass has written its file and now moves its table of contents to the front. It says nothing until that is done. */
export const isRearranging = (line: string): boolean => line.includes('Starting second pass: moving the moov atom');

/** What FFmpeg says once it has given up, long after the reason. Newer copies say it for each of their threads. */
const CLOSING =
  /Task finished with error code|Terminating thread with return code|Nothing was written into output file|^\s*frame=|^\s*size=.*\btime=|^Conversion failed!/;

/** The last words of a pass that tell why it failed. */
export const lastWords = (report: string, most: number): string =>
  report
    .split(/[\r\n]+/)
    .filter((line) => !CLOSING.test(line))
    .join('\n')
    .trim()
    .slice(-most);

/** Whether no font on this computer has a letter of the subtitles that are drawn. */
export const lacksLetter = (line: string): boolean => line.includes('failed to find any fallback with glyph');

export const isDiskFull = (report: string): boolean => /No space left on device|Disk quota exceeded/i.test(report);

export const lacksFilmEncoder = (report: string): boolean => report.includes("Unknown encoder 'libx264'");

/** Whether FFmpeg guessed how long a file is, which goes wrong when its sound is packed unevenly. */
export const isEstimated = (report: string): boolean => report.includes('Estimating duration from bitrate');

/** When the last of the packets that are listed ends, in seconds; 0 without any. Some kinds of files tell only when each is read. */
export function endOfPackets(list: string): number {
  const [, above, below] = /^#tb 0: (\d+)\/(\d+)/m.exec(list) ?? [];
  const ends = [...list.matchAll(/^0, *(-?\d+), *(-?\d+), *(\d+),/gm)].map(([, read, seen, length]) => Math.max(Number(read), Number(seen)) + Number(length));
  return ends.reduce((latest, end) => Math.max(latest, end), 0) * (Number(above) / Number(below) || 0);
}

/**
 * Whether a clip of so many lines has the colours of high definition without saying so. Players presume them by the
 * size, FFmpeg does not.
 */
export function isSilentlyHd(report: string, lines: number): boolean {
  const format = /Video:.*?, (yuv\w+)(?:\(([^)]*)\))?/.exec(report);
  return lines >= 720 && format !== null && !/\b(bt|smpte|fcc)\d*/.test(format[2] ?? '');
}

/** How wide a picture is with square points: those of some cameras are wider than high. */
export function squareWidth(report: string, width: number): number {
  const [, across, up] = /Video:.*?\bSAR (\d+):(\d+)/.exec(report) ?? [];
  return Math.floor(width * (Number(across) / Number(up) || 1));
}

/** Whether a clip holds more light than a screen shows, as phones record it. */
export const isHdr = (report: string): boolean => /Video:.*\b(?:arib-std-b67|smpte2084)\b/.test(report);

/** The values of a measuring pass as printed, as the second pass wants them. */
export type Loudness = Record<(typeof LOUDNESS_KEYS)[number], string>;

const LOUDNESS_KEYS = ['input_i', 'input_tp', 'input_lra', 'input_thresh', 'target_offset'] as const;

/** Silence has no loudness: no filter could bring it to a level. */
export const SILENT = 'silent';

/** What a quick look at a whole sound tells, in decibels. */
export type Level = { loudness: number; range: number; peak: number };

/** None of a sound that is silent, or that nothing is known of. */
export function parseLevel(report: string): Level | null {
  const summary = report.slice(report.lastIndexOf('Summary:'));
  const [loudness, range, peak] = ['I', 'LRA', 'Peak'].map((name) => Number(new RegExp(`\\b${name}:\\s+(-?[\\d.]+) `).exec(summary)?.[1]));
  return [loudness, range, peak].every(Number.isFinite) ? { loudness: loudness!, range: range!, peak: peak! } : null;
}

export function parseLoudness(report: string): Loudness | typeof SILENT {
  const end = report.lastIndexOf('}');
  const block = report.slice(report.lastIndexOf('{', end), end + 1);
  if (!block.startsWith('{')) throw new Error('FFmpeg told no loudness.');
  const measured: unknown = JSON.parse(block);
  const values = LOUDNESS_KEYS.map((key) => [key, valueAt(measured, key)] as const);
  if (!isDict(measured) || values.some(([, value]) => typeof value !== 'string')) {
    throw new Error('FFmpeg told only a part of the loudness.');
  }
  return values.every(([, value]) => Number.isFinite(Number(value)))
    ? (Object.fromEntries(values) as Loudness)
    : SILENT;
}
