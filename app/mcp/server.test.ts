/*
 * Sends tool arguments as careless clients write them through a real client and server, linked in
 * memory, and compares them with what the session is handed. It covers both sides of the forgiving
 * schemas: what is mended on the way, and what is still refused with the place of the mistake.
 */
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
      // Kept just as the tool would get it, after the schema has mended and checked it.
      heard = args;
      return { content: [{ type: 'text', text: '' }] };
    },
    cancel: () => undefined,
    leave: async () => undefined,
  };
  const client = new Client({ name: 'test', version: '1' });
  const [here, there] = InMemoryTransport.createLinkedPair();
  // Both ends are connected together, because the client's connect waits for an answer that only a
  // connected server gives.
  await Promise.all([buildServer(session).connect(there), client.connect(here)]);
  t.after(() => client.close());
  // Each case holds what is sent and what must be heard, or a pattern for the refusal. An empty
  // scope vanishes while an empty location stays, since there it has a meaning; 0 stays as well.
  // '5' becomes 5 where a number is wanted, yet the code '12' stays a text and the quotes in
  // '"Go"' are kept.
  const cases: [tool: string, args: Dict, heard: Dict | RegExp][] = [
    ['set_shot_prompt', { code: 'S01', prompt: 'A quay', lang: '', edits: null }, { code: 'S01', prompt: 'A quay' }],
    ['generate_video', { modelKey: 'one', scope: '', duration: 0, confirm: null }, { modelKey: 'one', duration: 0 }],
    ['set_shot_location', { shots: ['S01'], scope: '', location: '' }, { shots: ['S01'], location: '' }],
    ['generate_video', { modelKey: 'one', scope: '["a","b"]', duration: '5', confirm: 'true' }, { modelKey: 'one', scope: ['a', 'b'], duration: 5, confirm: true }],
    ['delete_shots', { shots: 'S01' }, { shots: ['S01'] }],
    ['generate_image', { modelKey: 'one', scope: 's01, s02' }, { modelKey: 'one', scope: ['s01', 's02'] }],
    ['generate_image', { modelKey: 'one', scope: [] }, { modelKey: 'one', scope: [] }],
    ['generate_character_sheet', { concept: 'x, y', views: 'front, side,back' }, { concept: 'x, y', views: ['front', 'side', 'back'] }],
    ['add_shots', { shots: ['A', { title: null, desc: '', duration: '5' }] }, { shots: ['A', { desc: '', duration: 5 }] }],
    ['adopt_shot_videos', { items: '[{"shot":"A","setImage":"true"}]' }, { items: [{ shot: 'A', setImage: true }] }],
    ['set_shot_title', { code: '12', title: '"Go"' }, { code: '12', title: '"Go"' }],
    ['set_shot_prompt', { code: 'S01', lang: 'fr' }, / at lang$/],
    ['generate_video', { modelKey: null }, / at modelKey$/],
    ['add_shots', { shots: ['A', { title: null, duration: 'long' }] }, /expected number.* at shots\[1\]\.duration$/],
    ['set_shot_code', { renames: [{ shot: 'A', code: null }] }, / at renames\[0\]\.code$/],
  ];
  for (const [tool, args, expected] of cases) {
    const { isError, content } = await client.callTool({ name: `zemro_${tool}`, arguments: args });
    // The round trip through JSON drops keys whose value is undefined, which a strict comparison
    // would count as a difference.
    if (!(expected instanceof RegExp)) assert.deepEqual(JSON.parse(JSON.stringify(heard)), expected, tool);
    else assert.match(isError ? (content as [{ text: string }])[0].text : '', expected);
  }
});
