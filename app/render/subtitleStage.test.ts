import assert from 'node:assert/strict';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { languageModels } from '../../test/support/languageModels.ts';
import { SERVICES } from '../core/services.ts';
import { openWeb } from '../net/web.ts';
import { prepareSubtitles, type Translate } from './subtitleStage.ts';
import { translateSubtitleCues } from './subtitles/translate.ts';

test('of a film that is cut to a range, nothing else is translated', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-subtitles-'));
  t.after(() => rm(folder, { recursive: true, force: true }));
  const asked: string[] = [];
  const work = {
    program: '', folder, replaced: undefined, signal: new AbortController().signal, onProgress: () => undefined,
    translate: async (cues: readonly { text: string }[]) => cues.map(({ text }) => (asked.push(text), text === 'inside' ? null : `${text}!`)),
  };
  const cues = ['before', 'half', 'inside', 'after'].map((text, i) => ({ start: 4 * i, end: 4 * i + 3, text, speaker: '' }));
  const { notices } = await prepareSubtitles({ languages: ['de'], burn: null }, cues, work, { range: [5, 12], softOriginal: true });
  assert.deepEqual(asked, ['half', 'inside']);
  const srt = await readFile(join(folder, 'subtitles.de.srt'), 'utf8');
  assert.deepEqual(notices, ['1 of 2 subtitles in Deutsch stayed untranslated.']);
  assert.equal(srt, '1\n00:00:00,000 --> 00:00:02,000\nhalf!\n\n2\n00:00:03,000 --> 00:00:06,000\ninside\n');
});

test('subtitles that a service refuses to translate say why', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-subtitles-'));
  t.after(() => rm(folder, { recursive: true, force: true }));
  const models = await languageModels(t);
  const web = openWeb({ ...SERVICES, ...models.services }, 0);
  const told = async (lines: number, apiKey = 'sk-secret'): Promise<string[]> => {
    const cues = Array.from({ length: lines }, (_, i) => ({ start: i, end: i + 1, text: `Line ${i}.`, speaker: '' }));
    const work = {
      program: '', folder, replaced: undefined, signal: new AbortController().signal, onProgress: () => undefined,
      translate: (...[cues, language, onFailure]: Parameters<Translate>) => translateSubtitleCues(web, apiKey, cues, language, { onFailure }),
    };
    return (await prepareSubtitles({ languages: ['de'], burn: null }, cues, work, { range: null, softOriginal: true })).notices;
  };
  const empty = { error: { status: 400, type: 'invalid_request_error', message: 'Your credit balance is too low.' } };
  models.reply(/subtitle translator/, empty);
  assert.match((await told(3)).join(), /^The subtitles in Deutsch stayed untranslated\. .*credit balance is too low/);
  // The account empties on the way.
  models.reply(/subtitle translator/, ({ user }) => (user.includes('Line 0.') ? { text: user } : empty));
  assert.match((await told(150)).join(), /^50 of 150 subtitles in Deutsch stayed untranslated\. .*credit balance is too low/);
  assert.match((await told(3, '')).join(), /No API key set/);
});
