import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { randomBase36, timeStamp } from '../../core/ids.ts';
import type { Probed } from '../../render/ffmpeg/probes.ts';
import { runFfmpeg } from '../../render/ffmpeg/run.ts';
import type { Studio } from '../../studio.ts';

const WIDEST = 1280;
export const COPY_MS = 5 * 60_000;

type Copy = {
  clip: string;
  probed: Probed;
  /** The arguments for its sound. */
  sound: readonly string[];
  /** Longer clips are cut off. */
  seconds?: number;
};

/** A clip small enough to travel. */
export async function uploadCopy(
  { platform }: Studio,
  program: string,
  { clip, probed, sound, seconds }: Copy,
  signal: AbortSignal,
): Promise<Buffer<ArrayBuffer>> {
  const width = Math.floor(Math.min(WIDEST, probed.w || WIDEST) / 2) * 2;
  const path = join(platform.folders.temp, `zemro_upload_${timeStamp()}${randomBase36(5)}.mp4`);
  const args = [
    '-y', '-i', clip, ...(seconds ? ['-t', String(seconds)] : []), '-vf', `scale=${width}:-2`,
    '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '26', '-pix_fmt', 'yuv420p', ...sound, '-movflags', '+faststart', path,
  ];
  try {
    await runFfmpeg(program, args, { timeoutMs: COPY_MS, signal });
    return await readFile(path);
  } finally {
    await rm(path, { force: true });
  }
}
