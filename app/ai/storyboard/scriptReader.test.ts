import assert from 'node:assert/strict';
import { test } from 'node:test';
import { testStudio } from '../../../test/support/studio.ts';
import { saveApiKey, saveOpenaiKey } from '../../settings/keyVault.ts';
import { scriptReader } from './scriptReader.ts';

test('a script is read by the model that was asked for, else by the usual one whose service has a key', async (t) => {
  const studio = await testStudio(t);
  for (const [claude, openai, stored, wished, model, apiKey] of [
    ['', '', '', '', 'claude-opus-4-7', ''],
    ['', 'sk-o', '', '', 'gpt-6.1-sol', 'sk-o'],
    ['', 'sk-o', 'claude-haiku-4', '', 'gpt-6.1-sol', 'sk-o'],
    ['', 'sk-o', 'claude-haiku-4', 'claude-opus-5', 'claude-opus-5', ''],
    ['sk-c', 'sk-o', 'claude-haiku-4', '', 'claude-haiku-4', 'sk-c'],
    ['sk-c', 'sk-o', 'claude-haiku-4', 'gpt-4.1', 'gpt-4.1', 'sk-o'],
    ['sk-c', 'sk-o', 'claude-haiku-4', 'the best', 'claude-haiku-4', 'sk-c'],
    ['sk-c', '', 'gpt-4.1', '', 'claude-opus-4-7', 'sk-c'],
    ['sk-c', '', 'gone-1', '', 'claude-opus-4-7', 'sk-c'],
  ] as const) {
    saveApiKey(studio, claude);
    saveOpenaiKey(studio, openai);
    studio.database.setSetting('defaultModel', stored);
    assert.deepEqual(scriptReader(studio, wished), { model, apiKey }, JSON.stringify([claude, openai, stored, wished]));
  }
});
