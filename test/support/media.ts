import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdir, readFile, rename } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import sharp from 'sharp';

/** Small real media, for whoever looks at what arrives. */

const folder = join(tmpdir(), 'zemro-test-media');

/** Made by FFmpeg once; later tests, also of other processes, find it there. */
async function kept(name: string, args: string[]): Promise<Buffer> {
  const path = join(folder, name);
  try {
    return await readFile(path);
  } catch {
    await mkdir(folder, { recursive: true });
    // Two may be asked for at once, here too.
    const begun = join(folder, `${randomUUID()}-${name}`);
    await promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...args, begun]);
    await rename(begun, path);
    return readFile(path);
  }
}

const tone = (seconds: number): string[] => ['-f', 'lavfi', '-i', `sine=frequency=330:duration=${seconds}`];
const moving = (seconds: number): string[] => ['-f', 'lavfi', '-i', `testsrc2=size=320x180:rate=24:duration=${seconds}`];

/** Long enough for a test to look at what plays, however busy the machine is. */
export const LONG = 60;

export const sound = (seconds = 2): Promise<Buffer> => kept(`tone ${seconds}.mp3`, [...tone(seconds), '-b:a', '64k']);
export const clip = (seconds = 2): Promise<Buffer> =>
  kept(`clip ${seconds}.mp4`, [
    ...moving(seconds), ...tone(seconds), '-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-c:a', 'aac', '-movflags', '+faststart',
  ]);

/** Each number has its own colour, so that tests and eyes tell the pictures apart. */
export const picture = (number: number): Promise<Buffer> =>
  sharp({ create: { width: 640, height: 360, channels: 3, background: `hsl(${(number * 67) % 360}, 60%, 45%)` } })
    .jpeg()
    .toBuffer();

/** A picture of this many bytes that the picture library can't draw, and services can. */
export function bitmap(bytes: number): Buffer {
  const content = Buffer.alloc(bytes, 'BM');
  content.writeUInt32LE(bytes, 2);
  return content;
}

const SCENE_COLOURS = ['red', 'lime', 'blue'];

/** Writes a clip of so many frames in red, green and blue, 24 a second, and answers its path. */
export async function scenes(folder: string, name: string, frames: readonly number[], size = '320x180'): Promise<string> {
  const path = join(folder, name);
  const inputs = frames.flatMap((count, index) => ['-f', 'lavfi', '-i', `color=${SCENE_COLOURS[index % 3]}:size=${size}:rate=24:duration=${count / 24}`]);
  const length = frames.reduce((sum, count) => sum + count, 0) / 24;
  await promisify(execFile)('ffmpeg', [
    '-v', 'error', ...inputs, '-f', 'lavfi', '-i', `sine=duration=${length}`,
    '-filter_complex', `concat=n=${frames.length}`, '-c:v', 'libx264', '-pix_fmt', 'yuv444p', '-c:a', 'aac', path,
  ]);
  return path;
}

/** Writes a second of somebody orange before a green screen, or in other colours, and answers its path. */
export async function greenScreen(folder: string, name: string, size: string, [screen, subject] = ['00c800', 'c8643c']): Promise<string> {
  const path = join(folder, name);
  const scene = `color=0x${screen}:size=${size}:rate=24:duration=1,format=gbrp,drawbox=iw/4:ih/4:iw/2:ih/2:0x${subject}:fill`;
  // What players presume of a clip that doesn't say.
  const colours = `scale=out_color_matrix=${Number(size.split('x')[1]) < 720 ? 'bt601' : 'bt709'}:out_range=tv,format=yuv444p`;
  await promisify(execFile)('ffmpeg', [
    '-v', 'error', '-f', 'lavfi', '-i', scene, '-f', 'lavfi', '-i', 'sine=duration=1', '-vf', colours, '-c:v', 'libx264', '-c:a', 'aac', path,
  ]);
  return path;
}
