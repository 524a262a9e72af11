import assert from 'node:assert/strict';
import { test } from 'node:test';
import { countRefusal } from './refusals.ts';

test('only what a service declines for its subject counts as a refusal', () => {
  const cases: [error: string, isRefusal: boolean][] = [
    ['The request was refused by our safety system', true],
    ['Atlas: flagged as sensitive content', true],
    ['Request error: connect ECONNREFUSED 10.0.0.1:443 — host: api.example', false],
    ['Connection refused', false],
    ['Not ordered: “They refuse” has no picture yet', false],
    ['HTTP 402: refused, insufficient balance', false],
  ];
  for (const [error, isRefusal] of cases) assert.equal(countRefusal(new Map(), 'a', error), isRefusal, error);
});
