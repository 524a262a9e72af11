import assert from 'node:assert/strict';
import { test, type TestContext } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { SERVICES } from '../../core/services.ts';
import type { Dict } from '../../core/values.ts';
import { gate, when } from '../../../test/support/gate.ts';
import { strictModels, type Doubts, type Reply } from '../../../test/support/strictModels.ts';
import type { AgentEvent, AgentMessage, ContentBlock, ToolResult, ToolResultBlock, Turn } from '../types.ts';
import { blocksOf, completedWorkNote, endedTurns, salvageFailedTurn, youngest } from './history.ts';
import { providerForModel, runAgentTurn } from './index.ts';

/**
 * The schema allows one optional string, `code`, and nothing else, so scripted inputs of these
 * tools keep to that key.
 */
const tool = (name: string): Dict => ({
  name,
  description: `Does ${name}.`,
  input_schema: { type: 'object', properties: { code: { type: 'string' } }, additionalProperties: false },
});
/**
 * The names matter, as the loop decides by them. `set_project_context`, `delete_shots` and
 * `generate_images` are held back when a reply is cut off inside them, `set_shot_title` is not,
 * and a tool that only looks may be refused for lack of room.
 */
const TOOLS = ['list_shots', 'project_status', 'set_shot_camera', 'set_shot_title', 'set_project_context', 'delete_shots', 'generate_images', 'review_shot_images', 'list_models', 'set_look'].map(tool);
const SEARCH = { type: 'web_search_20250305', name: 'web_search', max_uses: 5 };
/**
 * The picture test counts pictures in a request by this media type, so changing it here means
 * changing it there.
 */
const PICTURE = { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data: 'AAAA' } };

/**
 * What a test sees of its conversation: `calls` holds what reached the tools, `events` what the
 * user would be shown, and `stop` ends the turn that began last.
 */
type Desk = Awaited<ReturnType<typeof strictModels>> & {
  messages: AgentMessage[];
  events: AgentEvent[];
  calls: [name: string, input: Dict][];
  say(text: string | ContentBlock[], model: string): Promise<void>;
  stop: () => void;
};

async function desk(t: TestContext, answer: (name: string, input: Dict) => ToolResult | Promise<ToolResult> = () => ({ ok: true }), doubts?: Doubts): Promise<Desk> {
  const models = await strictModels(t, doubts);
  const messages: AgentMessage[] = [];
  const events: AgentEvent[] = [];
  const calls: Desk['calls'] = [];
  // An aborted signal stays aborted, so `say` puts a new controller here for each turn. Otherwise
  // a desk could not go on after a stop.
  let stopping = new AbortController();
  // Whatever pause is asked for, one millisecond passes, which keeps the tests of retries short.
  const web = { services: { ...SERVICES, ...models.services }, wait: () => wait(1) };
  return {
    ...models,
    messages,
    events,
    calls,
    // Reads the variable at the time of the call, and so reaches the controller of the running
    // turn, not the first one.
    stop: () => stopping.abort(),
    async say(text, model) {
      stopping = new AbortController();
      // Has to come before the turn starts, because the loop takes the last message as the
      // question and the ones before it as ended turns.
      messages.push({ role: 'user', content: text });
      const provider = providerForModel(model);
      // Holds just the fields these tests need. The cast silences the type check, so a field the
      // loop newly reads from its turn has to be added here by hand.
      const turn = {
        ctx: { projectBrief: 'The film is called Fog.' },
        conversation: { messages },
        provider,
        signal: stopping.signal,
        emit: (event: AgentEvent) => events.push(event),
      } as unknown as Turn;
      const execTool = (name: string, input: Dict): ToolResult | Promise<ToolResult> => {
        // Noted before the tool answers, so a call counts even if its answer fails. Calls that the
        // loop holds back never get here.
        calls.push([name, input]);
        return answer(name, input);
      };
      await runAgentTurn({
        web, apiKey: 'key', model, turn, instructions: 'You help with films.', tools: TOOLS, execTool,
        ...(provider === 'anthropic' && { webSearch: SEARCH }),
      });
    },
  };
}

/**
 * Carries no id; a test only says which tool is called and with what.
 */
