import { type ChildProcess, spawn } from 'node:child_process';
import { CANCELLED, DISK_FULL } from '../../core/answers.ts';
import { valueAt } from '../../core/values.ts';
import { isDiskFull, isRearranging, isUnfinished, lacksFilmEncoder, lastWords, parseProgress } from './report.ts';

/**
 * The only place that starts FFmpeg. Every process begun here is known until it has ended, so that one call ends
 * them all, and none outlives the studio.
 */

export type FfmpegOptions = {
  /** Filters name files by their bare names here: a whole path would need its own signs escaped. */
  cwd?: string;
  /** Ends the pass after this time, whatever it does. */
  timeoutMs?: number;
  /** Ends the pass once its progress has stood still for so long; two minutes unless told otherwise. */
  stallMs?: number;
  /** Of the work that the pass belongs to: it ends with that, and with no other. */
  signal?: AbortSignal;
  /** Each line that FFmpeg prints while it works; `parseProgress` reads how far it is. */
  onLine?(line: string): void;
};

type Printed = { out: string; err: string };
type Ended = Printed & { failure: Error | null };
type Running = { kill(): void; ended: Promise<unknown> };

const STALL_MS = 2 * 60_000;
/** A process that waits for a dead drive does not end even when killed. */
const ENDS_WITHIN_MS = 3000;
const KEPT_OF_A_PASS = 20_000;
const KEPT_OF_AN_ANALYSIS = 4_000_000;

const running = new Set<Running>();

/** Cut seldom: each cut copies the whole text. */
const tail = (text: string, kept: number): string => (text.length > 2 * kept ? text.slice(-kept) : text);

/** Ends every process. Each pass ends with the work it belongs to; this is for the end of the studio alone. */
export async function endFfmpeg(): Promise<void> {
  const ending = [...running];
  for (const pass of ending) pass.kill();
  await Promise.all(ending.map(({ ended }) => ended));
}

process.on('exit', () => void endFfmpeg());

/**
 * Ends a process when this one is gone, even if it was killed or crashed: the shell waits for the end of a pipe that
 * only this process holds open. Windows does the same by itself.
 */
function guard(child: ChildProcess): void {
  if (process.platform === 'win32' || child.pid === undefined) return;
  const shell = spawn('/bin/sh', ['-c', 'read -r _ || kill -9 "$0"', String(child.pid)], { stdio: ['pipe', 'ignore', 'ignore'] });
  shell.on('error', (error) => console.warn('[ffmpeg]', error.message));
  shell.unref();
  child.once('exit', () => shell.kill('SIGKILL'));
}

/** Named as the disk's own refusals are. */
const diskFull = (): Error => Object.assign(new Error(DISK_FULL), { code: 'ENOSPC' });
export const isOutOfSpace = (error: unknown): boolean => valueAt(error, 'code') === 'ENOSPC';

/** Some systems come with a copy that lacks what films are written with. */
const NO_FILMS = 'This copy of FFmpeg can’t write films, since it has no libx264. On Fedora the package ffmpeg of RPM Fusion can.';

function failureOf(code: number | null, report: string): Error | null {
  if (code === 0 && !isUnfinished(report)) return null;
  if (lacksFilmEncoder(report)) return new Error(NO_FILMS);
  return isDiskFull(report) ? diskFull() : new Error(`ffmpeg exited ${code} — ${lastWords(report, 400)}`);
}

/** What clips, sounds and pictures come in, and the stills and subtitles that are written here. */
const MEDIA =
  'mov,matroska,avi,gif,mpegts,mpeg,flv,asf,ogg,wav,mp3,aac,flac,aiff,image2,png_pipe,jpeg_pipe,webp_pipe,bmp_pipe,tiff_pipe,pam_pipe,srt';

/**
 * A film may come from somebody else, and what it names as a clip may be a list of other people's. So whatever is opened
 * without a word on its format must be media.
 */
