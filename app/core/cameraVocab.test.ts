/*
 * Checks how loosely written camera fields become fixed codes, and how a move becomes the sentence
 * a video model gets.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { moveToMotion, splitCamera } from './cameraVocab.ts';

test('size and view are told apart, wherever an older shot kept them', () => {
  // Each row gives size field, view field, then the expected size and view. A view in its own
  // field wins over one in the size field, so POV with DUTCH gives DUTCH.
  const cases: [unknown, unknown, string, string][] = [
    ['POV', '', '', 'POV'],
    ['ws', 'pov', 'WS', 'POV'],
    ['POV', 'DUTCH', '', 'DUTCH'],
    ['WS', 'from the roof', 'WS', ''],
    ['OTS-A', undefined, '', ''],
    ['CU-2', 'POV1', '', ''],
    [' mcu ', undefined, 'MCU', ''],
    ['Medium close-up', 'low angle', '', ''],
    [null, { view: 'POV' }, '', ''],
  ];
  for (const [cameraType, view, size, seenFrom] of cases) {
    assert.deepEqual(splitCamera(cameraType, view), { size, view: seenFrom }, JSON.stringify([cameraType, view]));
  }
});

test('a camera move becomes a motion instruction, whoever wrote it', () => {
  const tail = ' Everything else keeps doing what it is doing; do not add a new action.';
  const dollyIn =
    'Camera move: the camera moves BODILY closer to the subject (dolly in), the framing tightening.' + tail;
  // Push-in and DOLLY IN reduce to different keys with the same wording. The crane text matches no
  // key, so its own words stay, on one line and without the final full stop, which the sentence
  // adds itself.
  const cases: [unknown, string][] = [
    [undefined, ''],
    [' \n ', ''],
    ['Push-in', dollyIn],
    ['DOLLY IN', dollyIn],
    ['crane\n  up past the Roof.', `Camera move: crane up past the Roof.${tail}`],
  ];
  for (const [move, motion] of cases) assert.equal(moveToMotion(move), motion);
});
