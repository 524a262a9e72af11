import assert from 'node:assert/strict';
import { test } from 'node:test';
import { allCapabilities, capabilitySummary, findCapability } from './appCapabilities.ts';

test('a feature is found by any word of its name, its group or its note', () => {
  const cases: [unknown, string[]][] = [
    [
      'action cut',
      ['shot-text', 'place-inserts', 'split-clip', 'cut-rhythm', 'cut-learn', 'assemble', 'timeline', 'cut-template'],
    ],
    ['LUT?', ['grade']],
    ['slot', ['add-shots']],
    ['undo', ['backups']],
    ['Übergänge', ['reorder-shots', 'rebuild-image']],
    ['FIGUREN', []], ['is it ok', []], ['  ', []], [undefined, []],
  ];
  for (const [query, keys] of cases) assert.deepEqual(findCapability(query).map((row) => row.key), keys, String(query));
});

test('the summary splits all features by who can do them', () => {
  const { total, iCanDo, userMustDo } = capabilitySummary();
  assert.deepEqual([total, iCanDo.length, userMustDo.length], [67, 46, 21]);
  assert.deepEqual(userMustDo.find((row) => row.what.startsWith('Paint over')), {
    what: 'Paint over an existing image by hand',
    where: 'Card → ✏',
  });
  assert.equal(new Set(allCapabilities().map((row) => row.key)).size, total);
  allCapabilities().reverse();
  assert.equal(allCapabilities()[0]?.key, 'import-script');
});