const call = (name: string, input: Dict = {}) => ({ type: 'tool_use', name, input });
const typesOf = (events: readonly AgentEvent[]): string[] => events.map(({ type }) => type);
/**
 * Covers the three ways of talking: two Claude models, then `gpt-6.1-sol`, which goes to the
 * responses address, and `gpt-4o`, which goes to chat completions.
 */
const MODELS = ['claude-opus-5-5', 'claude-haiku-4-5', 'gpt-6.1-sol', 'gpt-4o'];

for (const model of MODELS) {
  test(`${model}: a turn calls its tools one after another and ends in words`, async (t) => {
    // The `cost` in this result is there for the last check of the test, which wants it gone from
    // the conversation.
    const { script, say, events, calls, messages, refusals } = await desk(t, async (name) => {
      await wait(name === 'list_shots' ? 20 : 0);
      return { count: 2, cost: 3, name };
    });
    script.push(
      { thinking: 'Look first', text: 'One moment.', blocks: [call('list_shots', { code: 'S01' }), call('project_status')] },
      { text: 'Two.' },
      { text: 'Gladly.' },
    );
    await say('How many?', model);
    await say('Thanks', model);
    assert.deepEqual(refusals, []);
    assert.deepEqual(calls, [['list_shots', { code: 'S01' }], ['project_status', {}]]);
    // The thinking emits nothing. The first turn gives its words, two calls, the answer, then the
    // usage and the end; the second turn has no calls and gives three events.
    assert.deepEqual(typesOf(events), ['text', 'tool', 'tool', 'text', 'usage', 'done', 'text', 'usage', 'done']);
    // Both results share one user message, so the first turn makes four messages and the second
    // two.
    assert.deepEqual(messages.map(({ role }) => role), ['user', 'assistant', 'user', 'assistant', 'user', 'assistant']);
    // Money is taken out before a result is stored, and marks for the cache must not get into the
    // stored messages either.
    assert.doesNotMatch(JSON.stringify(messages), /cost|cache_control/);
  });
}

test('from its second call on, a turn reads from the cache all that the call before sent', async (t) => {
  // Long results and twelve calls a round make the requests grow quickly, so a cache that missed
  // the newest part would show in the numbers.
  const { script, say, asked, events } = await desk(t, () => ({ rows: 'x'.repeat(400) }));
  const many = Array.from({ length: 12 }, () => call('list_shots'));
  script.push({ thinking: 'a', blocks: many }, { thinking: 'b', blocks: many }, { text: 'Done.' });
  await say('Look at everything', 'claude-opus-5-5');
  const usage = events.find((event) => event.type === 'usage')!;
  const { gelesen, ein } = usage.tokens as { gelesen: number; ein: number };
  // Takes four characters for a token. That is rough, which is why the check below asks for 0.8 of
  // the sum and not for all of it.
  const sizeOf = ({ body: { tools, system, messages } }: (typeof asked)[number]) => JSON.stringify([tools, system, messages]).length / 4;
  // Three requests are sent. The second can read what the first sent and the third what the second
  // sent, so the sizes of the first two are added up.
  assert.ok(gelesen > 0.8 * (sizeOf(asked[0]!) + sizeOf(asked[1]!)), `${gelesen} of ${sizeOf(asked[0]!) + sizeOf(asked[1]!)}`);
  assert.equal(ein, 0);
});

test('what a cut-off reply would have replaced, removed or bought is left alone; other calls run', async (t) => {
  for (const model of MODELS) {
    const { script, say, calls, messages, events, refusals } = await desk(t);
    script.push(
      { blocks: [call('set_shot_title', { code: 'S01' }), call('set_project_context', { code: 'a long bible' })], end: 'cutOff' },
      { blocks: [call('set_shot_title', { code: 'S02' })], end: 'cutOff' },
      { text: 'Done.' },
    );
    await say('Rewrite the bible', model);
    // In the first reply only the last call can be incomplete, so the title of S01 is set and the
    // context is not. In the second the title is itself the last call, but half of it does no
    // harm, so it runs. That makes two calls, both `set_shot_title`.
    assert.deepEqual([refusals, calls.map(([name]) => name)], [[], ['set_shot_title', 'set_shot_title']], model);
    // Index 2 is the user message with the results of the first reply. The held-back call needs an
    // answer there too, since the services want one for each call.
    assert.match(JSON.stringify(messages[2]), /cut off in the middle of this call/);
    // The notice comes once for each cut-off reply, also when the turn goes on afterwards.
    assert.equal(events.filter((event) => event.type === 'text' && event.text.startsWith('⚠️')).length, 2);
  }
});

