import assert from 'node:assert/strict';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { SAMPLE_RATE } from '../encoding.ts';
import { findFfmpeg } from '../ffmpeg/find.ts';
import { runFfmpeg } from '../ffmpeg/run.ts';
import { cutStretches, type Sound, stretchArgs } from './sound.ts';

const program = findFfmpeg(process.platform, process.env) ?? 'ffmpeg';
const folder = await mkdtemp(join(tmpdir(), 'sound-'));
after(() => rm(folder, { recursive: true, force: true }));

const SOUND: Sound = { shotId: '', input: '', startTime: 0, duration: 1, inOffset: 0, gain: 1, volumeKeyframes: [], speed: 1, bed: false };

/** The left channel of a stretch. */
async function heard(from: number, to: number, sounds: Sound[]): Promise<number[]> {
  const file = join(folder, 'stretch.wav');
  await runFfmpeg(program, stretchArgs({ from, to, sounds }, file), { cwd: folder });
  const bytes = await readFile(file);
  const data = bytes.indexOf('data') + 8;
  return Array.from({ length: (bytes.length - data) / 4 }, (_, i) => bytes.readInt16LE(data + 4 * i) / 32768);
}

test('a sound neither drops out after a cut nor clicks where two stretches meet', async () => {
  const input = join(folder, 'tone.mp3');
  await runFfmpeg(program, ['-f', 'lavfi', '-i', 'sine=f=200:d=12:r=44100', '-af', 'volume=4', input]);
  const music: Sound = { ...SOUND, input, startTime: 0.0123, inOffset: 3.0717, duration: 8 };
  const whole = [...(await heard(0, 2.5, [music])), ...(await heard(2.5, 5, [music]))];
  assert.equal(whole.length, 5 * SAMPLE_RATE);
  // A tone bends evenly: at a click, or where it begins late, it does not.
  const begin = Math.ceil(0.014 * SAMPLE_RATE);
  const bends = whole.slice(begin, -1).map((value, i) => Math.abs(whole[begin + i - 1]! - 2 * value + whole[begin + i + 1]!));
  const even = 0.5 * (2 * Math.PI * 200 / SAMPLE_RATE) ** 2;
  const click = bends.findIndex((bend) => bend > 8 * even);
  assert.equal(click, -1, `${bends[click]} at ${(begin + click) / SAMPLE_RATE}`);
  for (let at = begin; at + 480 < whole.length; at += 480) assert.ok(Math.max(...whole.slice(at, at + 480)) > 0.3, `silent at ${at / SAMPLE_RATE}`);
});

test('under music, no stretch ends within a sound that is retimed', () => {
  const music = { ...SOUND, duration: 400 };
  const fast = [40, 170, 340].map((startTime) => ({ ...SOUND, startTime, duration: 25, speed: 2 }));
  assert.deepEqual(cutStretches([music, ...fast], 0, 400).map(({ to }) => to), [170, 340, 400]);
  assert.deepEqual(cutStretches([music], 0, 400).map(({ to }) => to), [180, 360, 400]);
});

test('a volume of many points is followed to its end', async () => {
  // Comes in frames of a tenth of a second.
  const input = join(folder, 'level.flac');
  await runFfmpeg(program, ['-f', 'lavfi', '-i', 'aevalsrc=0.5|0.5:s=48000:d=20', input]);
  const volumeKeyframes = Array.from({ length: 200 }, (_, i) => ({ time: i / 10, value: i % 2 ? 1 : 0.5 }));
  const sounds = Array.from({ length: 40 }, () => ({ ...SOUND, input, duration: 20, gain: 1 / 40, volumeKeyframes }));
  const stretches = cutStretches(sounds, 0, 20);
  // What Windows takes at most.
  const lengths = stretches.map((stretch) => stretchArgs(stretch, 'out.wav').join(' ').length);
  assert.ok(Math.max(...lengths) < 32_767, lengths.join());
  const { from, to } = stretches.at(-1)!;
  const end = await heard(from, to, sounds);
  const peak = end[Math.round((19.95 - from) * SAMPLE_RATE)]!;
  assert.ok(Math.abs(peak - 0.5) < 0.01, `${peak}`);

  const fade = { ...SOUND, input, duration: 20, volumeKeyframes: [{ time: 0, value: 0 }, { time: 1800, value: 1 }] };
  const [quiet, loud] = [await heard(0, 1, [fade]), await heard(10, 11, [fade])];
  assert.ok(Math.abs(quiet[24_000]!) < 0.001 && Math.abs(loud[24_000]! - 0.5 * (10.5 / 1800)) < 0.0002, `${loud[24_000]}`);
});
