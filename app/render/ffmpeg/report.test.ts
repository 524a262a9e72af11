/*
 * Feeds the readers of FFmpeg's reports with sample output and checks what they make of it; no
 * FFmpeg is run. The samples surround the wanted line with others much like it, because the
 * readers work on whole reports of free text. What can't be read has a different outcome for each
 * reader: null, false or an error.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isSilentlyHd, isUnfinished, lastWords, parseLevel, parseLoudness, parseProgress } from './report.ts';

test('the progress of a pass is read from its lines', () => {
  // 00:01:12.48 is 72.48 seconds. A pass over sound alone names no frame and counts as frame 0,
  // and a time that is negative or N/A counts as 0 seconds. Null is kept for lines that are no
  // progress at all, even when they hold a time.
  const cases: [string, ReturnType<typeof parseProgress>][] = [
    ['frame=  311 fps=103 q=28.0 size=     256kB time=00:01:12.48 bitrate= 168.1kbits/s speed=4.12x    ', { seconds: 72.48, frame: 311 }],
    ['size=N/A time=01:00:02.02 bitrate=N/A speed=  17x    ', { seconds: 3602.02, frame: 0 }],
    ['frame=    0 fps=0.0 q=0.0 size=       0kB time=-577014:32:22.77 bitrate=  -0.0kbits/s speed=N/A', { seconds: 0, frame: 0 }],
    ['frame=   12 fps=0.0 q=0.0 Lsize=N/A time=N/A bitrate=N/A speed=N/A', { seconds: 0, frame: 12 }],
    ['  Duration: 00:00:02.00, start: 0.000000, bitrate: 130 kb/s', null],
    ['[Parsed_showinfo_1 @ 0x55] n:   0 pts:  25600 pts_time:2', null],
  ];
  for (const [line, expected] of cases) assert.deepEqual(parseProgress(line), expected, line);
});

test('a file without its end is no finished file, whatever FFmpeg thinks of it', () => {
  // The message counts at the start of a line or behind the bracket of a muxer. The last case has
  // the same words inside a title, which must not make a good file look broken.
  const cases: [line: string, isUnfinished: boolean][] = [
    ['Error writing trailer of /films/cut.mp4: No space left on device', true],
    ['[out#0/mp4 @ 0x55d0c8] Error writing trailer: Input/output error', true],
    ['Error closing file /films/cut.mp4: No space left on device', true],
    ['[h264 @ 0x55] error while decoding MB 4 3, bytestream -7', false],
    ["  title : Error writing trailer of a lorry", false],
  ];
  for (const [line, expected] of cases) assert.equal(isUnfinished(`frame=   39 fps=0.0\n${line}\nvideo:519kB`), expected, line);
});

test('the reason of a failure is not buried under what newer copies of FFmpeg say at their end', () => {
  // The progress at the end is parted by carriage returns, not line breaks. It has to go, together
  // with the lines on finished tasks, ended threads and the empty output, for the missing filter
  // to show.
  const report = `  Stream #0:0: Video: wrapped_avframe, yuv420p, 64x48
[AVFilterGraph @ 0x55d1] No such filter: 'subtitle'
[vf#0:0 @ 0x55d0] Error sending frames to consumers: Filter not found
[vf#0:0 @ 0x55d0] Task finished with error code: -1279870712 (Filter not found)
[vf#0:0 @ 0x55d0] Terminating thread with return code -1279870712 (Filter not found)
[vost#0:0/libx264 @ 0x55d2] Could not open encoder before EOF
[vost#0:0/libx264 @ 0x55d2] Task finished with error code: -22 (Invalid argument)
[vost#0:0/libx264 @ 0x55d2] Terminating thread with return code -22 (Invalid argument)
[out#0/mp4 @ 0x55d3] Nothing was written into output file, because at least one of its streams received no packets.
frame=    0 fps=0.0 q=0.0 size=       0KiB time=N/A bitrate=N/A speed=N/A    \rframe=    0 fps=0.0 q=0.0 Lsize=       0KiB time=N/A bitrate=N/A speed=N/A    \nConversion failed!
`;
  // 183 is exactly the length of the three expected lines with the two breaks between them.
  assert.equal(
    lastWords(report, 183),
    `[AVFilterGraph @ 0x55d1] No such filter: 'subtitle'
[vf#0:0 @ 0x55d0] Error sending frames to consumers: Filter not found
[vost#0:0/libx264 @ 0x55d2] Could not open encoder before EOF`,
  );
});

test('a clip that names no colours has those of its size', () => {
  // The size in the line stays the same in every case; the number of lines is handed over
  // separately, and the case of 480 follows that.
  const line = (format: string): string => `  Stream #0:0[0x1](und): Video: h264 (High) (avc1 / 0x31637661), ${format}, 1280x720 [SAR 1:1 DAR 16:9]`;
  // The word progressive in the brackets names no colours, so such a clip still counts as silent
  // about them. One that names bt709 or bt470bg does not, and neither does a report without a
  // picture.
  const cases: [string, number, boolean][] = [
    [line('yuv420p(progressive)'), 720, true],
    [line('yuv420p'), 1080, true],
    [line('yuv420p(tv)'), 480, false],
    [line('yuv420p(tv, bt709, progressive)'), 720, false],
    [line('yuvj420p(pc, bt470bg/unknown/unknown)'), 720, false],
    ['Invalid data found', 720, false],
  ];
  for (const [report, lines, expected] of cases) assert.equal(isSilentlyHd(report, lines), expected, report);
});

/**
 * The braces in the handler line come before the JSON and more text follows it, so neither the
 * first brace nor the end of the report marks the block.
 */
