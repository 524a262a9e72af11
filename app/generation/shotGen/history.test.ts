import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Shot } from '../../project/records.ts';
import { pruefeVersion, versionsListe } from './history.ts';

const version = (path: string, ts: number) => ({ path, ts, kind: '', model: '' });
const shot = {
  src: 'ai-generated/new.jpg',
  srcLast: 'ai-generated/end.jpg',
  versions: [version('ai-generated/old.jpg', 1), version('', 2), version('ai-generated/new.jpg', 3)],
} as Partial<Shot> as Shot;
const empty: Shot = { ...shot, src: '', srcLast: '' };

test('a shot goes back only to stills it has held', () => {
  assert.deepEqual(
    versionsListe(shot).map(({ path, kind, current }) => [path, kind, current]),
    [['ai-generated/new.jpg', 'gen', true], ['ai-generated/old.jpg', 'gen', false]],
  );
  for (const path of ['ai-generated/old.jpg', shot.srcLast]) assert.ok(pruefeVersion(shot, path).ok, path);
  for (const path of ['', 'ai-generated/other.jpg']) assert.ok(!pruefeVersion(shot, path).ok, path);
  assert.ok(!pruefeVersion(empty, shot.srcLast).ok);
});
