import assert from 'node:assert/strict';
import { test } from 'node:test';
import { languageModels, type Reply } from '../../../test/support/languageModels.ts';
import { SERVICES } from '../../core/services.ts';
import { generateStoryboard } from './index.ts';
import { normalizeStoryboard } from './normalize.ts';
import { buildStoryboardUserMessage } from './userMessage.ts';

const SCRIPT = 'INT. LIGHTHOUSE - NIGHT\nMara lights the lamp.';
const BOARD = { name: 'The Lamp', acts: [{ title: 'ACT 1', layers: [{ lt: 'A', shots: [{ code: 'LAMP', desc: 'A lamp' }] }] }] };

/** The titles of the acts with the codes of their shots, layer by layer. */
const outline = (answer: unknown) =>
  normalizeStoryboard(answer).acts.map(({ title, layers }) => [title, ...layers.map(({ lt, shots }) => `${lt}: ${shots.map(({ code }) => code).join(' ')}`)]);

test('a storyboard is found in whatever a model wraps it', () => {
  const shots = [{ code: 'S1' }, null, 7];
  const cases: [answer: unknown, acts: unknown[]][] = [
    [{ project: BOARD }, [['ACT 1', 'A: LAMP']]],
    [{ storyboard: { result: { scenes: [{ name: 'Dawn', shots }] } } }, [['Dawn', 'A: S1']]],
    [{ shots }, [['ACT 1', 'A: S1']]],
    [{ acts: [{ shots }, { title: 'Empty' }] }, [['ACT 1', 'A: S1'], ['Empty']]],
    [{ acts: [{ layers: [{ lt: 'b', shots }, { shots }, {}, {}, {}] }] }, [['ACT 1', 'B: S1', 'B: S1', 'C: ', 'D: ', 'A: ']]],
    [
      { acts: [{ title: 'ACT 1', acts: [{ title: 'Inner', shots }], layers: [{ shots }, { title: 'Akt 2', shots }, { title: 'ACTION', shots }, { name: 'Late', layers: [{ shots }] }] }] },
      [['ACT 1', 'A: S1', 'B: S1'], ['Inner', 'A: S1'], ['Akt 2', 'A: S1'], ['Late', 'A: S1']],
    ],
  ];
  for (const [answer, acts] of cases) assert.deepEqual(outline(answer), acts);
  assert.equal(normalizeStoryboard({ name: 'Outside', data: { shots } }).name, 'Outside');
  assert.throws(() => normalizeStoryboard('words'), /no usable storyboard object/);
  for (const empty of [[BOARD], { acts: [{ layers: [{ shots: [null] }] }] }]) assert.throws(() => normalizeStoryboard(empty), /contained no shots/);
});

test('a shot has what films need, and a model names no files', () => {
  const given = {
    title: '  The   lamp ', code: 'S01', duration: '2.5', speaker: 'NARRATOR', sceneNum: '3', mood: 'calm', id: 'abc',
    src: '../../secret.png', references: ['/etc/passwd'], versions: [{ path: 'a.png' }], _folder: '/',
  };
  const board = { name: 'Film', color: 'red" onclick="x', ai: { script: {} }, timeline: {}, genre: 'Noir', shots: [given, { title: 'Only', duration: 900, sceneNum: 0 }, { duration: 0 }] };
  const { acts, ...head } = normalizeStoryboard(board);
  assert.deepEqual(head, { name: 'Film', subtitle: '', color: '', description: '', genre: 'Noir' });
  const [first, second, third] = acts[0]!.layers[0]!.shots;
  assert.deepEqual(first, {
    type: 'main', code: 'S01', title: 'The lamp', desc: '', model: '—', status: 'missing', duration: 2.5, vo: '', voSpeaker: 'NARRATOR',
    speaker: 'NARRATOR', angle: '', beatId: '', insertAfter: '', sceneNum: 3, mood: 'calm',
  });
  assert.deepEqual([second?.code, second?.duration, 'title' in second!, 'sceneNum' in second!], ['Only', 600, false, false]);
  assert.deepEqual([third?.code, third?.duration], ['SHOT', 3]);
});

test('a shot’s size and viewpoint are told by its coverage where nothing else tells them', () => {
  const cases: [given: object, cameraType?: string, view?: string][] = [
    [{ angle: 'CU' }, 'CU'],
    [{ angle: 'POV' }, undefined, 'POV'],
    [{ angle: 'MASTER' }],
    [{ angle: 'LOW', cameraType: 'MS' }, 'MS', 'LOW'],
    [{ angle: 'CU', cameraType: 'OTS' }, 'CU', 'OTS'],
    [{ angle: 'CU', cameraType: 'WS', view: 'HIGH' }, 'WS', 'HIGH'],
  ];
  for (const [given, cameraType, view] of cases) {
    const [shot] = normalizeStoryboard({ shots: [given] }).acts[0]!.layers[0]!.shots;
    assert.deepEqual([shot!.cameraType, shot!.view, shot!.angle], [cameraType, view, (given as { angle: string }).angle]);
  }
});

