import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer, type AddressInfo, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { stillClock } from '../../../test/support/clock.ts';
import { hundredths } from '../../core/rounding.ts';
import { findFfmpeg, ffmpegPlaces } from './find.ts';
import { extractVideoPoster, measureGain, measureLoudness, probeMedia } from './probes.ts';
import { endFfmpeg, type FfmpegOptions, runFfmpeg, runFfmpegCapture } from './run.ts';

const ffmpeg = findFfmpeg(process.platform, process.env) ?? 'ffmpeg';
const folder = await mkdtemp(join(tmpdir(), 'ffmpeg-run-'));
after(() => rm(folder, { recursive: true, force: true }));

/** A program that behaves as the script says, in place of FFmpeg. */
const pass = (script: string, options?: FfmpegOptions): Promise<void> => runFfmpeg(process.execPath, ['-e', script], options);
const FOREVER = 'setInterval(() => {}, 1000)';

test('a pass that fails tells the last words of FFmpeg', async () => {
  const long = `process.stderr.write('x'.repeat(50000) + 'y'.repeat(400), () => process.exit(1))`;
  await assert.rejects(pass(long), { message: `ffmpeg exited 1 — ${'y'.repeat(400)}` });
  const full = `process.stderr.write('Error writing trailer of cut.mp4: No space left on device\\n')`;
  await assert.rejects(pass(full), { code: 'ENOSPC' });
  const free = `process.stderr.write("[vost#0:0 @ 0x5] Unknown encoder 'libx264'\\nError opening output files: Encoder not found\\n", () => process.exit(8))`;
  await assert.rejects(pass(free), /can’t write films.*RPM Fusion/);
  await assert.rejects(runFfmpeg(join(folder, 'none'), []), { code: 'ENOENT' });
  const { out, err } = await runFfmpegCapture(join(folder, 'none'), []);
  assert.equal(out, '');
  assert.match(err, /ENOENT/);
});

test('a pass that stands still is ended, one that goes on is not', async (t) => {
  const clock = stillClock(t);
  const line = (frame: string): string => `frame= ' + ${frame} + ' fps=25 time=00:00:01.00 speed=1x`;
  const moving = `let n = 0; setInterval(() => { process.stderr.write('${line('n')}\\r'); if (++n > 5) process.exit(); }, 5)`;
  const standing = `setInterval(() => process.stderr.write('${line('7')}\\r'), 5)`;
  const heard: string[] = [];
  const onLine = (text: string): void => {
    heard.push(text);
    clock.moveOn(2000);
  };
  await pass(moving, { stallMs: 3000, onLine });
  assert.match(heard.at(-1)!, /^frame= 5 /);
  await assert.rejects(pass(standing, { stallMs: 3000, onLine }), /^Error: ffmpeg timed out after 3s \(killed\)/);
  // What follows this line is as silent as the film is long.
  const rearranging = `process.stderr.write('[mp4 @ 0x5] Starting second pass: moving the moov atom to the beginning of the file\\n')`;
  await pass(rearranging, { stallMs: 1000, onLine });
  await assert.rejects(pass(moving, { timeoutMs: 5000, onLine }), /timed out/);
});

test('a pass ends with its own work, and all of them with the studio', async () => {
  const results: string[] = [];
  const started = (name: string, options?: FfmpegOptions) =>
    pass(FOREVER, options).catch((error: Error) => void results.push(`${name}: ${error.message}`));
  const job = new AbortController();
  const all = [started('render'), started('speech'), started('job', { signal: job.signal })];
  job.abort();
  await all[2];
  assert.deepEqual(results, ['job: cancelled']);
  await endFfmpeg();
  await Promise.all(all);
  assert.equal(results.length, 3);
  await assert.rejects(pass(FOREVER, { signal: job.signal }), /cancelled/);
});

test('no pass outlives the studio, even one that is killed', async (t) => {
  const server = createServer().listen(0, '127.0.0.1');
  t.after(() => server.close());
  await once(server, 'listening');
  const script = join(folder, 'studio.mjs');
  const inner = `require('node:net').connect(${(server.address() as AddressInfo).port}, '127.0.0.1')`;
  await writeFile(script, `import { runFfmpeg } from '${new URL('run.ts', import.meta.url).href}';
    await runFfmpeg(process.execPath, ['-e', ${JSON.stringify(inner)}]);`);
  const studio = spawn(process.execPath, ['--import', import.meta.resolve('tsx'), script], { stdio: 'inherit' });
  t.after(() => studio.kill('SIGKILL'));
  // The line ends with the pass.
  const [line] = (await once(server, 'connection')) as [Socket];
  line.resume();
  studio.kill('SIGKILL');
  await once(line, 'close');
});

