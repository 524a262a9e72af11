/*
 * Pins the arithmetic of the token tally and the choice of tools that wait behind the search. Raw
 * usage goes through leseUsage into one common form and comes out as the sentence of
 * zusammenfassung, so a wrong split of cached tokens shows in the text. The second test gives
 * planTools lists at, above and just below its limit of ten.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addiere, LEER, leseUsage, zusammenfassung } from './tokenTally.ts';
import { planTools } from './toolSearch.ts';

test('each service counts what came from its cache in its own way', () => {
  // In the first row 1,000 + 30,000 + 9,000 asked and 500 told make 40,500, and 30,000 of 40,000
  // is 75 %. In the fourth, 9 cached of 5 asked leaves 0 read anew, not -4.
  const cases: [usage: unknown, sentence: string][] = [
    [{ input_tokens: 1000, output_tokens: 500, cache_read_input_tokens: 30000, cache_creation_input_tokens: 9000 }, '40,500 tokens · 30,000 from cache (75 %) · 9,000 newly cached · 1 call'],
    [{ prompt_tokens: 12000, completion_tokens: 300, prompt_tokens_details: { cached_tokens: 10000 } }, '12,300 tokens · 10,000 from cache (83 %) · 1 call'],
    [{ input_tokens: 12000, output_tokens: 300, input_tokens_details: { cached_tokens: 10000, cache_write_tokens: 500 } }, '12,300 tokens · 10,000 from cache (83 %) · 500 newly cached · 1 call'],
    [{ prompt_tokens: 5, completion_tokens: 1, prompt_tokens_details: { cached_tokens: 9 } }, '10 tokens · 9 from cache (100 %) · 1 call'],
    [{ output_tokens: 300, input_tokens: '-4' }, '300 tokens · cache: not reported · 1 call'],
    [null, ''],
  ];
  for (const [usage, sentence] of cases) assert.equal(zusammenfassung(leseUsage({ usage })), sentence);
  assert.equal(addiere(leseUsage({}), LEER).runden, 1);
});

test('all but the tools of most turns wait behind a search, where the model can search', () => {
  const tools = ['list_shots', 'set_look', ...'abcdefgh'].map((name) => ({ name, input_schema: {}, cache_control: {} }));
  const plan = planTools([...tools, { type: 'web_search', name: 'web_search' }], ' claude-opus-5-5 ');
  // Two of eleven stay, so nine are put off; the search tool itself makes twelve.
  assert.deepEqual([plan.fest, plan.verzoegert, plan.tools.length], [['list_shots', 'web_search'], 9, 12]);
  assert.deepEqual(plan.tools[2], { name: 'set_look', input_schema: {}, defer_loading: true });
  assert.deepEqual(planTools(tools, 'claude-opus-5', { kern: [] }).fest, ['list_shots']);
  assert.equal(planTools(tools, 'claude-opus-4-1').grund, 'modell');
  assert.equal(planTools(tools.slice(1), 'claude-opus-5').grund, 'zu-wenige');
});
