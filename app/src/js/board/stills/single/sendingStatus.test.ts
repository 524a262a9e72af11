import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sendingOf } from '../../../../../film/prompts/sending.ts';
import { boardShots } from '../../../../../project/boardOrder.ts';
import { normalizeProject } from '../../../../../project/projectFile/index.ts';
import { boardPictures } from './boardPictures.ts';
import { statusOf } from './sendingStatus.ts';

const people = ['Ann', 'Ben', 'Cem', 'Dora'].map((name) => ({
  id: name, name, description: 'a person', references: [`characters/${name}1.jpg`, `characters/${name}2.jpg`],
}));

function said(shot: object, maxRefs: number | undefined, choice: object = {}, missing: string[] = []): string {
  const shots = [{ id: 's', ...shot }, { id: 'master', src: 'stills/master.jpg', beatId: 'moment', angle: 'MASTER' }];
  const locations = [{ id: 'pier', name: 'Pier', references: ['places/pier.jpg'] }];
  const film = normalizeProject({ characters: people, locations, acts: [{ id: 'a', layers: [{ id: 'l', shots }] }] });
  const sending = sendingOf(film, boardShots(film)[0]!, maxRefs ? { maxRefs } : undefined, new Set(missing));
  const { tone, words } = statusOf(sending, { noRefs: false, followsSketch: false, ignoresRefs: !maxRefs, ...choice });
  return `${tone}: ${words.toString().replace(/<[^>]*>/g, '').replace(/\s+/g, ' ').trim()}`;
}

test('it is said before anything is paid which references a model gets, and who is missing', () => {
  const all = { characters: ['Ann', 'Ben', 'Cem', 'Dora'], references: ['refs/a.jpg', 'refs/b.jpg'] };
  const cases: [shot: object, maxRefs: number | undefined, choice: object, expected: RegExp][] = [
    [all, 10, {}, /^success: ✓ All 10 sent/],
    [all, 5, {}, /^warning: ✓ 5 of 10 sent — this model takes 5\. .*Dora does NOT fit\.$/],
    [all, 4, {}, /Cem, Dora do NOT fit\.$/],
    [all, 7, {}, /^success: ✓ 7 of 10 sent — .*Ann, Ben, Cem, Dora are all included; the extra photos are dropped\.$/],
    [all, 5, { followsSketch: true }, /^warning: .*Composition lock.*\(3 characters\)\. ✓ 5 of 10 sent.*Dora does NOT fit/],
    [all, undefined, { twin: { key: 'k', label: 'Twin' } }, /^danger: .*your 10 reference image\(s\) will be DISCARDED\. → Use “Twin” instead$/],
    [all, undefined, { noRefs: true, instead: { label: 'Plain' } }, /^warning: .*the 10 attached image\(s\) are NOT sent.* Plain makes it\.$/],
    // The photos would bring people into a picture without any.
    [{ ...all, desc: 'An empty street' }, 10, {}, /✓ 2 of 10 sent — The action doesn't show Ann, Ben, Cem, Dora\.$/],
    [{ desc: 'Ann waits', locationId: 'pier' }, 5, {}, /^warning: ✓ All 1 sent.* Ann is named here, but not tagged: no photo goes along\.$/],
    [{ desc: 'Ann waits', locationId: 'pier' }, undefined, {}, /^danger: .*your 1 reference image\(s\) will be DISCARDED\.$/],
    [{ desc: 'Ann waits', references: ['refs/a.jpg'] }, 5, { followsSketch: true }, /^warning: .*layout \(reference #1\)\. Ann is named here/],
    [{}, 5, {}, /^warning: .*text-only generation/],
    [{ beatId: 'moment' }, 5, {}, /^success: ✓ All 1 sent/],
    [{ beatId: 'moment', locationId: 'pier' }, undefined, {}, /^danger: .*your 2 reference image\(s\) will be DISCARDED/],
  ];
  for (const [shot, maxRefs, choice, expected] of cases) assert.match(said(shot, maxRefs, choice), expected);
  assert.match(said({ references: ['refs/a.jpg', 'refs/b.jpg'] }, 5, {}, ['refs/a.jpg']), /^warning: ✓ 1 of 2 sent — 1 file\(s\) not found\.$/);
  assert.match(said({ references: ['refs/a.jpg'] }, undefined, {}, ['refs/a.jpg']), /^warning: .*text-only generation.* 1 file\(s\) not found\.$/);
});

test('a shot is offered every other picture of the film once, references first', () => {
  const shots = [
    { id: 'one', code: 'S1', src: 'one.jpg', references: ['taken.jpg'] },
    { id: 'two', code: 'S2', src: 'two.jpg', references: ['refs/S2_Sketch_0.png', 'taken.jpg', 'three.jpg'] },
    { id: 'three', code: 'S3', src: 'three.jpg' },
  ];
  const film = normalizeProject({ acts: [{ id: 'a', layers: [{ id: 'l', shots }] }] });
  assert.deepEqual(
    boardPictures(film, 'one').map(({ path, code, kind }) => `${path} ${code} ${kind}`),
    ['refs/S2_Sketch_0.png S2 sketch', 'three.jpg S2 ref', 'two.jpg S2 still'],
  );
});