test('a model that never stops calling tools answers in words in the end, and one that declines is told of', async (t) => {
  for (const model of MODELS) {
    const { script, say, calls, asked, events } = await desk(t);
    // Fourteen is `MAX_TOOL_ROUNDS`: each of these replies may still call, and the fifteenth
    // request asks for words. Raising the limit means changing the numbers here and below.
    script.push(...Array.from({ length: 14 }, (): Reply => ({ thinking: 'on', blocks: [call('list_shots')] })), { text: 'That is all.' });
    await say('Go on', model);
    assert.deepEqual([calls.length, asked.length, events.at(-1)?.type], [14, 15, 'done'], model);
    // Else its last words announce a call that can't follow.
    const isToldOfTheEnd = asked.map(({ body }) => JSON.stringify(body).includes('the last tool call of this turn'));
    // The notice is put into the result of the last call of round 14, so the request after it, at
    // index 14, is the first to contain it.
    assert.deepEqual([isToldOfTheEnd.indexOf(true), isToldOfTheEnd.at(-1)], [14, true], model);
    script.push({ end: 'declined' });
    await assert.rejects(say('Something bad', model), /declined/, model);
  }
});

test('Stop ends a request under way, and what was answered stays', async (t) => {
  const { script, say, stop, asked, events, messages } = await desk(t);
  // The gate is never opened, so the second reply can't finish and only the stop can end the turn.
  script.push({ blocks: [call('list_shots')] }, { text: 'a long answer', until: gate().opened });
  const turn = say('Look', 'claude-opus-5-5');
  // Stopping earlier might hit the turn between its requests, which is a different path through
  // the loop.
  await when(() => asked.length === 2);
  stop();
  await turn;
  // The usage is that of the first reply. Nothing of the long answer is emitted.
  assert.deepEqual(typesOf(events), ['tool', 'usage', 'stopped']);
  // The question, the call and its result remain; the unfinished reply adds nothing.
  assert.equal(messages.length, 3);
});

test('a busy service is asked again; any other refusal ends the turn', async (t) => {
  const { script, say, events } = await desk(t);
  const busy: Reply = { error: { status: 529, type: 'overloaded_error', message: 'Overloaded' } };
  script.push(busy, busy, { text: 'Here.' }, { error: { status: 401, type: 'authentication_error', message: 'invalid x-api-key' } });
  await say('Hello', 'claude-sonnet-5-5');
  // Each 529 gives one `retry` event, and the third attempt answers. The 401 after it is not tried
  // again and comes out with the service's own message.
  assert.deepEqual(typesOf(events), ['retry', 'retry', 'text', 'usage', 'done']);
  await assert.rejects(say('Again', 'claude-sonnet-5-5'), /invalid x-api-key/);
});

test('pictures stay while their turn runs, and too many of them are refused before the service would', async (t) => {
  // Each call brings 40 pictures, so the third one would go past the limit of 90.
  const { script, say, asked, messages, refusals } = await desk(t, () => ({ __imageBlocks: Array.from({ length: 40 }, () => PICTURE) }));
  script.push({ blocks: [call('review_shot_images')] }, { blocks: [call('review_shot_images')] }, { blocks: [call('review_shot_images')] }, { text: 'Fine.' }, { text: 'Bye.' });
  await say([{ type: 'text', text: 'Look' }, PICTURE], 'claude-opus-5-5');
  await say('Thanks', 'claude-opus-5-5');
  assert.deepEqual(refusals, []);
  const pictures = asked.map(({ body }) => JSON.stringify(body.messages).split('"image/jpeg"').length - 1);
  // The question has 1 picture, and two results make it 41 and then 81. A third would make 121, so
  // an error goes in its place and the number stays at 81. The next turn sends none, because ended
  // turns go along without their pictures.
  assert.deepEqual(pictures, [1, 41, 81, 81, 0]);
  assert.match(JSON.stringify(messages[6]), /too large/);
});

