import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { inTemporaryFolder } from '../../files/temporaryFolder.ts';
import { COLOUR_FLAGS, FILM_COLOURS, natural, TO_FILM } from '../../render/encoding.ts';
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
  const width = Math.floor(Math.min(WIDEST, probed.squareW || WIDEST) / 2) * 2;
  const args = [
    '-y', '-i', clip, ...(seconds ? ['-t', String(seconds)] : []), '-vf', [...natural(probed, `scale=${width}:-2`), TO_FILM, FILM_COLOURS].join(),
    '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '26', '-pix_fmt', 'yuv420p', ...COLOUR_FLAGS, ...sound, '-movflags', '+faststart',
  ];
  return inTemporaryFolder(platform.folders.temp, 'zemro-upload-', async (folder) => {
    const path = join(folder, 'copy.mp4');
    await runFfmpeg(program, [...args, path], { timeoutMs: COPY_MS, signal });
    return readFile(path);
  });
}
