import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js';
import type { Dict } from '../core/values.ts';
import { buildServer } from './server.ts';
import type { Session } from './session.ts';

test('what a client leaves empty or writes as a text is taken for what it can only mean', async (t) => {
  let heard: Dict = {};
  const session: Session = {
    run: async (_tool, args) => {
      heard = args;
      return { content: [{ type: 'text', text: '' }] };
    },
    cancel: () => undefined,
    leave: async () => undefined,
  };
  const client = new Client({ name: 'test', version: '1' });
  const [here, there] = InMemoryTransport.createLinkedPair();
  await Promise.all([buildServer(session).connect(there), client.connect(here)]);
  t.after(() => client.close());
  const cases: [tool: string, args: Dict, heard: Dict | undefined][] = [
    ['set_shot_prompt', { code: 'S01', prompt: 'A quay', lang: '', edits: null }, { code: 'S01', prompt: 'A quay' }],
    ['generate_video', { modelKey: 'one', scope: '', duration: 0, confirm: null }, { modelKey: 'one', duration: 0 }],
    ['set_shot_location', { shots: ['S01'], scope: '', location: '' }, { shots: ['S01'], location: '' }],
    ['generate_video', { modelKey: 'one', scope: '["a","b"]', duration: '5', confirm: 'true' }, { modelKey: 'one', scope: ['a', 'b'], duration: 5, confirm: true }],
    ['delete_shots', { shots: 'S01' }, { shots: ['S01'] }],
    ['set_shot_title', { code: '12', title: '"Go"' }, { code: '12', title: '"Go"' }],
    ['set_shot_prompt', { code: 'S01', lang: 'fr' }, undefined],
    ['generate_video', { modelKey: null }, undefined],
  ];
  for (const [tool, args, expected] of cases) {
    const { isError } = await client.callTool({ name: `zemro_${tool}`, arguments: args });
    if (expected) assert.deepEqual(JSON.parse(JSON.stringify(heard)), expected, tool);
    else assert.equal(isError, true, `${tool} ${JSON.stringify(args)}`);
  }
});
