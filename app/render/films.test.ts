/*
 * Renders small films through renderHandlers with a real FFmpeg and judges them by what the
 * finished files hold. A hook first draws the source media into one shared folder. Each test then
 * calls openStudio, which writes the project file beside those media and queues the path that the
 * film is to go to. The test orders a film or a plan, and look() turns a finished film back into
 * frames, streams, colours and silences that can be compared with sums done by hand. Folder and
 * project file are shared by the tests, so these have to run one after another.
 */
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test, type TestContext } from 'node:test';
import { when } from '../../test/support/gate.ts';
import { showFilm } from '../../test/support/openFilm.ts';
import { testStudio, type TestStudio } from '../../test/support/studio.ts';
import type { SubtitleCue } from '../project/records.ts';
import { beginSession } from '../session.ts';
import { FILM_COLOURS, TO_FILM } from './encoding.ts';
import { findFfmpeg } from './ffmpeg/find.ts';
import { runFfmpeg, runFfmpegCapture } from './ffmpeg/run.ts';
import { renderHandlers } from './renderHandlers.ts';
import type { FinalCutRequest, TimelineExportRequest } from './types.ts';

const ffmpeg = findFfmpeg(process.platform, process.env) ?? 'ffmpeg';
/** No alphabet has a letter there. */
const NO_LETTER = '\u0378';
/**
 * Both sides are even and the rate is above zero, so readFormat hands them on unchanged. Expected
 * frame counts below are seconds times 24.
 */
const FORMAT = { width: 96, height: 54, fps: 24 };
/**
 * Empty until the first hook has run, so file() gives a usable path only inside hooks and tests.
 */
let folder = '';
const file = (name: string): string => join(folder, name);
/**
 * The output comes last, so whatever stands after the last input in args applies to it. With -y a
 * name can be written again, as the loops over edge.ppm and grey.ppm do.
 */
const make = (name: string, ...args: string[]): Promise<void> => runFfmpeg(ffmpeg, ['-y', ...args, file(name)]);
/**
 * Gives the options of one input only, so several can be strung together: colour() and then tone()
 * make a file with picture and sound. Without d the source would run on without end.
 */
const colour = (name: string, size = '96x54', rate = 24, seconds = 2): string[] => ['-f', 'lavfi', '-i', `color=${name}:s=${size}:r=${rate}:d=${seconds}`];
const tone = (seconds: number): string[] => ['-f', 'lavfi', '-i', `sine=d=${seconds}`];

before(async () => {
  folder = await mkdtemp(join(tmpdir(), 'films-'));
  await Promise.all([
    // Heard for longer than it is seen.
    make('red.mp4', ...colour('red', '64x64', 30), ...tone(3)),
    make('silent.mp4', ...colour('blue', '128x48', 25)),
    make('blue 50%d.gif', ...colour('blue', '40x30', 5)),
    make('green.png', ...colour('green'), '-frames:v', '1'),
    make('tone.wav', ...tone(1)),
    writeFile(file('broken.mp4'), 'not a film'),
  ]);
  // Three inputs of one second each become one clip: red until 1, green until 2, blue until 3. The
  // colour seen in a film thus tells which second of the source is playing.
  const parts = ['red', 'green', 'blue'].flatMap((name) => colour(name, '96x54', 24, 1));
  await make('rgb.mp4', ...parts, '-filter_complex', '[0:v][1:v][2:v]concat=n=3[v]', '-map', '[v]');
});
after(() => rm(folder, { recursive: true, force: true }));

/**
 * What is passed as project overrides the empty acts, and the file replaces that of the test
 * before. The temporary folder belongs to this studio, so a test can check that nothing stays
 * behind in it.
 */