test('what a tool has done is told, however full the conversation is; only looking is refused', async (t) => {
  // For OpenAI the room is 200,000 characters less 20,000 kept for deeds. One result of this
  // length fits into 180,000, a second does not.
  const long = 'x'.repeat(170_000);
  const results: Record<string, ToolResult> = {
    list_shots: { rows: long },
    set_shot_camera: { ok: true, updated: ['S01', 'S02'], cost: 4, note: long },
    generate_images: { generated: 0, skipped: true, preflight: [{ text: long }] },
    set_shot_title: { ok: true, updated: ['S03'] },
  };
  const { script, say, messages } = await desk(t, (name) => results[name]!);
  script.push({ blocks: ['list_shots', 'list_shots', 'set_shot_camera', 'generate_images', 'set_shot_title'].map((name) => call(name)) }, { text: 'Done.' });
  await say('Go', 'gpt-6.1-sol');
  const told = (blocksOf(messages[2]!) as ToolResultBlock[]).map(({ content }) => JSON.parse(content as string) as Dict);
  assert.match(String(told[1]!.error), /too large/);
  // Of a deed that doesn't fit, flags and numbers stay and lists become their length, so two
  // updated shots read as 2. There must be no `error`, or the model would do the work again.
  assert.deepEqual([told[2]!.ok, told[2]!.updated, told[2]!.error, told[2]!.cost], [true, 2, undefined, undefined]);
  assert.match(String(told[2]!.note), /is done, so do not do it again/);
  assert.match(String(told[3]!.note), /Nothing was done/);
  // About 10,000 characters are still free at this point, so a short answer goes through whole.
  assert.deepEqual(told[4], results.set_shot_title);
});

test('an answer without words shows something, and is not taken for a stopped turn', async (t) => {
  const { script, say, messages, events, refusals } = await desk(t);
  script.push({ blocks: [call('set_shot_title', { code: 'S01' })] }, { thinking: 'done' }, { text: 'Gladly.' });
  await say('Title it', 'claude-opus-5-5');
  // The `text` event is the loop's own sentence, added because the second reply held nothing but
  // thinking.
  assert.deepEqual(typesOf(events), ['tool', 'text', 'usage', 'done']);
  assert.match(JSON.stringify(messages.at(-1)), /without a word/);
  await say('Thanks', 'claude-opus-5-5');
  assert.deepEqual(refusals, []);
});

/** The same numbers each time, so that a failure can be looked at. */
function dice(seed: number): (sides: number) => number {
  let state = seed;
  return (sides) => {
    // The state stays below 2 ** 31, so the quotient is below 1 and a roll lies between 0 and
    // `sides` - 1. From seed 7 the first state is 1282168116, about 0.597 of the range, and
    // `roll(4)` gives 2.
    state = (state * 1103515245 + 12345) % 2 ** 31;
    return Math.floor((state / 2 ** 31) * sides);
  };
}

test('whatever is said, searched, paused, cut off, stopped or failed, the services take every request', async (t) => {
  const roll = dice(7);
  const answers: ToolResult[] = [{ ok: true }, { text: 'y'.repeat(3000) }, { __imageBlocks: [{ type: 'text', text: 'S01' }, PICTURE] }, { error: 'No.' }];
  // The dice roll on from the first set of doubts to the second, so the two see different
  // conversations. Adding or removing a roll changes all that come after it.
  for (const doubts of [{}, { resultsFirst: true, alternates: true, onlyPausedContinue: true }]) {
    const { script, say, refusals, messages } = await desk(t, () => answers[roll(answers.length)]!, doubts);
    // A search that Claude's service carries out itself: its call and its result stand in the same
    // reply, and the loop runs no tool for it.
    const search = [
      { type: 'server_tool_use', name: 'tool_search_tool_regex', input: { query: 'set_.*' } },
      { type: 'tool_search_tool_result', content: { type: 'tool_search_tool_search_result', tool_references: [{ type: 'tool_reference', tool_name: 'set_look' }] } },
    ];
    for (let round = 0; round < 60; round += 1) {
      const model = MODELS[roll(MODELS.length)]!;
      const isClaude = model.startsWith('claude');
      // Puts none to three replies before the last one, well within the rounds of a turn.
      for (let more = roll(4); more > 0; more -= 1) {
        const isPaused = isClaude && roll(4) === 0;
        // Spreading 0 or `false` adds nothing, so each roll decides whether its part is there. The
        // text is sometimes empty on purpose, as such a block is easily refused.
        script.push({
          ...(roll(2) && { thinking: 'hm' }),
          ...(roll(2) && { text: roll(3) ? 'So.' : '' }),
          blocks: [...(isClaude && roll(2) ? search : []), ...(isPaused ? [{ type: 'thinking', thinking: 'later' }] : [call('list_shots'), call('delete_shots', { code: 'S1' })])],
          ...(isPaused ? { end: 'paused' as const } : roll(5) === 0 && { end: 'cutOff' as const }),
        });
      }
      const fails = roll(6) === 0;
      script.push(fails ? { error: { status: 400, type: 'invalid_request_error', message: 'no' } } : { text: 'Done.' });
      // Taken before `say` adds the question, so it marks where the failed turn begins.
      const before = messages.length;
      await say('Go', model).catch(() => {
        // Changes the array in place, since the desk and its later turns hold on to this very one.
        messages.splice(0, Infinity, ...salvageFailedTurn(messages, before));
        if (messages.length > before) messages.push({ role: 'assistant', content: [{ type: 'text', text: 'It broke off.' }] });
      });
      // An empty script shows that the turn asked exactly as often as it should: a reply left over
      // would mean that it ended too early.
      assert.deepEqual([refusals, script.length], [[], 0], `round ${round} with ${model}`);
    }
  }
});