const measured = (level: string, offset: string): string => `  handler {unknown}
[Parsed_loudnorm_0 @ 0x55e1fd4ff6c0]
{
	"input_i" : "${level}",
	"input_tp" : "-17.68",
	"input_lra" : "0.00",
	"input_thresh" : "-31.80",
	"normalization_type" : "linear",
	"target_offset" : "${offset}"
}
video:0kB audio:758kB subtitle:0kB other streams:0kB`;

test('the level of a sound is read from its summary', () => {
  // Threshold stands here twice and LRA three times, so the range has to come from the line with
  // LRA and a colon: 6.7, not -27.6 or -20.9.
  const summary = (loudness: string, peak: string): string => `size=N/A time=00:15:00.00 bitrate=N/A speed= 329x
[Parsed_ebur128_0 @ 0x555c9c209880] Summary:

  Integrated loudness:
    I:         ${loudness} LUFS
    Threshold: -33.7 LUFS

  Loudness range:
    LRA:         6.7 LU
    Threshold: -43.7 LUFS
    LRA low:   -27.6 LUFS
    LRA high:  -20.9 LUFS

  True peak:
    Peak:      ${peak} dBFS
`;
  assert.deepEqual(parseLevel(summary('-23.7', '-10.9')), { loudness: -23.7, range: 6.7, peak: -10.9 });
  // Silence has no peak to measure and gives null, just like a report without a summary.
  assert.equal(parseLevel(summary('-70.0', '-inf')), null);
  assert.equal(parseLevel('Conversion failed!'), null);
});

test('the loudness is read, and silence has none', () => {
  // Only these five values are kept, still as text; the kind of normalization is dropped.
  assert.deepEqual(parseLoudness(measured('-21.80', '0.00')), {
    input_i: '-21.80',
    input_tp: '-17.68',
    input_lra: '0.00',
    input_thresh: '-31.80',
    target_offset: '0.00',
  });
  // Silence is an answer of its own here and not an error, unlike the two reports below: one
  // without any loudness, and one that lacks some of the values.
  assert.equal(parseLoudness(measured('-inf', 'inf')), 'silent');
  assert.throws(() => parseLoudness('Conversion failed!'), /no loudness/);
  assert.throws(() => parseLoudness('{ "input_i": "-21.80" }'), /a part/);
});
