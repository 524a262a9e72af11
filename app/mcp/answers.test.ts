/*
 * Holds the wording and the shape of what outside agents read to tables of cases: first the
 * renaming of tools within a sentence, then whole answers as `resultOf` wraps them.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inAgentsNames } from './agentWords.ts';
import { resultOf } from './answers.ts';

test('outside agents are told of tools by the names they have for them, and of people and files as they are called', () => {
  // A name is replaced only where it stands free: the one behind `zemro_` follows a word
  // character, those in the path touch a slash, and `import_script` touches a quotation mark.
  const cases: [string, string][] = [
    ['Animate them (generate_videos), then generate_voiceovers.', 'Animate them (zemro_generate_video), then zemro_generate_voiceover.'],
    ['Call list_shots for the exact codes.', 'Call zemro_list_shots for the exact codes.'],
    ['No character called budget; zemro_set_look stays.', 'No character called budget; zemro_set_look stays.'],
    ['Not found: /films/set_look/list_shots.txt, nor "import_script".', 'Not found: /films/set_look/list_shots.txt, nor "import_script".'],
  ];
  for (const [said, told] of cases) assert.equal(inAgentsNames(said), told);
});

test('an answer keeps all that it names, and the film its own words', () => {
  // The last value is whether the result counts as an error. `ok: false` with files beside it
  // doesn't, for something was done. `note` within `shots` stays, as only top-level fields and the
  // records of `issues` are reworded.
  const cases: [object, object, boolean][] = [
    [{ error: 'Call list_shots.', unknownShots: ['S9'] }, { ok: false, error: 'Call zemro_list_shots.', unknownShots: ['S9'] }, true],
    [{ ok: false, error: 'no' }, { ok: false, error: 'no' }, true],
    [{ ok: false, error: 'cancelled' }, { ok: false, error: 'Stopped by the user in ZEMRO. Ask them before you try again.' }, true],
    [{ ok: false, error: 'It was bought.', files: ['a.png'] }, { ok: false, error: 'It was bought.', files: ['a.png'] }, false],
    [
      { issues: [{ suggestion: 'Run set_look.', shots: ['set_look'] }], shots: [{ note: 'set_look' }] },
      { ok: true, issues: [{ suggestion: 'Run zemro_set_look.', shots: ['set_look'] }], shots: [{ note: 'set_look' }] },
      false,
    ],
  ];
  for (const [answer, told, isError] of cases) {
    const { content: [{ text }], ...result } = resultOf(answer);
    assert.deepEqual([JSON.parse(text), result.isError === true], [told, isError]);
  }
});