test('ended turns fit into a request, the youngest first', () => {
  // One ended turn in four messages: question, call, result and answer. `input` sets how much the
  // call has written.
  const turn = (index: number, input: string): AgentMessage[] => [
    { role: 'user', content: `question ${index}` },
    { role: 'assistant', content: [{ type: 'thinking', thinking: 'x', signature: 's' }, { type: 'tool_use', id: `t${index}`, name: 'set_shot_prompt', input: { input } }] },
    { role: 'user', content: [{ type: 'tool_result', tool_use_id: `t${index}`, content: 'r'.repeat(1501) }] },
    { role: 'assistant', content: [{ type: 'text', text: `answer ${index}` }] },
  ];
  // Forty turns make 160 messages, so at least half of them have to go.
  const long = endedTurns([...Array.from({ length: 40 }, (_, index) => turn(index, 'short')).flat()]);
  assert.ok(long.length <= 80 && JSON.stringify(long).length <= 60_000);
  assert.deepEqual(blocksOf(long.at(-1)!), [{ type: 'text', text: 'answer 39' }]);
  // A result of 1501 characters is shortened in an ended turn; this pins the length that remains.
  assert.equal((blocksOf(long[2]!)[0] as { content: string }).content.length, 697);
  // After much writing, what was said before it still counts.
  for (const written of [40_000, 70_000]) {
    // The large turn stands in the middle, so dropping all that is older than it would lose
    // question 1.
    const huge = endedTurns([...turn(1, 'short'), ...turn(2, 'y'.repeat(written)), ...turn(3, 'short')]);
    const told = JSON.stringify(huge);
    assert.match(told, /question 1.*"short".*answer 1.*question 2.*answer 2.*question 3.*"short"/);
    assert.doesNotMatch(told, /yy/);
  }
  // So it does after several turns of many calls, of which each might go along alone.
  const working = (index: number, calls: number): AgentMessage[] => {
    // Takes the question and the answer, and leaves out the call and result between them.
    const [asked, , , answer] = turn(index, '');
    // Each call needs an id of its own: turn 2 with 13 calls has t200 to t212. With question and
    // answer that makes 28 messages.
    return [asked!, ...Array.from({ length: calls }, (_, nth) => turn(index * 100 + nth, 'y'.repeat(700)).slice(1, 3)).flat(), answer!];
  };
  // Trims after each turn, as a growing conversation would be. Untrimmed it would come to 172
  // messages.
  const kept = [2, 3, 4, 5, 6, 7].reduce((before, index) => youngest([...before, ...working(index, 13)]), turn(1, 'short'));
  assert.match(JSON.stringify(endedTurns(kept)), /question 1.*question 2.*answer 6.*question 7.*yy.*answer 7/);
  assert.ok(kept.length <= 80);
  // The 13,000 lines have 78,000 characters, and more as JSON, where quotes and line breaks are
  // escaped. This single message is thus larger than all that may be sent.
  const pasted: AgentMessage[] = [...turn(1, 'short'), { role: 'user', content: `FADE IN ${'"Go."\n'.repeat(13_000)} THE END` }, { role: 'assistant', content: 'Read.' }];
  for (const later of [[], turn(2, 'short'), [...turn(2, 'short'), ...turn(3, 'short')]]) {
    const told = JSON.stringify(endedTurns([...pasted, ...later]));
    assert.match(told, /FADE IN.*left out here.*THE END.*Read\./);
    assert.ok(told.length <= 60_000);
  }
});

