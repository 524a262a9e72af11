/*
 * Checks the table of features from three sides: what a search finds, whether the places it names
 * still stand in the page code, and whether the summary divides it without a gap. The second check
 * reads the sources as text, so a renamed button or function shows up here.
 */
import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { allCapabilities, capabilitySummary, findCapability } from './appCapabilities.ts';

test('a feature is found by any word of its name, its group or its note', () => {
  // Rows come in the order of the table, not by how well they fit. "Übergänge" is split at its
  // umlauts into "berg" and "nge", and the latter occurs in "Change". "FIGUREN" stands only in the
  // way through the application, which is not searched, and the words of "is it ok" are too short
  // to count.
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

/** The pages and the requests that they send, as they are written. */
function pagesAsWritten(): string {
  // Both folders are named from the working directory, so the tests have to be started in the one
  // that holds "app".
  const files = ['app/src', 'app/bridge/requests'].flatMap((folder) => readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name)));
  // Tests are left out, or a name that only they still mention would count as present. Escaped
  // ampersands and apostrophes are turned back, since the table has them plain.
  return files.filter((path) => /(?<!\.test)\.(ts|html)$/.test(path)).map((path) => readFileSync(path, 'utf8')).join('\n').replaceAll('&amp;', '&').replaceAll("\\'", "'");
}

test('users are sent to places that there are, by the names that stand there', () => {
  const pages = pagesAsWritten();
  const inAnyCase = pages.toLowerCase();
  // Takes off signs before the first letter and dots or arrows at the end, which the page may set
  // apart from the words: "⤓ Export…" becomes "export".
  const bare = (label: string): string => label.replace(/^[^\p{L}]+|[…→\s]+$/gu, '').toLowerCase();
  // A probe must occur letter for letter; what stands in double quotes in the way may differ in
  // case. Each miss is listed with the key of its row, so a failure names the rows to mend.
  const gone = allCapabilities().flatMap(({ key, ui, probe }) => [
    ...(pages.includes(probe) ? [] : [`${key}: ${probe}`]),
    ...[...ui.matchAll(/"([^"]+)"/g)].map(([, label]) => label!).filter((label) => !inAnyCase.includes(bare(label))).map((label) => `${key}: ${label}`),
  ]);
  assert.deepEqual(gone, []);
});

test('the summary splits all features by who can do them', () => {
  const { total, iCanDo, userMustDo } = capabilitySummary();
  assert.equal(total, iCanDo.length + userMustDo.length);
  // The row has no note, and the strict comparison would fail on a `note` that is there but
  // undefined.
  assert.deepEqual(userMustDo.find((row) => row.what.startsWith('Paint over')), {
    what: 'Paint over an existing image by hand',
    where: 'Card → ✏',
  });
  // A key that occurs twice would make the set smaller than the table.
  assert.equal(new Set(allCapabilities().map((row) => row.key)).size, total);
  // `reverse` changes the array it is called on, so this shows that callers get a copy and can't
  // disturb the order for others.
  allCapabilities().reverse();
  assert.equal(allCapabilities()[0]?.key, 'import-script');
});
