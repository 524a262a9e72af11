import assert from 'node:assert/strict';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { languageModels } from '../../test/support/languageModels.ts';
import { testStudio } from '../../test/support/studio.ts';
import { SERVICES } from '../core/services.ts';
import { saveApiKey } from '../settings/keyVault.ts';
import { runFfmpeg } from './ffmpeg/run.ts';
import { renderHandlers } from './renderHandlers.ts';

/** A studio with a film of three colours, 2, 1.5 and 2.5 seconds long, and two beats a second. */
async function withReference(t: TestContext) {
  const models = await languageModels(t);
  const studio = await testStudio(t, { services: { ...SERVICES, ...models.services } });
  const film = join(studio.userData, 'Night Drive.mp4');
  const colours = [['red', 2], ['blue', 1.5], ['green', 2.5]].flatMap(([name, seconds]) => ['-f', 'lavfi', '-i', `color=${name}:s=160x90:r=24:d=${seconds}`]);
  const beats = ['-f', 'lavfi', '-i', "aevalsrc='if(lt(mod(t,0.5),0.08),sin(880*2*PI*t),0)':d=6"];
  await runFfmpeg(studio.ffmpeg!, [...colours, ...beats, '-filter_complex', '[0][1][2]concat=n=3[v]', '-map', '[v]', '-map', '3', film]);
  return { ...models, studio, film, api: renderHandlers(studio) };
}

test('a reference film becomes a style, named by a model where there is a key', async (t) => {
  const { api, film, reply, studio } = await withReference(t);
  const plain = await api.analyzeReferenceCut(film);
  assert.ok(plain.ok, JSON.stringify(plain));
  const { name, description, source, stats, profile } = plain.style;
  assert.deepEqual([name, description, source], ['Learned · Night Drive.mp4', '', 'Night Drive.mp4']);
  assert.deepEqual([stats.shots, stats.avg, stats.min, stats.max, stats.bpm], [3, 2, 1.5, 2.5, 120]);
  assert.deepEqual([profile.label, profile.transition, profile.normalize], [name, 'cut', true]);
  const phases = studio.sent.map(({ payload }) => (payload as { phase: string }).phase);
  assert.deepEqual([...new Set(phases)], ['Reading video', 'Detecting cuts', 'Analyzing rhythm', 'Naming style (AI)', 'Done']);

  saveApiKey(studio, 'sk-ant-0123456789');
  reply(
    /"avgShotSec":2,/,
    { text: `Here it is:\n\`\`\`json\n{"name":"${'Neon '.repeat(20)}","description":"Steady.","transition":"dipblack"}\n\`\`\`` },
    { text: '{"name":"Pulse","transition":"wipe"}' },
    { error: { status: 400, message: 'no' } },
  );
  const dipping = await api.analyzeReferenceCut(film);
  assert.ok(dipping.ok);
  assert.equal(dipping.style.name.length, 60);
  assert.deepEqual([dipping.style.profile.transition, dipping.style.profile.tDur, dipping.style.profile.audioFade], ['dipblack', 0.4, 0.04]);
  // Side by side, and none of them is lost.
  const others = await Promise.all([api.analyzeReferenceCut(film), api.analyzeReferenceCut(film)]);
  assert.deepEqual(others.map((answer) => answer.ok && answer.style.name).sort(), [name, 'Pulse']);
  assert.equal((await api.listCutStyles()).length, 4);
});

test('what teaches nothing is refused, and a stopped analysis leaves no style', async (t) => {
  const { api, film, studio } = await withReference(t);
  const short = join(studio.userData, 'short.mp4');
  await runFfmpeg(studio.ffmpeg!, ['-t', '3', '-i', film, short]);
  assert.deepEqual(await api.analyzeReferenceCut(short), { ok: false, error: 'Too few cuts detected (2) — try another reference or a longer clip.' });
  assert.deepEqual(await api.analyzeReferenceCut(join(studio.userData, 'none.mp4')), { ok: false, error: 'Reference video not found' });
  assert.deepEqual(await api.analyzeReferenceCut(import.meta.filename), { ok: false, error: 'Could not read the video duration' });

  const stopped = api.analyzeReferenceCut(film);
  await api.cancelFinalCut();
  assert.deepEqual(await stopped, { ok: false, error: 'cancelled' });
  assert.deepEqual(await api.listCutStyles(), []);
});
