import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isNewer } from './versions.ts';

test('versions are compared by their numbers', () => {
  const cases: [version: string, than: string, newer: boolean][] = [
    ['1.10.0', '1.9.0', true], ['2.0', '1.9.9', true], ['v1.12', '1.11.7', true], ['1.0.1', ' V1.0 ', true],
    ['1.0', '1.0.1', false], ['1.2.3', '1.2.3', false], ['1.9', '2.0', false], ['soon', '0.0.1', false],
  ];
  for (const [version, than, newer] of cases) assert.equal(isNewer(version, than), newer, `${version} > ${than}`);
});
