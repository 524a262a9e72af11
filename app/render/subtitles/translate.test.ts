import assert from 'node:assert/strict';
import { test } from 'node:test';
import { languageModels } from '../../../test/support/languageModels.ts';
import { SERVICES } from '../../core/services.ts';
import { openWeb } from '../../net/web.ts';
import { buildCues } from './cues.ts';
import { translateSubtitleCues } from './translate.ts';

test('subtitles of a long film are translated line by line', async (t) => {
  const models = await languageModels(t);
  const web = openWeb({ ...SERVICES, ...models.services }, 0);
  const cues = buildCues(Array.from({ length: 450 }, (_, index) => ({ duration: 1, vo: `Line ${index}` })));
  models.reply(/subtitle translator\. .* into Deutsch\./, ({ user }) => ({
    text: `Here you are:\n${user.replaceAll('Line', 'Zeile').replace(/^3\. .*\n/m, '').replace(/^5\. /m, '5. Falsch\n 5) ')}`,
  }));
  const texts = await translateSubtitleCues(web, 'sk-secret', cues, 'Deutsch');
  assert.equal(texts.length, 450);
  assert.deepEqual(texts.slice(0, 5), ['Zeile 0', 'Zeile 1', null, 'Zeile 3', 'Zeile 4']);
  assert.equal(texts[449], 'Zeile 449');

  // One group that the model declines leaves the others theirs.
  models.reply(/subtitle translator/, ({ user }) => ({ text: user.includes('Line 150') ? 'I would rather not.' : user }));
  const some = await translateSubtitleCues(web, 'sk-secret', cues, 'Deutsch');
  assert.deepEqual([99, 100, 199, 200].map((index) => some[index] !== null), [true, false, false, true]);

  // Whoever exports the film again pays for that one alone.
  const { length } = models.asked;
  await translateSubtitleCues(web, 'sk-secret', cues, 'Deutsch');
  assert.equal(models.asked.length - length, 1);
});
