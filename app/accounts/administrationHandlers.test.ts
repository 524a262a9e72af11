/*
 * Checks what an administrator may do, that others get nothing done, and what the two clean-ups
 * leave on disk. Each test starts from signedIn, which gives a studio with the administrator ann
 * signed in and remembered. The handlers are called directly and their effect is read back from
 * the database, the session and the user data folder. The reset test also makes single files
 * impossible to remove and moves a mocked clock, since the restart follows the answer after a
 * delay.
 */
import assert from 'node:assert/strict';
import fs, { existsSync } from 'node:fs';
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { testStudio, type TestStudio } from '../../test/support/studio.ts';
import { refuse } from '../core/answers.ts';
import { keepAside, printOf } from '../files/keptAside.ts';
import { accountHandlers } from './accountHandlers.ts';
import { administrationHandlers } from './administrationHandlers.ts';

/**
 * Written out instead of taken from keyFiles(), so that a name dropped there shows up as a file
 * left behind.
 */
const KEY_FILES = [
  'api-key.bin', 'openai-key.bin', 'atlas-key.bin', 'fal-key.bin', 'freepik-key.bin', 'kie-key.bin', 'elevenlabs-key.bin',
];

async function signedIn(t: TestContext): Promise<{
  studio: TestStudio;
  ann: number;
  admin: ReturnType<typeof administrationHandlers>;
  accounts: ReturnType<typeof accountHandlers>;
}> {
  const studio = await testStudio(t);
  const accounts = accountHandlers(studio);
  const ann = studio.database.createInitialAdmin('ann', 'password', '');
  // Remembering puts credentials.bin into the folder; the clean-up tests rely on it being there.
  await accounts.login('ann', 'password', true);
  return { studio, ann, admin: administrationHandlers(studio), accounts };
}

test('nobody but an administrator gets anything done', async (t) => {
  const { studio, ann, admin, accounts } = await signedIn(t);
  studio.database.createUser('bob', 'password');
  // Kept as functions, so that each request runs anew under the session of its round.
  const requests = {
    createUser: () => admin.createUser({ username: 'eve', password: 'password', role: 'admin' }),
    deleteUser: () => admin.deleteUser(ann),
    changePassword: () => admin.changePassword(ann, 'taken over'),
    setEmail: () => admin.setEmail(ann, 'eve@x.org'),
    signOutAndForget: () => admin.signOutAndForget(),
    clearApiKeys: () => admin.clearApiKeys(),
    fullReset: () => admin.fullReset(),
  };
  for (const who of ['bob', 'nobody']) {
    // For 'nobody' the session stays empty; bob signs in as a plain user. Both must get the same
    // refusal.
    studio.session.current = null;
    if (who === 'bob') await accounts.login('bob', 'password');
    const before = studio.database.getUsers();
    // The list has no refusal to give: it comes back empty.
    assert.deepEqual(await admin.getUsers(), []);
    for (const [name, request] of Object.entries(requests)) {
      assert.deepEqual(await request(), { ok: false, error: 'Admin login required' }, `${who} ${name}`);
    }
    assert.deepEqual(studio.database.getUsers(), before);
  }
});

test('administrators manage every account but never lock everybody out', async (t) => {
  const { studio, ann, admin } = await signedIn(t);
  // The database tells 'ANN' from 'ann', and this path checks neither case nor length, so the
  // account is made. An identical name fails on the UNIQUE column, whose message reaches the
  // answer.
  const answer = await admin.createUser({ username: 'ANN', password: 'x', role: 'admin' });
  assert.ok(answer.ok);
  const twin = await admin.createUser({ username: 'ann', password: 'x' });
  assert.match(twin.ok ? '' : twin.error, /UNIQUE/);
  for (const [username, password] of [['', 'x'], ['bob', '']] as const) {
    assert.deepEqual(await admin.createUser({ username, password }), refuse('A user needs a name and a password.'));
  }

  studio.database.changePassword(answer.id, 'temporary', true);
  // Called without asking for another change, so the mark of the temporary password goes away.
  assert.deepEqual(await admin.changePassword(answer.id, 'y'), { ok: true });
  assert.equal(studio.database.login('ANN', 'y')?.mustChangePw, false);

  // Number() turns '1' and ' 1.0' into 1. Compared as text, neither would equal the id in the
  // session, and the administrator could delete the own account.
  for (const id of [ann, String(ann), ` ${ann}.0`]) {
    const refused = await admin.deleteUser(id as number);
    assert.match(refused.ok ? '' : refused.error, /^You cannot delete the account you are signed in with/);
  }
  assert.deepEqual(await admin.deleteUser(answer.id), { ok: true });

  // An account whose session outlived it must not remove the last administrator either.
  studio.session.current = { id: answer.id, username: 'ANN', role: 'admin', mustChangePw: false };
  // The session's id is no longer in the table, so the check for the own account does not apply
  // and the count of administrators has to refuse.
  const last = await admin.deleteUser(ann);
  assert.match(last.ok ? '' : last.error, /^This is the last admin account/);
  assert.deepEqual((await admin.getUsers()).map(({ id }) => id), [ann]);
});

