/*
 * Checks the loudness filter's text with and without a measurement, and how the ticked subtitle
 * languages are narrowed down.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LANGS } from '../film/cutting/subtitleLanguages.ts';
import { LOUDNESS, loudnormFilter, pickSubtitleLangs } from './videoStages.ts';

test('a measured film gets one gain from its beginning to its end', () => {
  const measured = { input_i: '-23.1', input_tp: '-4.2', input_lra: '6.0', input_thresh: '-33.5', target_offset: '0.4' };
  assert.equal(loudnormFilter(LOUDNESS, null), 'loudnorm=I=-16:TP=-1.5:LRA=11');
  assert.equal(
    loudnormFilter(LOUDNESS, measured),
    'loudnorm=I=-16:TP=-1.5:LRA=11:measured_I=-23.1:measured_TP=-4.2:measured_LRA=6.0:measured_thresh=-33.5:offset=0.4:linear=true',
  );
});

test('only known languages are written, each once', () => {
  // ' de' is trimmed before duplicates are dropped, so it falls together with 'de'; 'xx', the
  // blank entry and null match no language, and first-seen order stays.
  assert.deepEqual(pickSubtitleLangs([' de', 'de', 'xx', 'en', '', '__original', null], LANGS), ['de', 'en', '__original']);
  assert.deepEqual(pickSubtitleLangs('de', LANGS), []);
});