test('the message asks for one length, one language and one coverage', () => {
  const message = (wish = {}) => buildStoryboardUserMessage({ scriptText: SCRIPT, ...wish });
  assert.match(message({ targetSec: 90 }), /ca\. 90 Sekunden \(= 1:30 min\) ergeben — erlaubter Bereich: 81–99 Sekunden/);
  assert.match(message({ targetSec: 45 }), /ca\. 45 Sekunden ergeben — erlaubter Bereich: 41–50 /);
  assert.match(message({ targetSec: 0.5 }), /Bereich: 1–1 /);
  for (const targetSec of [0, -5, undefined]) assert.doesNotMatch(message({ targetSec }), /ZIEL-GESAMTLÄNGE/);
  assert.match(message({ detail: 'balanced', lang: 'de', angleCoverage: 3 }), /auf DEUTSCH[^]*Ausgewogene[^]*Profi-Schnitt/);
  const place = { part: 2, parts: 3, scenes: [4, 7] as const, actsBefore: ['ACT 1 — Ash', 'ACT 2 — Sea'], actsAfter: ['ACT 3 — Salt'] };
  assert.match(message({ place }), /TEIL 2 VON 3: .* die Szenen 4–7 .* schon "ACT 1 — Ash", "ACT 2 — Sea"\..* mit "ACT 3 — Salt" weiter/);
  assert.match(message({ additionalContext: 'Noir.' }), /^ZUSÄTZLICHER KONTEXT:\nNoir\.\n\nSKRIPT:\n\nINT\. LIGHTHOUSE/);
});

test('both services break a script down, and say what stood in the way', async (t) => {
  const { services, reply, asked } = await languageModels(t);
  const web = { services: { ...SERVICES, ...services }, wait: async () => undefined };
  const order = { apiKey: 'key', scriptText: SCRIPT, systemPrompt: 'You are a director. insertAfter', detail: 'balanced' };
  const ask = (given = {}) => generateStoryboard(web, { ...order, ...given });
  reply(/director/, { thinking: ['Hm'], text: `Here it is:\n\`\`\`json\n${JSON.stringify(BOARD)}\n\`\`\`\nEnjoy!`, usage: { input: 1_000_000, output: 1_000_000 } });

  const { storyboard, model, estimatedCost, usage } = await ask({ model: 'claude-opus-5-5' });
  assert.deepEqual([storyboard.name, model, estimatedCost.total, usage.output_tokens], ['The Lamp', 'claude-opus-5-5', 24, 1_000_000]);
  assert.deepEqual([asked[0]?.body.max_tokens, asked[0]?.system], [64_000, 'You are a director. insertAfter']);
  assert.equal((await ask({ model: 'unknown' })).model, 'claude-opus-4-8');

  const told = await ask({ model: 'gpt-4.2', cutStyle: 'learned:7', styles: [{ id: '7', name: 'Slow', profile: { hint: 'Long takes.' } }], additionalContext: 'No music.' });
  assert.match(asked[2]!.user, /^ZUSÄTZLICHER KONTEXT:\nLong takes\.\n\nNo music\.\n/);
  assert.deepEqual([told.model, told.estimatedCost.total], ['gpt-4o', 12.5]);
  assert.deepEqual(asked[2]?.body.response_format, { type: 'json_object' });
  assert.equal(asked[2]?.body.max_completion_tokens, 16_384);
  assert.match(asked[2].system, /^You are a director\. insertAfter\n\nRespond ONLY with a single valid JSON object/);

  asked.length = 0;
  const cases: [model: string, reply: Reply, error: object][] = [
    ['claude-opus-5', { text: JSON.stringify(BOARD), cutOff: true }, { truncated: true, message: /lower the Shot Coverage/ }],
    ['gpt-4o', { text: JSON.stringify(BOARD), cutOff: true }, { message: /choose GPT-6.1 Sol/ }],
    ['claude-opus-5', { text: 'Here it is: {"acts":' }, { message: /^AI response is not valid JSON .* characters: Here it is: \{"acts":$/ }],
    ['gpt-4o', { text: '{"acts":' }, { message: /^OpenAI response is not valid JSON/ }],
    ['claude-opus-5', { refused: true }, { message: /declined/ }],
    ['gpt-4o', { refused: true }, { message: /^The model declined .* \(I can’t help with that\.\)$/ }],
    ['gpt-4o', { error: { status: 429, type: 'insufficient_quota', message: 'Rate limit' } }, { message: /^OpenAI: no API credit/ }],
  ];
  for (const [key, answer, error] of cases) {
    reply(/director/, answer);
    await assert.rejects(ask({ model: key }), error);
  }
  assert.equal(asked.length, cases.length);
  await assert.rejects(ask({ scriptText: `  ${'x'.repeat(19)}  ` }), { message: 'Script is too short.' });
  await assert.rejects(ask({ apiKey: '' }), { message: /^No API key set/ });
  await assert.rejects(ask({ signal: AbortSignal.abort() }), { cancelled: true });
  assert.equal(asked.length, cases.length);
});

test('a part that is too dense for one answer is asked for once more, with less detail', async (t) => {
  const { services, reply, asked } = await languageModels(t);
  const web = { services: { ...SERVICES, ...services }, wait: async () => undefined };
  const whole: Reply = { text: JSON.stringify(BOARD) };
  const cutOff: Reply = { ...whole, cutOff: true };
  const cases: [detail: string | undefined, replies: [Reply, ...Reply[]], told: string | object][] = [
    ['maximum', [cutOff, whole], { from: 'maximum', to: 'detailed' }],
    ['medium', [cutOff, whole], { from: 'medium', to: 'balanced' }],
    [undefined, [cutOff, cutOff], 'truncated'],
    ['balanced', [cutOff, whole], 'truncated'],
  ];
  for (const [detail, replies, expected] of cases) {
    reply(/director/, ...replies);
    const order = { apiKey: 'key', scriptText: SCRIPT, systemPrompt: 'You are a director.', detail };
    const told = await generateStoryboard(web, order).then(({ downshifted }) => downshifted, (error: object) => 'truncated' in error && 'truncated');
    assert.deepEqual(told, expected);
  }
  assert.equal(asked.length, 7);
  assert.match(asked[1]!.user, /Halte dich ENG/);
});
