import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newShot } from '../../../project/newShot.ts';
import { clampGrade } from '../../../project/normalForm/index.ts';
import type { Shot } from '../../../project/records.ts';
import { withFirstFrame, withPicked } from './pickedMedia.ts';

const OWN = '/home/me/own.png';
const CLIP = { src: 'a.png', srcLast: 'z.png', video: 'a.mp4', videoModel: 'Kling' };

test('whatever a picked file takes the place of stays in reach', () => {
  const cases: [shot: Partial<Shot>, changes: (shot: Shot) => Partial<Shot>, shown: string, reachable: string][] = [
    [CLIP, (shot) => withPicked(shot, { src: 'b.png', video: '' }), 'b.png', 'a.png z.png b.png a.mp4'],
    [CLIP, (shot) => withPicked(shot, { src: 'b.jpg', video: '/takes/b.mp4' }), 'b.jpg /takes/b.mp4', 'a.png z.png b.jpg a.mp4 /takes/b.mp4'],
    [{ ...CLIP, src: OWN }, (shot) => withPicked(shot, { src: 'b.png', video: '' }), 'b.png', `${OWN} z.png b.png a.mp4`],
    [{ srcLast: 'z.png' }, (shot) => withPicked(shot, { src: 'b.png', video: '' }), 'b.png z.png', 'b.png'],
    [CLIP, (shot) => withFirstFrame(shot, OWN), `${OWN} z.png`, `a.png ${OWN} a.mp4`],
    [{ ...CLIP, srcLast: '' }, (shot) => withFirstFrame(shot, 'b.png'), 'b.png a.png', 'a.png b.png a.mp4'],
    [{ src: 'a.png' }, (shot) => withFirstFrame(shot, 'a.png'), 'a.png', 'a.png'],
  ];
  for (const [index, [fields, change, shown, reachable]] of cases.entries()) {
    const match = { a: [1, 1, 1], b: [0, 0, 9], lut: '' };
    const before = newShot({ ...fields, status: 'missing', grade: clampGrade({ on: true, match }) });
    const shot = { ...before, ...change(before) };
    assert.equal([shot.src, shot.srcLast, shot.video].filter(Boolean).join(' '), shown, `case ${index}`);
    assert.equal([...shot.versions, ...shot.videoVersions].map(({ path }) => path).join(' '), reachable, `case ${index}`);
    assert.equal(shot.status, 'wip');
    assert.equal(Boolean(shot.grade?.match), shot.src === before.src);
  }
});