async function openStudio(t: TestContext, project: object = {}): Promise<TestStudio & { api: ReturnType<typeof renderHandlers>; film: string }> {
  const studio = await testStudio(t);
  studio.platform.folders.temp = join(studio.userData, 'temp');
  await mkdir(studio.platform.folders.temp);
  beginSession(studio.session, { id: 1, username: 'a', role: 'admin', mustChangePw: false });
  showFilm(studio, folder);
  await writeFile(file('zolt-project.json'), JSON.stringify({ name: 'Metro', acts: [], ...project }));
  const film = join(studio.userData, 'film.mp4');
  // One answer serves one film. A test that renders again in the same studio has to push another.
  studio.dialogAnswers.push(film);
  return Object.assign(studio, { api: renderHandlers(studio), film });
}

/** What a film holds: its frames, the colour in the middle of its picture at some times, and when it is heard. */
async function look(film: string, times: number[] = []) {
  // Copying counts the frames as they are stored, without decoding them; the sound gets its own
  // run, since silencedetect needs it decoded.
  const { err } = await runFfmpegCapture(ffmpeg, ['-i', film, '-map', '0', '-c', 'copy', '-f', 'null', '-']);
  const { err: heard } = await runFfmpegCapture(ffmpeg, ['-i', film, '-vn', '-af', 'silencedetect=n=-40dB:d=0.1', '-f', 'null', '-']);
  const colours = await Promise.all(
    times.map(async (time) => {
      // The times are read side by side, so each needs a file name of its own.
      const picture = `${film}.${time}.ppm`;
      await runFfmpeg(ffmpeg, ['-ss', String(time), '-i', film, '-frames:v', '1', '-vf', 'crop=2:2', picture]);
      const [red, green, blue] = (await readFile(picture)).subarray(-3);
      // A PPM ends with its points, so the last three bytes are one point and the header needs no
      // parsing. FFmpeg's “green” is only 128 bright, which the limit of 80 still lets through; a
      // blend of two strong colours would read as “red+green”.
      return [['red', red], ['green', green], ['blue', blue]].flatMap(([name, value]) => (Number(value) > 80 ? [name] : [])).join('+') || 'black';
    }),
  );
  // FFmpeg rewrites its progress line after a carriage return, so only the last piece has the
  // final count. Streams are taken from before “Output”, or they would be listed twice; subtitles
  // answer with their language, others with their kind. Silences are a flat list of starts and
  // ends by turns. A start just below zero rounds to -0, which strict comparison tells from 0, and
  // Math.max makes it 0.
  return {
    frames: Number(/frame=\s*(\d+)[^\r\n]*\s*\n/.exec(err.split(/\r/).at(-1)!)?.[1]),
    streams: [...err.split('Output')[0]!.matchAll(/Stream #0:\d+\S*?(?:\((\w+)\))?: (\w+)/g)].map(([, language, kind]) => (kind === 'Subtitle' ? language : kind)),
    colours,
    silences: [...heard.matchAll(/silence_(?:start|end): (-?[\d.]+)/g)].map(([, time]) => Math.max(0, Number(Number(time).toFixed(1)))),
  };
}

test('a film of odd media is as long as planned, and its last sound is in step', async (t) => {
  const { api, film } = await openStudio(t, {
    acts: [{ id: 'a', title: '', layers: [{ id: 'l', shots: [{ id: 'broken', code: 'S04', duration: 1 }] }] }],
  });
  // Without the missing clip the lengths are 1 + 1.02 + 3 + 1 + 2 = 8.02 seconds, and the last
  // shot begins at 6.02. A rounding error in any shot before it would show in its sound and
  // subtitle.
  const items = [
    { id: 'clip', video: 'red.mp4', duration: 1, lockDur: true, muteClipAudio: true },
    { id: 'gif', src: 'blue 50%d.gif', duration: 1.02, lockDur: true },
    { id: 'short', video: 'silent.mp4', duration: 3, lockDur: true },
    { id: 'broken', video: 'broken.mp4', src: 'green.png', duration: 1, lockDur: true },
    { id: 'gone', video: 'none.mp4' },
    { id: 'last', src: 'green.png', audio: 'tone.wav', duration: 2, lockDur: true, vo: NO_LETTER, voSpeaker: 'MARA' },
  ];
  const answer = await api.assembleFinalCut({ ...FORMAT, items, cutTemplate: 'uniform', subtitles: { languages: ['de', 'en', 'xx'], burn: 'en' } });
  assert.ok(answer.ok, JSON.stringify(answer));
  assert.deepEqual([answer.stats.clips, answer.stats.stills, answer.stats.skipped], [3, 2, 1]);
  // The broken clip is called S04 because its id is in the project; the missing one is not, so its
  // file name has to do.
  assert.deepEqual(answer.notices, [
    'Neither a clip nor a still from “none.mp4” was found; the film goes on without it.',
    'No font on this computer has all letters of the subtitles, so some are missing in the picture or shown as boxes.',
    'The clip of shot S04 can’t be read; the film shows its still instead.',
    'The subtitles in Deutsch stayed untranslated. No API key set.',
    'The subtitles in English stayed untranslated. No API key set.',
  ]);
  // silent.mp4 has 2 seconds of picture but fills 2.02 to 5.02, so 4.9 looks at a moment when it
  // would have run out at its own speed.
  const seen = await look(film, [0.5, 1.5, 4.9, 5.5]);
  assert.equal(seen.frames, Math.round(8.02 * 24));
  // The language “xx” gets no track, while the two known ones do, even with their text
  // untranslated.
  assert.deepEqual(seen.streams, ['Video', 'Audio', 'ger', 'eng']);
  assert.deepEqual(seen.colours, ['red', 'blue', 'blue', 'green']);
  // Silent up to the tone at 6.02, which lasts a second, and again from there to the end at 8.02.
  assert.deepEqual(seen.silences, [0, 6, 7, 8]);
  assert.match(await readFile(film.replace('.mp4', '.de.srt'), 'utf8'), /^1\n00:00:06,0\d\d --> 00:00:08,0\d\d\nMARA: \u0378\n$/);
});

test('a shot makes room for its line only where that is heard or read', async (t) => {
  const { api, dialogAnswers, film } = await openStudio(t);
  // The length isn't locked, so the line may change it. The voice lasts one second: the shot keeps
  // its 6 seconds when the line is neither heard nor read, and gets 1.5 for the voice or 2 for the
  // subtitle.
  const items = [{ id: 'a', src: 'green.png', duration: 6, vo: 'Come in.', voAudio: 'tone.wav' }];
  const cases = [
    [{}, 6],
    [{ voiceOver: { enabled: true } }, 1.5],
    [{ subtitles: { languages: ['de'], burn: null } }, 2],
  ] as const;
  for (const [wish, seconds] of cases) {
    const answer = await api.assembleFinalCut({ ...FORMAT, items, ...wish } as FinalCutRequest);
    assert.equal(answer.ok && answer.stats.seconds, seconds, JSON.stringify(answer));
    dialogAnswers.push(film);
  }
});

test('a slow style plays a clip to its end, and never holds its last frame', async (t) => {
  const { api, film } = await openStudio(t);
  const items = [{ id: 'a', video: 'red.mp4', duration: 1.5 }, { id: 'b', src: 'green.png', duration: 1.5 }];
  const plan = await api.cutPlan({ items, key: 'doku' });
  // The still grows from 1.5 to 3 seconds, but the clip stops at 2, where its picture ends. That
  // its sound goes on to 3 doesn't count.
  assert.deepEqual(plan.ok && plan.items.map(({ duration }) => duration), [2, 3]);
  const clip = { id: 'a', video: 'red.mp4', duration: 2 };
  // Two seconds of picture leave 1.5 from an in-point of 0.5, and 1 at double speed. A locked
  // length stays at 2 all the same.
  const trimmed = await api.cutPlan({ items: [{ ...clip, clipIn: 0.5 }, { ...clip, speed: 2 }, { ...clip, speed: 2, lockDur: true }], key: 'doku' });
  assert.deepEqual(trimmed.ok && trimmed.items.map(({ duration }) => duration), [1.5, 1, 2]);
  assert.ok((await api.assembleFinalCut({ ...FORMAT, items, cutTemplate: 'doku', hardCuts: true })).ok);
  assert.equal((await look(film)).frames, 5 * 24);
});

test('a timeline is exported as it was laid out', async (t) => {
  const subtitles = [{ id: 'c', start: 3.5, end: 4.5, text: 'Here.', speaker: '' }];
  const { api, film } = await openStudio(t, { timeline: { videoClips: [], overlayClips: [], audioTracks: [], subtitles } });
  const request: TimelineExportRequest = {
    ...FORMAT,
    videoItems: [
      { id: 'a', video: 'red.mp4', startTime: 0, duration: 1, muteClipAudio: true },
      { id: 'b', video: 'red.mp4', startTime: 3, duration: 1, muteClipAudio: true, opacityKeyframes: [{ time: 0, value: 0 }, { time: 1, value: 0 }] },
    ],
    overlayItems: [{ src: 'green.png', startTime: 1.5, duration: 1, scale: 0.5 }],
    audioItems: [{ src: 'tone.wav', startTime: 4, duration: 1, gain: 1 }],
    transition: { type: 'crossfade', duration: 0.5 },
    subtitles: { languages: ['__original'], burn: null },
  };
  const answer = await api.assembleFromTimeline(request);
  assert.ok(answer.ok, JSON.stringify(answer));
  // The sound ends last, at 4 + 1, and so sets the length. The crossfade takes nothing off, since
  // a gap lies between the two clips.
  assert.deepEqual([answer.stats.totalDur, answer.stats.overlays, answer.stats.audio], [5, 1, true]);
  const whole = await look(film, [0.5, 1.2, 2, 2.8, 3.9, 4.5]);
  assert.equal(whole.frames, 120);
  // At 3.9 the second clip is running, but its opacity is 0 at both keyframes, so the picture
  // stays black.
  assert.deepEqual(whole.colours, ['red', 'black', 'green', 'black', 'black', 'black']);
  assert.deepEqual(whole.silences, [0, 4]);
  assert.deepEqual(whole.streams, ['Video', 'Audio', 'und']);

  const { api: again, film: part } = await openStudio(t, { timeline: { subtitles } });
  assert.ok((await again.assembleFromTimeline({ ...request, trim: { absStart: 1.5, absEnd: 4.5 } })).ok);
  // Everything moves forward by 1.5: the film lasts 3 seconds or 72 frames, 0.5 shows what was at
  // 2, and the tone comes in at 4 - 1.5 = 2.5.
  const trimmed = await look(part, [0.5, 1.2]);
  assert.deepEqual([trimmed.frames, trimmed.colours, trimmed.silences], [72, ['green', 'black'], [0, 2.5]]);
  assert.match(await readFile(part.replace('.mp4', '.__original.srt'), 'utf8'), /00:00:02,000 --> 00:00:03,000\nHere/);
});

test('what cameras record comes in its shape and its light', async (t) => {
  const { api, film } = await openStudio(t);
  // Points twice as wide as high make 48 by 54 fill a picture of 96 by 54.
  await make('wide.mp4', ...colour('gray', '48x54'), '-vf', 'setsar=2');
  // Light has to be linear before the primaries can be changed; arib-std-b67 is the HLG curve.
  // This converts the points themselves, while the colour options in the next call only label the
  // file.
  const toHdr = `${TO_FILM},${FILM_COLOURS},zscale=t=linear:npl=203,format=gbrpf32le,zscale=p=bt2020:t=arib-std-b67:m=bt2020nc:r=tv:npl=203,format=yuv420p10`;
  await make('phone.mp4', ...colour('gray'), '-vf', toHdr, '-colorspace', 'bt2020nc', '-color_trc', 'arib-std-b67', '-color_primaries', 'bt2020');
  const videoItems = ['wide.mp4', 'phone.mp4'].map((video, i) => ({ id: video, video, startTime: i, duration: 1 }));
  const answer = await api.assembleFromTimeline({ ...FORMAT, videoItems });
  assert.ok(answer.ok, JSON.stringify(answer));
  assert.deepEqual(answer.notices, []);
  for (const time of [0.5, 1.5]) {
    // Looks near the left edge, not in the middle: were the shape of the points ignored, the wide
    // clip would cover only 24 to 72 across, and this spot would be black.
    await make('edge.ppm', '-ss', String(time), '-i', film, '-frames:v', '1', '-vf', 'crop=2:2:4:4');
    const light = (await readFile(file('edge.ppm'))).at(-1)!;
    assert.ok(Math.abs(light - 128) < 6, `${light} at ${time}`);
  }
});

test('clips run from their in-point, at their speed, and as their curve says', async (t) => {
  const { api, film } = await openStudio(t);
  // Here t is the time in the shot and s the second of the source. The clip stands at 2.5, then
  // goes on from 0.5 at t = 2. Between them it doesn't run backwards: at t = 1.5 a straight line
  // would give 1.5, which is green, but blue is expected.
  const curve = [{ t: 0, s: 2.5 }, { t: 1, s: 2.5 }, { t: 2, s: 0.5 }, { t: 3, s: 1.5 }];
  const clips = [
    { duration: 1, trimStart: 1 },
    { duration: 2, trimStart: 1, speed: 2 },
    { duration: 3, remapKeyframes: curve },
    { duration: 1, trimStart: 7 },
  ];
  let startTime = 0;
  const videoItems = clips.map((clip, i) => {
    startTime += clips[i - 1]?.duration ?? 0;
    return { id: `${i}`, video: 'rgb.mp4', startTime, ...clip };
  });
  // The same curve once more as an overlay, after the last clip has ended at 7. It runs to 10,
  // hence the 240 frames.
  const overlay = { ...clips[2]!, video: 'rgb.mp4', startTime: 7, scale: 0.5 };
  assert.ok((await api.assembleFromTimeline({ ...FORMAT, videoItems, overlayItems: [overlay] })).ok);
  // The second clip shows source second 1 + 2 × (time - 1): 1.4 at 1.2 is green, 2.4 at 1.7 is
  // blue, and 4.6 at 2.8 lies past the end, where the last colour stays. The fourth clip starts
  // past the end, at 7, and is blue throughout.
  const seen = await look(film, [0.1, 0.9, 1.2, 1.7, 2.8, 3.5, 4.5, 5.2, 5.8, 6.5, 7.5, 9.2, 9.8]);
  assert.deepEqual(seen.colours, [
    'green', 'green', 'green', 'blue', 'blue',
    'blue', 'blue', 'red', 'green',
    'blue',
    'blue', 'red', 'green',
  ]);
  assert.equal(seen.frames, 240);
});

test('transitions shorten a film, and everything on it moves along', async (t) => {
  const { api, film } = await openStudio(t);
  // None but the first begins on a frame.
  const clip = (id: string, video: string, startTime: number) => ({ id, video, startTime, duration: 2.7, muteClipAudio: true });
  const answer = await api.assembleFromTimeline({
    ...FORMAT,
    videoItems: [clip('a', 'red.mp4', 0), clip('b', 'silent.mp4', 2.7), clip('c', 'red.mp4', 5.4)],
    audioItems: [{ src: 'tone.wav', startTime: 2, duration: 1 }, { src: 'tone.wav', startTime: 5.4, duration: 1 }],
    transition: { type: 'dipblack', duration: 0.5 },
    // The first voice runs on while the pictures blend.
    cues: [['Come', 2, 2.75], ['in.', 2.75, 3], ['Here.', 5.4, 6.4]].map(([text, start, end]) => ({ text, start, end, speaker: '' }) as SubtitleCue),
    subtitles: { languages: ['__original'], burn: null },
  });
  assert.ok(answer.ok, JSON.stringify(answer));
  const subtitles = await readFile(film.replace('.mp4', '.__original.srt'), 'utf8');
  // “in.” begins after the second clip's planned start of 2.7, yet keeps its time, as does the
  // voice from 2 to 3 that it belongs to. “Here.” lies behind two transitions and comes 2 × 0.5
  // earlier.
  assert.match(subtitles, /00:00:02,000 --> 00:00:02,750\nCome\n[^]*00:00:02,750 --> 00:00:03,000\nin\.\n[^]*00:00:04,400 --> 00:00:05,400\nHere\.\n/);
  // The second clip now starts at 2.2, so the first blend runs from 2.2 to 2.7 and is darkest at
  // 2.45. The film lasts 3 × 2.7 - 2 × 0.5 = 7.1 seconds, which is 170 whole frames.
  const seen = await look(film, [1, 2.45, 3.5, 6]);
  assert.deepEqual([seen.frames, seen.colours, seen.silences], [170, ['red', 'black', 'blue', 'red'], [0, 2, 3, 4.4, 5.4, 7.1]]);
});

test('overlays have the colours of the film, and can still be seen through', async (t) => {
  const { api, film } = await openStudio(t);
  // The left half is opaque red, the right half can be seen through. The backslashes keep the
  // commas inside the expression from ending the filter.
  await make('half.png', ...colour('red'), '-frames:v', '1', '-vf', 'format=rgba,geq=r=p(X\\,Y):a=255*lt(X\\,48)');
  const answer = await api.assembleFromTimeline({
    ...FORMAT,
    videoItems: ['green.png', 'half.png'].map((src, i) => ({ id: src, src, startTime: i, duration: 1 })),
    overlayItems: [{ src: 'half.png', startTime: 0, duration: 1 }],
    colorGrade: { saturation: -100, grain: 1 },
  });
  assert.ok(answer.ok, JSON.stringify(answer));
  // On the film's own track there is paper behind it.
  for (const [time, right] of [[0.5, 92], [1.5, 255]] as const) {
    // Averaging each half into one point evens out the grain. Without saturation red becomes
    // 0.2126 × 255 = 54 and green 0.7152 × 128 = 92, while the paper stays at 255.
    await make('grey.ppm', '-ss', String(time), '-i', film, '-frames:v', '1', '-vf', 'scale=2:1:flags=area');
    const points = [...(await readFile(file('grey.ppm'))).subarray(-6)];
    for (const [i, grey] of [54, 54, 54, right, right, right].entries()) assert.ok(Math.abs(points[i]! - grey) < 8, `${points.join()} at ${time}`);
  }
});

test('sounds and overlays that can’t be read are left out and told', async (t) => {
  const { api, film } = await openStudio(t);
  // At 2000 bytes it is larger than SMALLEST_SOUND, so its size alone doesn't give it away; it has
  // to be opened to be found unreadable.
  await writeFile(file('noise.bin'), Buffer.alloc(2000, 'noise'));
  const answer = await api.assembleFromTimeline({
    ...FORMAT,
    videoItems: [{ id: 'a', video: 'red.mp4', startTime: 0, duration: 2, muteClipAudio: true }],
    overlayItems: [{ video: 'noise.bin', startTime: 0, duration: 1 }, { video: 'gone.mp4', src: 'green.png', startTime: 0, duration: 1, scale: 0.5 }],
    audioItems: [{ src: 'noise.bin', startTime: 0, duration: 2 }, { src: 'gone.wav', startTime: 0, duration: 1 }, { src: 'tone.wav', startTime: 1, duration: 1 }, { src: 'tone.wav', startTime: 0, duration: 1, inOffset: 30, bed: true }],
  });
  assert.ok(answer.ok, JSON.stringify(answer));
  // The last tone starts 30 seconds into a file of one second. It adds nothing to hear, but as the
  // file can be read, no notice is due.
  assert.deepEqual(answer.notices, [
    'A sound from “gone.wav” can’t be read and was left out.',
    'A sound from “noise.bin” can’t be read and was left out.',
    'The clip from “gone.mp4” can’t be read; the film shows its still instead.',
    'The overlay from “noise.bin” can’t be read and was left out.',
  ]);
  const { overlays, overlaysFailed, audio, audioFailed } = answer.stats;
  assert.deepEqual([overlays, overlaysFailed, audio, audioFailed], [1, true, true, true]);
  const seen = await look(film, [0.5, 1.5]);
  assert.deepEqual([seen.frames, seen.colours, seen.silences], [48, ['green', 'red'], [0, 1]]);
});

test('everything else steps back while somebody speaks', async (t) => {
  const { api, film } = await openStudio(t);
  await make('deep.mp4', ...colour('red', '64x64', 24, 4), '-f', 'lavfi', '-i', 'sine=f=100:d=4');
  await make('voice.wav', '-f', 'lavfi', '-i', 'sine=f=3000:d=1');
  const items = [{ id: 'a', video: 'deep.mp4', voAudio: 'voice.wav', vo: 'Go.', duration: 4, lockDur: true }];
  assert.ok((await api.assembleFinalCut({ ...FORMAT, items, voiceOver: { enabled: true } })).ok);
  const level = async (start: number, of = film): Promise<number> => {
    // The voice is at 3000 Hz and the clip at 100, so two low passes at 300 leave just the clip to
    // be measured, even while the voice is sounding.
    const args = ['-ss', String(start), '-t', '0.5', '-i', of, '-vn', '-af', 'lowpass=f=300,lowpass=f=300,volumedetect', '-f', 'null', '-'];
    return Number(/mean_volume: (\S+)/.exec((await runFfmpegCapture(ffmpeg, args)).err)?.[1]);
  };
  const [under, alone] = [await level(0.4), await level(3)];
  assert.ok(alone - under > 3, `${under} dB under the voice, ${alone} dB without it`);

  const videoItems = [{ id: 'a', video: 'deep.mp4', startTime: 0, duration: 4 }];
  // The same file at the same time, but marked as music, must not push the clip down.
  const audioItems = [{ src: 'voice.wav', startTime: 0, duration: 1, isMusic: true }];
  const { api: again, film: other } = await openStudio(t);
  assert.ok((await again.assembleFromTimeline({ ...FORMAT, videoItems, audioItems })).ok);
  const difference = (await level(3, other)) - (await level(0.4, other));
  assert.ok(Math.abs(difference) < 1, `music presses the clip by ${difference} dB`);
});

test('a stopped render leaves the chosen file and the disk as they were', async (t) => {
  const studio = await openStudio(t);
  await writeFile(studio.film, 'the film of yesterday');
  // The process has ended by the time its number is known, so a folder named after it has no
  // living owner. The other folder carries no number and is made old instead; both must be gone at
  // the end.
  const killed = spawnSync(process.execPath, ['--version']).pid;
  const [leftover, fresh] = ['zemro-cut-aBcDeF', `zemro-cut-${killed}.aBcDeF`].map((name) => join(studio.platform.folders.temp, name)) as [string, string];
  await Promise.all([mkdir(leftover), mkdir(fresh)]);
  await utimes(leftover, 0, 0);
  // Six minutes of film at 1440p keep the render busy long enough to be stopped midway.
  const items = Array.from({ length: 40 }, (_, i) => ({ id: `s${i}`, src: 'green.png', duration: 9, lockDur: true }));
  const rendering = studio.api.assembleFinalCut({ items, resolution: '1440p' });
  const second = await studio.api.assembleFinalCut({ items });
  assert.deepEqual(second, { ok: false, error: 'A render/export is already running — cancel it first.' });
  // writeFilm tells 0 percent before the work starts, so only a higher number shows that the
  // render is under way.
  await when(() => studio.sent.some(({ payload }) => (payload as { pct: number }).pct > 0));
  assert.deepEqual(await studio.api.cancelFinalCut(), { ok: true });
  assert.deepEqual(await rendering, { ok: false, error: 'cancelled', cancelled: true });
  assert.equal(await readFile(studio.film, 'utf8'), 'the film of yesterday');
  assert.deepEqual(readdirSync(studio.platform.folders.temp), []);
  studio.dialogAnswers.push(null);
  // Closing the dialog gives no error text, unlike a running job that is stopped, which answers
  // “cancelled”.
  assert.deepEqual(await studio.api.assembleFinalCut({ items }), { ok: false, cancelled: true });
  assert.ok(!existsSync(studio.film.replace('.mp4', '.de.srt')));
});