test('a conversation that somebody has damaged is still taken by the services', async (t) => {
  const calls = (...ids: unknown[]) => ({ role: 'assistant', content: ids.map((id) => ({ type: 'tool_use', id, name: 'list_shots', input: {} })) });
  const answers = (...ids: unknown[]) => ({ role: 'user', content: ids.map((id) => ({ type: 'tool_result', tool_use_id: id, content: 'x' })) });
  // Ids that are missing, a number or contain a space, one call answered twice, and an id used
  // again by a later call.
  const damaged = [calls(undefined, 5, 'a b', 'one'), answers(undefined, 5, 'a b', 'one', 'one'), calls('one', 'two'), answers('one', 'two')];
  for (const model of MODELS) {
    const { script, say, messages, refusals, asked } = await desk(t);
    // Each model gets its own copy, so nothing done to the blocks in one run reaches the next.
    messages.push({ role: 'user', content: 'Hi' }, ...(structuredClone(damaged) as AgentMessage[]), { role: 'assistant', content: 'Hello' });
    script.push({ text: 'Fine.' });
    await say('Go on', model);
    assert.deepEqual(refusals, [], model);
    // Repairing must not mean throwing away: the calls with usable ids still reach the service.
    assert.match(JSON.stringify(asked[0]!.body), /"one".*"two"/);
  }
});

test('paid work of a broken turn is named, so that nobody pays again', () => {
  // Each pair takes two messages, which the indexes further down count on.
  const pair = (id: string, name: string, result: Dict): AgentMessage[] => [
    { role: 'assistant', content: [{ type: 'tool_use', id, name, input: {} }] },
    { role: 'user', content: [{ type: 'tool_result', tool_use_id: id, content: JSON.stringify(result) }] },
  ];
  const messages = [
    ...pair('1', 'generate_images', { generated: 12 }),
    ...pair('2', 'generate_videos', { generated: 3 }),
    ...pair('3', 'set_shot_prompt', { generated: 9 }),
    ...pair('4', 'import_script', { imported: true, partial: true }),
    ...pair('5', 'generate_images', { skipped: true }),
    ...pair('6', 'generate_character_sheet', { charactersCreated: 2 }),
    ...pair('7', 'edit_shot_image', { edited: 1 }),
  ];
  // The 9 of `set_shot_prompt` is missing because that tool buys nothing, and the skipped
  // `generate_images` adds nothing to the 12.
  assert.match(completedWorkNote(messages, 0), /BEZAHLT: 12 Bilder, 3 Clips, 1 Skript-Import \(nur zum TEIL\), 2 Figurenblätter, 1 Bildbearbeitungen\./);
  // Starting at message 4 leaves out the first two pairs, and with them the 12 pictures.
  assert.equal(completedWorkNote(messages, 4).includes('Bilder'), false);
  // Messages 4 and 5 are the pair of `set_shot_prompt` alone, and without paid work there is no
  // note.
  assert.equal(completedWorkNote(messages.slice(4, 6), 0), '');
});

test('a picture that is too large for the service is made smaller', async (t) => {
  const { default: sharp } = await import('sharp');
  // Noise hardly compresses, so the PNG becomes large in bytes as well as in width and height.
  const noise = await sharp({ create: { width: 2600, height: 1500, channels: 3, background: '#888', noise: { type: 'gaussian', mean: 128, sigma: 60 } } }).png().toBuffer();
  const { script, say, refusals } = await desk(t);
  script.push({ text: 'Noise.' });
  await say([{ type: 'image', source: { type: 'base64', media_type: 'image/png', data: noise.toString('base64') } }], 'claude-opus-5-5');
  assert.deepEqual(refusals, []);
});
