import { writeFile } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { limited } from '../../core/limited.ts';
import { COLOUR_FLAGS, FILM_COLOURS, TO_FILM } from '../encoding.ts';
import { probeMedia } from '../ffmpeg/probes.ts';
import { runFfmpeg } from '../ffmpeg/run.ts';
import { sideBySide } from '../film/sideBySide.ts';
import { cutStretches, stretchArgs, type Sound } from '../film/sound.ts';
import type { AnimaticFormat } from '../types.ts';

/** A file in the export's folder, how many seconds it is shown, and the whole path of the sound that begins with it. */
export type Still = { name: string; seconds: number; sound: string };

export type Animatic = { format: AnimaticFormat; width: number; height: number; fps: number; quality: number; stills: readonly Still[] };

const CRF: Readonly<Record<number, string>> = { 8: '16', 4: '19', 2: '23' };

const ENCODING: Readonly<Record<AnimaticFormat, (quality: number) => { pixels: string; picture: string[]; sound: string[] }>> = {
  mp4: (quality) => ({
    pixels: 'yuv420p',
    picture: ['-c:v', 'libx264', '-preset', 'medium', '-crf', CRF[quality]!, '-movflags', '+faststart'],
    sound: ['-c:a', 'aac', '-b:a', '192k'],
  }),
  webm: (quality) => ({
    pixels: 'yuv420p',
    // Seven times as fast as by itself, at the same size.
    picture: ['-c:v', 'libvpx-vp9', '-b:v', `${quality}M`, '-row-mt', '1', '-cpu-used', '4', '-deadline', 'good'],
    sound: ['-c:a', 'libopus', '-b:a', '192k'],
  }),
  mov: () => ({ pixels: 'yuv422p10le', picture: ['-c:v', 'prores_ks', '-profile:v', '3'], sound: ['-c:a', 'pcm_s16le'] }),
};

export const lengthOf = (stills: readonly Still[]): number => stills.reduce((sum, { seconds }) => sum + seconds, 0);

/** The sounds that can be heard: each from its still on, to its own end. */
async function soundsOf(stills: readonly Still[], program: string, signal: AbortSignal): Promise<Sound[]> {
  const inTurn = limited(availableParallelism());
  let startTime = 0;
  const sounds = stills.map(async ({ seconds, sound: input }) => {
    const at = startTime;
    startTime += seconds;
    const { hasAudio, dur: duration } = input ? await inTurn(() => probeMedia(program, input, signal)) : { hasAudio: false, dur: 0 };
    const rest = { shotId: '', inOffset: 0, gain: 1, speed: 1, volumeKeyframes: [], bed: false };
    return hasAudio && duration > 0 ? [{ ...rest, input, startTime: at, duration }] : [];
  });
  return (await Promise.all(sounds)).flat();
}

const concat = async (path: string, files: readonly (readonly [name: string, seconds?: number])[]): Promise<void> =>
  writeFile(path, files.map(([name, seconds]) => `file '${name}'\n${seconds === undefined ? '' : `duration ${seconds.toFixed(6)}\n`}`).join(''));

/** Writes the film, working in the folder of its stills, and answers how many of its sounds are in it. */
export async function encodeAnimatic(animatic: Animatic, program: string, folder: string, output: string, signal: AbortSignal): Promise<number> {
  const { format, width, height, fps, quality, stills } = animatic;
  const frames = Math.max(1, Math.round(lengthOf(stills) * fps));
  const sounds = await soundsOf(stills, program, signal);
  const stretches = sounds.length ? cutStretches(sounds, 0, frames / fps) : [];
  const wav = (i: number): string => `sound${i}.wav`;
  const options = { cwd: folder, signal };
  const mixes = stretches.map((stretch, i) => (either: AbortSignal) => runFfmpeg(program, stretchArgs(stretch, wav(i)), { ...options, signal: either }));
  await sideBySide(mixes, availableParallelism(), signal);

  // Once more at the end, where the length of a still would else be passed over.
  await concat(join(folder, 'list.txt'), [...stills.map(({ name, seconds }) => [name, seconds] as const), [stills.at(-1)!.name]]);
  await concat(join(folder, 'sounds.txt'), stretches.map(({ from, to }, i) => [wav(i), to - from]));
  const { pixels, picture, sound } = ENCODING[format](quality);
  const list = (name: string): string[] => ['-f', 'concat', '-safe', '0', '-i', name];
  const filters = [
    `scale=${width}:${height}:force_original_aspect_ratio=decrease`, `pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2`,
    // On the straight way from the colours of pictures to those of films, some light is lost.
    'format=gbrp', TO_FILM, `format=${pixels}`, FILM_COLOURS, 'setsar=1',
    // Last, so that a still is worked on only once.
    `fps=${fps}`, `trim=end_frame=${frames}`,
  ];
  await runFfmpeg(program, [
    '-y', ...list('list.txt'), ...(sounds.length ? [...list('sounds.txt'), '-map', '0:v', '-map', '1:a'] : []),
    '-vf', filters.join(), ...picture, ...COLOUR_FLAGS, ...(sounds.length ? sound : []), '-r', String(fps),
    // The name that was chosen may not say.
    '-f', format, output,
  ], options);
  return sounds.length;
}
