/*
 * Checks the setters on a small edit written as text: each answers a function, which is applied to
 * the edit, and the result is compared in the same notation.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { editOf, writtenEdit } from '../../../../../../test/support/timelineNotation.ts';
import { setClip, setCue, setSound } from './values.ts';

test('a typed value is taken however it is written, and what is none changes nothing', () => {
  const edit = editOf({ clips: 'A 0-3 B 3-6', sounds: 'music 1-4', cues: 'one 3-5' });
  const [clip, music, cue] = [edit.clips[0]!, edit.audioTracks[0]!, edit.subtitles![0]!];
  const unchanged = writtenEdit(edit);
  // Nothing, a word and a lone sign all fail to give a number.
  for (const text of ['', 'soon', '-']) {
    for (const set of [setClip(clip, 'length', text), setClip(clip, 'speed', text), setSound(music, 'start', text, new Map()), setCue(cue, 'start', text), setCue(cue, 'length', text)]) {
      assert.equal(writtenEdit(set(edit)), unchanged);
    }
  }
  // The comma counts as a decimal point and the unit is dropped; B moves up to the new end of A.
  assert.match(writtenEdit(setClip(clip, 'length', '1,5 s')(edit)), /^A 0-1.5 B 1.5-4.5/);
  assert.match(writtenEdit(setSound(music, 'start', '0.5', new Map())(edit)), /music 0.5-3.5/);
  assert.match(writtenEdit(setCue(cue, 'length', '1')(edit)), /one 3-4/);
});
