import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sound } from '../../../test/support/media.ts';
import { startProviders, WRONG_KEY } from '../../../test/support/providers.ts';
import { SERVICES } from '../../core/services.ts';
import { isPointless } from '../../net/orders.ts';
import { openWeb } from '../../net/web.ts';
import { composeMusic, synthesize, testKey } from './index.ts';

const apiKey = 'a-key-of-the-user';

test('a voice speaks, and music is composed within its bounds', async (t) => {
  const providers = await startProviders(t);
  const web = openWeb({ ...SERVICES, ...providers.services }, 0);
  assert.deepEqual(await synthesize(web, { apiKey, voiceId: 'a/b c', text: 'The light goes out.' }), await sound());
  // The voice id is escaped, since its slash would otherwise split the path in two.
  assert.deepEqual(providers.orders[0]!.model, 'text-to-speech/a%2Fb%20c');
  assert.deepEqual(providers.orders[0]!.input, {
    text: 'The light goes out.',
    model_id: 'eleven_multilingual_v2',
    voice_settings: { stability: 0.4, similarity_boost: 0.8, style: 0.3, use_speaker_boost: true, speed: 0.9 },
  });
  // Neither a missing length nor 0 is raised to the minimum: both take the default of 30 seconds.
  // Other lengths are rounded and held between 3 seconds and 10 minutes, so 1000 becomes 3000.
  for (const [lengthMs, sent] of [[undefined, 30_000], [0, 30_000], [1000, 3000], [12_000.4, 12_000], [1e9, 600_000]]) {
    // The leading blank is trimmed before the cut to 4100; the other way round only 4099 letters
    // would be left.
    await composeMusic(web, { apiKey, prompt: ` ${'x'.repeat(5000)}`, lengthMs });
    assert.deepEqual(providers.orders.at(-1)!.input, { prompt: 'x'.repeat(4100), music_length_ms: sent, force_instrumental: true });
  }
});

test('a refusal says what to do, and only a wrong key is called one', async (t) => {
  const providers = await startProviders(t);
  const web = openWeb({ ...SERVICES, ...providers.services }, 0);
  const refused = (status: number, detail: unknown) => ({ status, body: { detail } });
  assert.deepEqual(await testKey(web, apiKey), { ok: true, voices: 2 });
  assert.deepEqual(await testKey(web, WRONG_KEY), { ok: false, error: 'Invalid ElevenLabs key' });
  // A 401 can also mean a key that lacks a permission, so the service's own words are passed on in
  // place of "Invalid".
  providers.next('other', refused(401, { status: 'missing_permissions', message: 'The key lacks voices_read' }));
  assert.deepEqual(await testKey(web, apiKey), { ok: false, error: 'The key lacks voices_read' });

  // The refusals cover each shape of `detail`: a long text is cut to 300 letters, a list joins its
  // path with dots, and a suggestion is added after "try". The last two cases set no status, as
  // the fault is in the body alone.
  const cases: [answer: { status?: number; body: unknown }, message: string][] = [
    [refused(401, { status: 'quota_exceeded', message: 'x'.repeat(1000) }), 'x'.repeat(300)],
    [refused(422, [{ loc: ['body', 'text'], msg: 'field required' }]), 'body.text: field required'],
    [refused(400, { status: 'bad_prompt', message: 'No artists.', data: { prompt_suggestion: 'slow strings' } }), 'No artists. — try: slow strings'],
    [{ status: 502, body: '' }, 'HTTP 502'],
    [{ body: '' }, 'Empty audio from ElevenLabs Music'],
    [{ body: { error: 'out of order' } }, 'ElevenLabs Music answered a text in place of a sound: {"error":"out of order"}'],
  ];
  for (const [answer, message] of cases) {
    providers.next('order', answer);
    await assert.rejects(composeMusic(web, { apiKey, prompt: 'slow strings' }), { message });
  }
  await assert.rejects(synthesize(web, { apiKey, voiceId: '', text: 'Hello' }), { message: 'No voice selected' });

  const speak = (key: string) => synthesize(web, { apiKey: key, voiceId: 'a-voice', text: 'Hello' });
  await assert.rejects(speak(WRONG_KEY), isPointless);
  // A voice that is not found is refused too but is not pointless, which shows that the check does
  // not accept every refusal.
  providers.next('order', refused(400, { status: 'voice_not_found', message: 'No such voice' }));
  await assert.rejects(speak(apiKey), (error) => !isPointless(error));
});
