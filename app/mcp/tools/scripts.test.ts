import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { languageModels } from '../../../test/support/languageModels.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { SERVICES } from '../../core/services.ts';
import type { Dict } from '../../core/values.ts';
import { saveApiKey } from '../../settings/keyVault.ts';
import { createSession } from '../session.ts';
import { TOOLS } from './index.ts';

const scene = (number: number): string =>
  `INT. ROOM ${number} - DAY\n\n${`Anna looks at door ${number}, waits and goes on. `.repeat(90)}\n\n`;

const board = (code: string) => ({
  text: JSON.stringify({ name: 'Doors', acts: [{ title: code, layers: [{ shots: [{ code, desc: 'A door' }] }] }] }),
});

test('a script that breaks off is paid for once: the same call reads only what is missing', async (t) => {
  const { services, reply, asked } = await languageModels(t);
  const studio = await testStudio(t, { services: { ...SERVICES, ...services } });
  const session = createSession({ films: studio.films, machine: async () => studio });
  t.after(() => session.leave());
  let calls = 0;
  const call = async (name: string, args: Dict = {}): Promise<Dict> => {
    const { content } = await session.run(TOOLS.find((one) => one.name === `zemro_${name}`)!, args, { id: (calls += 1), gone: new AbortController().signal });
    return JSON.parse(content[0].text) as Dict;
  };
  const path = join(studio.userData, 'doors.txt');
  await writeFile(path, [1, 2, 3].map(scene).join(''));
  await call('create_project', { name: 'Doors', template: 'blank' });

  const plan = await call('import_script', { path });
  assert.equal(plan.dryRun, true);
  const parts = plan.chunks as number;
  assert.ok(parts > 1 && asked.length === 0);
  assert.match(String((await call('import_script', { path, confirm: true })).error), /No Anthropic\/Claude key/);
  saveApiKey(studio, 'sk-secret');

  const refused = { error: { status: 400, type: 'invalid_request_error', message: 'Not today.' } };
  reply(/ROOM/, board('S01'), refused);
  assert.match(String((await call('import_script', { path, confirm: true })).error), /Not today.*only the rest is paid for/);
  assert.equal(((await call('project_status')) as { acts: number }).acts, 1);
  assert.equal((await call('import_script', { path })).chunks, parts - 1);

  reply(/ROOM/, board('S02'));
  const before = asked.length;
  const made = await call('import_script', { path, confirm: true });
  assert.equal(made.generated, true);
  assert.equal(asked.slice(before).filter(({ user }) => user.includes('SKRIPT:')).length, parts - 1);
  assert.equal((made.duplicateCodes as { code: string }[])[0]!.code, 'S01');
});
