import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newShot } from '../../../project/newShot.ts';
import type { Shot } from '../../../project/records.ts';
import { withFirstFrame } from './firstFrame.ts';

const version = (path: string) => ({ path, ts: 0, kind: 'gen', model: '' });

test('a first frame leaves the still it replaces as the end frame', () => {
  const cases: [shot: Partial<Shot>, path: string, changes: Partial<Shot>, history: string[]][] = [
    [{ src: 'a.png', status: 'missing' }, 'b.png', { src: 'b.png', srcLast: 'a.png', status: 'wip' }, ['a.png', 'b.png']],
    [{ src: 'a.png', srcLast: 'z.png' }, 'b.png', { src: 'b.png' }, ['a.png', 'b.png']],
    [{ src: 'a.png', versions: [version('a.png')] }, 'a.png', { src: 'a.png' }, []],
    [{}, '/home/me/own.png', { src: '/home/me/own.png' }, []],
  ];
  for (const [fields, path, changes, history] of cases) {
    const { versions = [], ...rest } = withFirstFrame(newShot(fields), path);
    assert.deepEqual(rest, changes, path);
    assert.deepEqual(versions.map((entry) => entry.path), history);
  }
});