test('media are probed, measured and shown by one frame', async () => {
  const clip = join(folder, 'a clip.mp4');
  const poster = join(folder, 'poster.jpg');
  await runFfmpeg(ffmpeg, ['-f', 'lavfi', '-i', 'testsrc=s=64x48:d=1', '-f', 'lavfi', '-i', 'sine=d=1', clip]);
  assert.deepEqual(await probeMedia(ffmpeg, clip), {
    w: 64, h: 48, dur: 1, shown: 1, hasVideo: true, hasAudio: true, vcodec: 'h264', acodec: 'aac', isSilentlyHd: false, isHdr: false, squareW: 64,
  });
  assert.equal((await probeMedia(ffmpeg, join(folder, 'none.mp4'))).dur, 0);
  for (const kind of ['mp4', 'webm', 'mkv']) {
    const heard = join(folder, `heard.${kind}`);
    await runFfmpeg(ffmpeg, ['-f', 'lavfi', '-i', 'testsrc=s=64x48:r=24:d=2.04', '-f', 'lavfi', '-i', 'sine=d=6', heard]);
    const { dur, shown } = await probeMedia(ffmpeg, heard);
    assert.deepEqual([Math.round(dur), Math.round(shown), hundredths(shown)], [6, 2, shown], kind);
  }
  const recorded = join(folder, 'recorded.webm');
  await runFfmpeg(ffmpeg, ['-f', 'lavfi', '-i', 'testsrc=s=64x48:d=2', '-live', '1', recorded]);
  const live = await probeMedia(ffmpeg, recorded);
  assert.deepEqual([live.dur, Math.round(live.shown)], [0, 2]);
  // Loud at first and silent then: by its first seconds it would be far shorter.
  const uneven = join(folder, 'uneven.aac');
  await runFfmpeg(ffmpeg, ['-f', 'lavfi', '-i', "aevalsrc='(random(0)-0.5)*lt(t,4)':d=10", '-q:a', '2', uneven]);
  assert.ok(Math.abs((await probeMedia(ffmpeg, uneven)).dur - 10) < 0.1);
  assert.ok(await extractVideoPoster(ffmpeg, clip, poster));
  assert.equal((await probeMedia(ffmpeg, poster)).w, 64);
  assert.equal(await extractVideoPoster(ffmpeg, join(folder, 'none.mp4'), poster), false);
  const loudness = await measureLoudness(ffmpeg, ['-i', clip], { I: '-16', TP: '-1.5', LRA: '11' });
  assert.ok(loudness !== 'silent' && Number(loudness.input_i) < -15);
  const gain = await measureGain(ffmpeg, ['-i', clip], { I: '-16', TP: '-1.5', LRA: '11' });
  assert.ok(Math.abs(Number(loudness.input_i) + gain! + 16) < 0.4, `${gain}`);
  assert.equal(await measureGain(ffmpeg, ['-i', clip], { I: '-1', TP: '-1.5', LRA: '11' }), null);
});

test('a list of other clips is no clip', async () => {
  await runFfmpeg(ffmpeg, ['-f', 'lavfi', '-i', 'testsrc=s=64x48:d=1', join(folder, 'own.mp4')]);
  const lists = ['#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:1,\nown.mp4\n#EXT-X-ENDLIST\n', 'ffconcat version 1.0\nfile own.mp4\n'];
  for (const list of lists) {
    const clip = join(folder, 'list.mp4');
    await writeFile(clip, list);
    assert.equal((await probeMedia(ffmpeg, clip)).hasVideo, false);
    await assert.rejects(runFfmpeg(ffmpeg, ['-y', '-i', clip, join(folder, 'copy.mp4')]), /not on whitelist|Invalid data/);
  }
});

test('FFmpeg is looked for where each system keeps its programs', () => {
  assert.deepEqual(ffmpegPlaces('win32', { Path: 'C:\\Tools;' }), ['C:\\Tools\\ffmpeg.exe']);
  assert.equal(ffmpegPlaces('linux', { PATH: '/usr/bin:/bin' })[1], '/bin/ffmpeg');
  const onMac = ffmpegPlaces('darwin', { PATH: '/usr/bin' });
  assert.ok(onMac.indexOf('/opt/homebrew/opt/ffmpeg-full/bin/ffmpeg') < onMac.indexOf('/usr/bin/ffmpeg'));
  assert.ok(onMac.includes('/opt/homebrew/bin/ffmpeg'));
});