test('clearing the keys leaves everything else', async (t) => {
  const { studio, admin } = await signedIn(t);
  // No key file exists yet: clearing nothing must succeed too.
  assert.deepEqual(await admin.clearApiKeys(), { ok: true });
  for (const name of KEY_FILES) await writeFile(join(studio.userData, name), 'key');
  assert.deepEqual(await admin.clearApiKeys(), { ok: true });
  assert.deepEqual((await readdir(studio.userData)).sort(), ['credentials.bin', 'zolt_storyboard.db']);
});

test('a full reset leaves no account, key or preset, and starts the studio anew', async (t) => {
  const { studio, admin, accounts } = await signedIn(t);
  const inside = (name: string): string => join(studio.userData, name);
  // 'director-prompts' has to go with the reset, while the other two folders are there to be found
  // again at the end.
  for (const folder of ['director-prompts', 'crashes', '3d-library']) await mkdir(inside(folder));
  for (const name of [...KEY_FILES, 'image-gen.log', 'image-gen.log.1', 'director-prompts/mine.json', 'carry-over-under-way']) {
    await writeFile(inside(name), 'x');
  }
  // A drawn storyboard that was read and never became a film.
  await keepAside({ folder: studio.userData, kind: 'storyboard-import', source: printOf('drawn'), print: '' }, ['A lighthouse.']);
  // Set before the first reset, so that a restart it scheduled would be caught by this clock.
  t.mock.timers.enable({ apis: ['setTimeout'] });

  // Whatever stays behind is named, and the accounts stay with it.
  const remove = fs.rmSync;
  // With a key file held, the database must not even be tried. With the database held, everything
  // before it is already gone, and the refusal names the database itself.
  for (const held of ['fal-key.bin', 'zolt_storyboard.db']) {
    const removing = t.mock.method(fs, 'rmSync', ((path, options) => {
      if (String(path).endsWith(held)) throw new Error('held');
      remove(path, options);
    }) as typeof fs.rmSync);
    // Named imports from a builtin module keep the old function until this call, so without it the
    // handlers would go on using the real rmSync. The same holds after restoring.
    syncBuiltinESMExports();
    const answer = await admin.fullReset();
    removing.mock.restore();
    syncBuiltinESMExports();
    assert.ok(!answer.ok && answer.error.includes(held));
    assert.ok(existsSync(inside('zolt_storyboard.db')));
  }
  // Far beyond the delay of a successful reset, so a restart scheduled by either failed attempt
  // would have fired by now.
  t.mock.timers.tick(10_000);
  assert.equal(studio.restarts, 0);

  assert.deepEqual(await admin.fullReset(), { ok: true });
  // Neither the old account nor a new administrator gets in between the reset and the restart, and
  // the attempt to remember ann leaves no file behind.
  assert.equal((await accounts.login('ann', 'password', true)).ok, false);
  assert.equal((await accounts.setupAdmin('eve', 'password', '')).ok, false);
  assert.deepEqual((await readdir(studio.userData)).sort(), ['3d-library', 'crashes', 'image-gen.log.1']);
  // 599 and 1 make up the 600 milliseconds of the delay, so the restart is pinned to the exact
  // tick.
  t.mock.timers.tick(599);
  assert.equal(studio.restarts, 0);
  t.mock.timers.tick(1);
  assert.equal(studio.restarts, 1);
});
