import assert from 'node:assert/strict';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { prepareSubtitles } from './subtitleStage.ts';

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

  const refused = { ...work, translate: () => Promise.reject(new Error('No credit.')) };
  const lacking = await prepareSubtitles({ languages: ['de'], burn: null }, cues, refused, { range: null, softOriginal: true });
  assert.deepEqual(lacking.notices, ['The subtitles in Deutsch stayed untranslated. No credit.']);
});
