import assert from 'node:assert/strict';
import { test } from 'node:test';
import { effectiveLook } from './filmLook.ts';

test('a film looks as somebody has said, and like the genre of its cut only where nobody has', () => {
  const cases: [image: object, wanted: string | undefined, look: string][] = [
    [{}, undefined, 'horror'],
    [{ stylePrefix: 'Summer light' }, 'auto', ''],
    [{ stylePrefix: ' ' }, 'auto', 'horror'],
    [{ stylePrefix: 'Summer light', lookStyle: 'drama' }, '', 'drama'],
    [{ lookStyle: 'none' }, 'auto', ''],
    [{ lookStyle: 'drama' }, 'none', ''],
    [{ lookStyle: 'none' }, 'anime', 'anime'],
  ];
  for (const [image, wanted, look] of cases) {
    assert.equal(effectiveLook({ ai: { image }, cutGenre: 'horror' }, wanted), look, JSON.stringify([image, wanted]));
  }
});