const openingMedia = (args: readonly string[]): string[] =>
  args.flatMap((arg, at) => {
    if (arg !== '-i') return [arg];
    const before = args.slice(0, at);
    const isKnown = before.slice(before.lastIndexOf('-i') + 1).includes('-f');
    return isKnown ? [arg] : ['-format_whitelist', MEDIA, arg];
  });

function start(program: string, args: readonly string[], options: FfmpegOptions, kept: number): Promise<Ended> {
  const { cwd, timeoutMs, stallMs = STALL_MS, signal, onLine } = options;
  const printed: Printed = { out: '', err: '' };
  if (signal?.aborted) return Promise.resolve({ ...printed, failure: new Error(CANCELLED) });

  const child = spawn(program, openingMedia(args), { cwd, windowsHide: true, stdio: ['ignore', 'pipe', 'pipe'] });
  const ended = new Promise<Ended>((resolve) => {
    let line = '';
    let done = '';
    let reason: Error | null = null;

    const settle = (failure: Error | null): void => {
      clearTimeout(limit);
      clearTimeout(stall);
      signal?.removeEventListener('abort', abort);
      resolve({ ...printed, failure: reason ?? failure });
    };
    const end = (why: Error): void => {
      reason ??= why;
      child.kill('SIGKILL');
      setTimeout(() => settle(why), ENDS_WITHIN_MS).unref();
    };
    const abort = (): void => end(new Error(CANCELLED));
    const timedOut = (ms: number) => (): void =>
      end(
        new Error(
          `ffmpeg timed out after ${Math.round(ms / 1000)}s (killed). The render was stopped to avoid a permanent ` +
            `freeze — try fewer/shorter clips or a simpler transition. ${lastWords(printed.err, 300)}`,
        ),
      );
    const limit = timeoutMs ? setTimeout(timedOut(timeoutMs), timeoutMs) : undefined;
    let stall: NodeJS.Timeout | undefined = setTimeout(timedOut(stallMs), stallMs);

    const read = (text: string): void => {
      const lines = (line + text).split(/[\r\n]/);
      line = tail(lines.pop()!, kept);
      for (const whole of lines) {
        const progress = parseProgress(whole);
        const now = progress ? `${progress.frame} ${progress.seconds}` : done;
        if (now !== done) stall?.refresh();
        done = now;
        if (isRearranging(whole)) {
          // On a slow drive a long film takes longer than any other silence.
          clearTimeout(stall);
          stall = undefined;
        }
        onLine?.(whole);
      }
    };
    const collect = (name: keyof Printed) => (text: string) => {
      printed[name] = tail(printed[name] + text, kept);
      if (name === 'err') read(text);
    };
    child.stdout.setEncoding('utf8').on('data', collect('out'));
    child.stderr.setEncoding('utf8').on('data', collect('err'));
    signal?.addEventListener('abort', abort);
    // More than one may come: on Windows a process that is just ending can't be killed.
    child.on('error', settle);
    child.once('close', (code) => settle(failureOf(code, printed.err)));
  });

  const pass: Running = { kill: () => void child.kill('SIGKILL'), ended };
  running.add(pass);
  void ended.then(() => running.delete(pass));
  guard(child);
  return ended;
}

/** Runs a pass that writes a file; fails with the last words of FFmpeg. */
export async function runFfmpeg(program: string, args: readonly string[], options: FfmpegOptions = {}): Promise<void> {
  const { failure } = await start(program, args, options, KEPT_OF_A_PASS);
  if (failure) throw failure;
}

/** Runs an analysis and answers what was printed, however it ended. */
export async function runFfmpegCapture(program: string, args: readonly string[], options: FfmpegOptions = {}): Promise<Printed> {
  const { out, err, failure } = await start(program, args, options, KEPT_OF_AN_ANALYSIS);
  return { out, err: err || (failure?.message ?? '') };
}
