import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildReport, checkRow, type MediaRow, parseProbe, type ProbeResult, reportHint } from './mediaReport.ts';

test("FFmpeg's report on one file is read", () => {
  const clip = `Input #0, mov,mp4,m4a,3gp,3g2,mj2, from 'a 64x64.mp4':
  Duration: 00:01:05.04, start: 0.000000, bitrate: 1205 kb/s
  Stream #0:0[0x1](und): Video: h264 (High) (avc1 / 0x31637661), yuv420p(tv, bt709), 1280x720 [SAR 1:1 DAR 16:9], 24 fps
  Stream #0:1[0x2](und): Audio: aac (LC) (mp4a / 0x6134706D), 44100 Hz, stereo, fltp, 128 kb/s
At least one output file must be specified`;
  const song = `  Duration: N/A, bitrate: N/A
  Stream #0:0: Audio: pcm_s16le, 44100 Hz, mono
  Stream #0:1: Video: mjpeg (Baseline), yuvj420p(pc), 600x600, 90k tbr (attached pic)`;
  const phone = `${clip}\n    Side data:\n      displaymatrix: rotation of -90.00 degrees`;
  const nothing: ProbeResult = { w: 0, h: 0, dur: 0, hasVideo: false, hasAudio: false, vcodec: '', acodec: '' };
  const streams = { hasVideo: true, hasAudio: true };
  const cases: [string | undefined, ProbeResult][] = [
    [clip, { ...streams, w: 1280, h: 720, dur: 65.04, vcodec: 'h264', acodec: 'aac' }],
    [phone, { ...streams, w: 720, h: 1280, dur: 65.04, vcodec: 'h264', acodec: 'aac' }],
    [song, { ...streams, w: 600, h: 600, dur: 0, vcodec: 'mjpeg', acodec: 'pcm_s16le' }],
    ['Invalid data found when processing input', nothing],
    [undefined, nothing],
  ];
  for (const [report, expected] of cases) assert.deepEqual(parseProbe(report), expected);
});

const probe = (dur: number, more: Partial<ProbeResult> = {}): ProbeResult => ({
  w: 1280, h: 720, dur, hasVideo: true, hasAudio: true, vcodec: 'h264', acodec: 'aac', ...more,
});

test('every fault of a clip or a recording is found, and nothing that is no fault', () => {
  const clip = { videoRel: 'a.mp4', shotDur: 3 };
  const voice = { voRel: 'a.mp3', voText: 'Hello.' };
  const cases: [MediaRow, string[]][] = [
    [{}, []],
    [{ ...clip, videoFehlt: true, videoProbe: probe(9) }, ['clip_weg']],
    [clip, []],
    [{ ...clip, videoProbe: probe(3, { hasVideo: false }) }, ['clip_kaputt']],
    [{ ...clip, videoProbe: probe(0) }, ['clip_kaputt']],
    [{ ...clip, videoProbe: probe(3.5) }, []],
    [{ ...clip, videoProbe: probe(3.6) }, ['clip_laenge']],
    [{ ...clip, videoProbe: probe(5, { hasAudio: false }) }, ['clip_stumm', 'clip_laenge']],
    [{ ...clip, videoProbe: probe(3), bestellt: { h: 1080 } }, ['clip_kleiner']],
    [{ ...clip, videoProbe: probe(3, { h: 0 }), bestellt: { h: 1080 } }, []],
    [{ voText: 'Hello.' }, ['vo_fehlt']],
    [{ ...voice, voText: ' ', voProbe: probe(0) }, []],
    [{ ...voice, voProbe: probe(0), voStale: true }, ['vo_kaputt', 'vo_veraltet']],
    [{ ...voice, voProbe: probe(4.25), voPlanSec: 4 }, []],
    [{ ...voice, voProbe: probe(9), voPlanSec: 4, shotDur: 3 }, ['vo_zu_lang']],
    // The film makes room for the line, and a clip has to last as long.
    [{ ...voice, voProbe: probe(3.3), voPlanSec: 4, shotDur: 3 }, []],
    [{ ...clip, videoProbe: probe(3), filmSec: 4 }, ['clip_laenge']],
    [{ ...clip, videoProbe: probe(4), filmSec: 4 }, []],
  ];
  for (const [row, codes] of cases) {
    assert.deepEqual(checkRow(row).map(({ code }) => code), codes, JSON.stringify(row));
  }
});

test('a recording the cut would break off names the missing time and the remedy', () => {
  const [finding] = checkRow({ code: 'A1', voRel: 'a.mp3', voText: 'Hello.', voProbe: probe(4.26), voPlanSec: 4 });
  assert.equal(finding?.shot, 'A1');
  assert.match(finding.text, /dauert 4\.26 s, .* nur 4 s ein \(0\.26 s zu wenig\).* mindestens 5 s setzen\.$/);
});

test('the report counts what is there and says what to do first', () => {
  const silent: MediaRow = { videoRel: 'a.mp4', videoProbe: probe(3, { hasAudio: false }) };
  const unspoken: MediaRow = { voText: 'Hello.' };
  const gone: MediaRow = { videoRel: 'b.mp4', videoFehlt: true, voRel: 'b.mp3' };
  const report = buildReport([silent, unspoken, gone]);
  assert.deepEqual(report.summary, { geprueft: 3, mitClip: 1, mitStimme: 1, hoch: 1, warn: 1, info: 1 });
  const cases: [MediaRow[], RegExp][] = [
    [[silent, unspoken, gone], /^Es gibt 1 schwere/],
    [[silent, unspoken], /^Es gibt 1 Warnung/],
    [[silent], /messbar in Ordnung/],
    // No model makes clips as short as most shots.
    [[{ videoRel: 'a.mp4', shotDur: 2, videoProbe: probe(4) }], /messbar in Ordnung/],
    [[{ videoRel: 'a.mp4', shotDur: 6, videoProbe: probe(4) }], /^Es gibt 1 Warnung/],
    [[], /^Nichts zu prüfen/],
  ];
  for (const [rows, hint] of cases) assert.match(reportHint(buildReport(rows)), hint);
});
