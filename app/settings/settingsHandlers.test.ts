/*
 * Runs the settings handlers against a studio made for each test, and checks what they answer as
 * well as what ends up in the database or the key files. The handlers are made once per test; the
 * tests then change the same studio (its session, platform or stored texts) and rely on later
 * calls to read that state anew. Where keys are tried, a local server stands in for the services,
 * and its record of requests shows what was sent, or that nothing was.
 */
import assert from 'node:assert/strict';
import { readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { standIn, type Told } from '../../test/support/standIn.ts';
import { testStudio } from '../../test/support/studio.ts';
import { beginSession } from '../session.ts';
import { SERVICES } from '../core/services.ts';
import { loadProviderKey } from './keyVault.ts';
import { imagePromptTails } from './settings.ts';
import { settingsHandlers } from './settingsHandlers.ts';

// Walks one studio from no stored setting to a chosen image model, then through the three states
// of the quality text: default, stored as empty, and switched off.
test('settings begin with their defaults, and the image model follows the keys', async (t) => {
  const studio = await testStudio(t);
  const { getSettings, setDefault, saveProviderKey } = settingsHandlers(studio);
  const quality = 'ultra-detailed, sharp focus, high quality, professional, masterpiece';
  // `defaultModel` and `scriptModel` differ although nothing is stored: the first falls back to
  // `SETTINGS`, while `scriptModel` looks for a stored value only and has a fallback of its own.
  const fresh = {
    apiKeySet: false,
    openaiKeySet: false,
    atlasKeySet: false,
    elevenlabsKeySet: false,
    providers: { atlas: false, fal: false, freepik: false, kie: false },
    defaultModel: 'claude-sonnet-4-6',
    scriptModel: 'claude-opus-4-7',
    defaultPreset: 'zolt-horror-dop',
    defaultImageModel: 'seedream-v5-lite',
    defaultImageSize: '2848*1600',
    theme: '',
    showCostEstimates: true,
    imageQualityBoostOn: true,
    imageQualityBoost: quality,
  };
  assert.deepEqual(await getSettings(), fresh);
  // The kie key alone moves the fallback from `seedream-v5-lite` to the kie model. Once a model is
  // stored, as below, the keys no longer matter for it.
  await saveProviderKey('kie', 'kie-key');
  assert.equal((await getSettings()).defaultImageModel, 'kie:nano-banana-2-1');
  await setDefault('defaultImageModel', 'fal:flux-dev');
  assert.equal((await getSettings()).defaultImageModel, 'fal:flux-dev');

  assert.equal(imagePromptTails(studio).qualityBoost, quality);
  // An empty text counts as stored, so the default does not come back.
  await setDefault('imageQualityBoost', '');
  assert.equal(imagePromptTails(studio).qualityBoost, '');
  await setDefault('imageQualityBoost', 'grainy');
  // The switch wins over the text: `grainy` stays stored but is left out of the prompt. The
  // boolean has to arrive in the database as the text `false`, which is what `isOn` compares with.
  await setDefault('imageQualityBoostOn', false);
  assert.equal(imagePromptTails(studio).qualityBoost, '');
});

test('any setting can be stored, except for what lets people in', async (t) => {
  const studio = await testStudio(t);
  const { setDefault } = settingsHandlers(studio);
  const stored = (key: string) => studio.database.getSetting(key);
  // Keys missing from `SETTINGS` are accepted too, and the number 7 is read back as text.
  assert.deepEqual(await setDefault('somethingNew', 7), { ok: true });
  assert.equal(stored('somethingNew'), '7');

  assert.deepEqual(await setDefault('allowSelfRegistration', '0'), { ok: false, error: 'Admin login required' });
  assert.equal(stored('allowSelfRegistration'), null);
  // The handlers were made before this sign-in, so they must look at the session when called and
  // not when created.
  beginSession(studio.session, { id: 1, username: 'ann', role: 'admin', mustChangePw: false });
  assert.deepEqual(await setDefault('allowSelfRegistration', '0'), { ok: true });
  assert.equal(stored('allowSelfRegistration'), '0');

  // The admin is still signed in here: no role may set this token through `setDefault`.
  assert.equal((await setDefault('mcpToken', 'mine')).ok, false);
  assert.equal(stored('mcpToken'), null);
});

test('the user’s own shot types are brought into form', async (t) => {
  const studio = await testStudio(t);
  const { getCustomShotTypes, setCustomShotTypes } = settingsHandlers(studio);
  const set = (list: unknown) => setCustomShotTypes(list as never);
  const list = [
    { code: 'BCU', label: 'Big Close-Up' },
    { code: 'STRASSEN', label: 'x'.repeat(80) },
    { code: '7', label: ' Seven' },
  ];
  // Codes are upper-cased, stripped of other characters and cut to eight: `b.c u` gives `BCU`, and
  // `straßenbahn` becomes `STRASSENBAHN`, then `STRASSEN`. Labels are cut to 80 characters but
  // keep a leading space. Entries with no usable code or no label are dropped, as is null.
  const given = [
    { code: 'b.c u', label: 'Big Close-Up' }, { code: '!?', label: 'None' }, { code: 'X', label: '' }, null,
    { code: 'straßenbahn', label: 'x'.repeat(90) }, { code: 7, label: ' Seven' },
  ];
  assert.deepEqual(await set(given), { ok: true, list });
  // A text is no list and is refused before anything is written, which is why the earlier list is
  // still there on the next line.
  assert.equal((await set('BCU')).ok, false);
  assert.deepEqual(await getCustomShotTypes(), list);
  assert.deepEqual(await set(undefined), { ok: true, list: [] });
  // The first text is valid JSON but no list, the second does not parse; both read as an empty
  // list instead of failing.
  for (const text of ['{"a":1}', '[{']) {
    studio.database.setSetting('customShotTypes', text);
    assert.deepEqual(await getCustomShotTypes(), []);
  }
});

test('keys are kept encrypted, one file each, and read anew at every use', async (t) => {
  const studio = await testStudio(t);
  const handlers = settingsHandlers(studio);
  const saved = { ok: true, error: null };
  assert.deepEqual(await handlers.saveApiKey('claude-key\n'), saved);
  assert.deepEqual(await handlers.saveOpenaiKey('openai-key'), saved);
  assert.deepEqual(await handlers.saveAtlasKey('atlas-key'), saved);
  assert.deepEqual(await handlers.elevenlabsSaveKey('eleven-key'), saved);
  assert.deepEqual(await handlers.saveProviderKey('fal', ' fal-key '), saved);
  // The spaces around the typed key are gone once it is read back.
  assert.equal(loadProviderKey(studio, 'fal'), 'fal-key');
  const files = ['api-key.bin', 'atlas-key.bin', 'elevenlabs-key.bin', 'fal-key.bin', 'openai-key.bin'];
  assert.deepEqual((await readdir(studio.userData)).filter((name) => name.endsWith('.bin')).sort(), files);

  // A key for `elevenlabs` was saved above, but it has a handler of its own and is no image
  // provider here. `__proto__` must not be found through an object's prototype.
  for (const id of ['elevenlabs', 'anthropic', '__proto__']) {
    const error = `Unknown provider: ${id}`;
    assert.deepEqual(await handlers.saveProviderKey(id, 'key'), { ok: false, error });
    assert.deepEqual(await handlers.testProviderKey(id), { ok: false, error });
  }

  assert.deepEqual(await handlers.saveProviderKey('atlas', ''), { ok: true, cleared: true });
  assert.equal((await handlers.getSettings()).atlasKeySet, false);
  // Blanks alone count as an empty key, so this clears the stored one.
  await handlers.saveProviderKey('fal', '  ');
  assert.equal(loadProviderKey(studio, 'fal'), '');

  // Another computer can't decrypt it.
  studio.platform.secrets.decrypt = () => { throw new Error('not made here'); };
  // A key file that cannot be decrypted reads as no key; the error does not reach the caller.
  await writeFile(join(studio.userData, 'kie-key.bin'), 'garbage');
  assert.equal(loadProviderKey(studio, 'kie'), '');
});

// Switches secure storage off and on around one stored key, to tell a key that cannot be read from
// one that is gone.
test('without secure storage no key is stored or read, but one can be cleared', async (t) => {
  const studio = await testStudio(t);
  const { saveApiKey, getSettings, testApiKey } = settingsHandlers(studio);
  await saveApiKey('old key');
  studio.platform.secrets.available = false;
  for (const [system, words] of [['linux', /secure storage .* not available.* Install gnome-keyring/], ['darwin', /not saved\.$/]] as const) {
    studio.platform.system = system;
    const answer = await saveApiKey('new key');
    // A successful answer is turned into an empty text, which matches neither pattern and so fails
    // the test.
    assert.match(answer.ok ? '' : answer.error, words);
  }
  assert.equal((await getSettings()).apiKeySet, false);
  assert.deepEqual(await testApiKey(), { ok: false, error: 'No key set' });
  studio.platform.secrets.available = true;
  // The old key is back, so the refused saves left its file alone.
  assert.equal((await getSettings()).apiKeySet, true);
  studio.platform.secrets.available = false;
  assert.deepEqual(await saveApiKey(''), { ok: true, cleared: true });
  studio.platform.secrets.available = true;
  assert.equal((await getSettings()).apiKeySet, false);
});

test('each key is tried at its own service', async (t) => {
  // The server reads this variable at each request, so assigning it sets the next reply.
  let told: Told | undefined;
  const { address, asked } = await standIn(t, () => told);
  // Each service gets its own path on the one server, so the recorded request shows which service
  // was asked.
  const services = Object.fromEntries(Object.keys(SERVICES).map((name) => [name, `${address}/${name}`])) as typeof SERVICES;
  const studio = await testStudio(t, { services });
  const handlers = settingsHandlers(studio);
  const provider = (id: string) => () => handlers.testProviderKey(id);
  const key = 'sk-secret-key';

  // `told` is the body of a good reply, `found` what the answer then holds besides `ok`, and
  // `refused` the error after status 401.
  type Case = {
    ask: () => unknown;
    missing: string;
    request: string;
    header: [name: string, value: string];
    told: unknown;
    found: object;
    refused: string;
  };
  const cases: Case[] = [
    { ask: handlers.testApiKey, missing: 'No key set', request: 'POST /anthropic/v1/messages', header: ['x-api-key', key],
      told: { model: 'claude-haiku-4-5' }, found: { model: 'claude-haiku-4-5' }, refused: 'denied' },
    { ask: handlers.testOpenaiKey, missing: 'No OpenAI key set', request: 'GET /openai/v1/models', header: ['authorization', `Bearer ${key}`],
      told: { data: [] }, found: { model: 'openai' }, refused: 'OpenAI: invalid API key. Re-check it in Settings → API Keys.' },
    { ask: handlers.testAtlasKey, missing: 'No Atlas key set', request: 'GET /atlas/public/v1/balance',
      header: ['authorization', `Bearer ${key}`], told: { available: { value: '12.50' } }, found: {},
      refused: 'Invalid Atlas Cloud key (HTTP 401)' },
    { ask: provider('fal'), missing: 'No fal.ai key set', request: 'POST /fal/fal-ai/flux/schnell', header: ['authorization', `Key ${key}`],
      told: { request_id: 'job-2' }, found: { requestId: 'job-2' }, refused: 'Invalid fal key (HTTP 401)' },
    { ask: provider('freepik'), missing: 'No Freepik key set', request: 'POST /freepik/v1/ai/mystic', header: ['x-freepik-api-key', key],
      told: { data: { task_id: 'job-3' } }, found: { requestId: 'job-3' }, refused: 'Invalid Freepik key (HTTP 401)' },
    { ask: provider('kie'), missing: 'No kie.ai key set', request: 'GET /kie/api/v1/chat/credit', header: ['authorization', `Bearer ${key}`],
      told: { code: 200, data: 0 }, found: { credits: 0, note: '0 credits' }, refused: 'Invalid kie.ai key (HTTP 401)' },
    { ask: handlers.elevenlabsTestKey, missing: 'No ElevenLabs key set', request: 'GET /elevenlabs/v1/voices', header: ['xi-api-key', key],
      told: { voices: [{ voice_id: 'a' }, { voice_id: 'b' }] }, found: { voices: 2 }, refused: 'Invalid ElevenLabs key' },
  ];
  for (const { ask, missing } of cases) assert.deepEqual(await ask(), { ok: false, error: missing });
  // Without a key the handlers answer by themselves and send no request.
  assert.equal(asked.length, 0);

  await handlers.saveApiKey(key);
  await handlers.saveOpenaiKey(key);
  await handlers.elevenlabsSaveKey(key);
  for (const id of ['atlas', 'fal', 'freepik', 'kie']) await handlers.saveProviderKey(id, key);
  // `told` stays inside `good`, because taking it out by name would hide the outer variable that
  // steers the server.
  for (const { ask, request, header: [name, value], found, refused, ...good } of cases) {
    told = { body: good.told };
    assert.deepEqual(await ask(), { ok: true, ...found }, request);
    assert.deepEqual([asked.at(-1)?.request, asked.at(-1)?.headers[name]], [request, value]);
    told = { status: 401, body: { error: { message: 'denied' }, detail: { status: 'invalid_api_key' } } };
    assert.deepEqual(await ask(), { ok: false, error: refused });
    // The service repeats the key in its error text; the answer must show dots in its place.
    told = { status: 500, body: `no such key: ${key}` };
    const answer = (await ask()) as { ok: false; error: string };
    assert.match(answer.error, /no such key: •••/, request);
  }
});

test('a typed key is tried as it would be stored, and is not', async (t) => {
  // The HTTP status is good while the body reports code 402, so a check that looked at the status
  // alone would accept the key.
  const { address, asked } = await standIn(t, () => ({ body: { code: 402, msg: 'Too poor' } }));
  const studio = await testStudio(t, { services: { ...SERVICES, kie: address, fal: address, atlas: 'http://127.0.0.1:1' } });
  const { testProviderKeyValue } = settingsHandlers(studio);
  assert.deepEqual(await testProviderKeyValue('kie', ' typed '), { ok: false, error: 'Too poor (code 402)' });
  assert.equal(asked[0]?.headers.authorization, 'Bearer typed');
  assert.equal(loadProviderKey(studio, 'kie'), '');
  // A good status alone is no job.
  assert.deepEqual(await testProviderKeyValue('fal', 'typed'), { ok: false, error: 'HTTP 200 — {"code":402,"msg":"Too poor"}' });
  assert.deepEqual(await testProviderKeyValue('kie', ' '), { ok: false, error: 'No key entered' });
  // A line break inside the key is not trimmed away. It is refused without a request, as the count
  // of two below shows: one for kie, one for fal.
  assert.equal((await testProviderKeyValue('kie', 'line\nbreak')).ok, false);
  assert.equal(asked.length, 2);

  // Whoever is offline may have a good key.
  const unreached = await testProviderKeyValue('atlas', 'typed');
  // The mark lets a caller tell a service that did not answer from a key that was turned down.
  assert.ok(!unreached.ok && 'isUnreached' in unreached);
});
