/*
 * Drives the account handlers against a studio built by testStudio and looks behind each answer:
 * at the session, at the database rows and at credentials.bin in the user data folder. Most tests
 * make their first account straight through studio.database, so that the handler under test is the
 * one step that can refuse. Refusals are compared as whole objects, so a change of wording in the
 * handlers or in the database shows up here. The last test replaces studio.show and records
 * events, because it checks the order of signing out and not just its result.
 */
import assert from 'node:assert/strict';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { showFilm } from '../../test/support/openFilm.ts';
import { testStudio } from '../../test/support/studio.ts';
import { accountHandlers } from './accountHandlers.ts';
import { sessionMark } from '../session.ts';

const refusal = (error: string): object => ({ ok: false, error });

test('the first person becomes the administrator, once', async (t) => {
  const studio = await testStudio(t);
  const accounts = accountHandlers(studio);
  // The next test registers without touching the setting, so the false for canSelfRegister comes
  // from the first run alone.
  assert.deepEqual([await accounts.isFirstRun(), await accounts.canSelfRegister()], [true, false]);
  assert.deepEqual(await accounts.register('bob', 'password', ''), refusal('Use the First-Run setup, not register.'));
  // Trimmed, ' a ' has one character. This message has no full stop because it is thrown by the
  // database; the similar checks in register have their own texts.
  assert.deepEqual(await accounts.setupAdmin(' a ', 'password', ''), refusal('Username must be at least 3 characters'));
  assert.deepEqual(await accounts.setupAdmin('ann', 'seven77', ''), refusal('Password must be at least 8 characters'));
  assert.equal(await accounts.getSession(), null);

  // The refused attempts above inserted nothing, so the first account gets id 1.
  const user = { id: 1, username: 'ann', role: 'admin', mustChangePw: false };
  // Four characters outside the basic plane count twice.
  assert.deepEqual(await accounts.setupAdmin(' ann ', '🎬🎥🎞📽', ' a@x.org '), { ok: true, id: 1, user });
  assert.deepEqual(await accounts.getSession(), user);
  assert.equal(studio.database.getUsers()[0]?.email, 'a@x.org');
  // Name and password are both long enough, so that the existing administrator is the one reason
  // left to refuse.
  assert.deepEqual(
    await accounts.setupAdmin('eve', 'password', ''),
    refusal('Admin already exists — use the regular login'),
  );
});

test('others register themselves as plain users while that is allowed', async (t) => {
  const studio = await testStudio(t);
  const accounts = accountHandlers(studio);
  // The umlaut matters: SQLite compares case for ASCII letters alone, so to the database 'JÖRG'
  // and 'Jörg' are two names. The refusal has to come from the toLowerCase comparison in register.
  studio.database.createInitialAdmin('Jörg', 'password', '');
  const refused: [string, string, string][] = [
    ['JÖRG', 'password', 'That username is already taken.'],
    [' b ', 'password', 'Username must be at least 3 characters.'],
    ['bob', 'seven77', 'Password must be at least 8 characters.'],
  ];
  for (const [name, password, error] of refused) {
    assert.deepEqual(await accounts.register(name, password, ''), refusal(error));
  }
  const answer = await accounts.register(' bob ', 'password', '');
  assert.ok(answer.ok);
  assert.deepEqual([answer.user.username, answer.user.role], ['bob', 'user']);

  // setSetting stores the text '0', while the handler takes nothing but '1' for permission.
  studio.database.setSetting('allowSelfRegistration', 0);
  assert.equal(await accounts.canSelfRegister(), false);
  // Name and password are too short as well; getting the message about self-registration shows
  // that the setting is checked first.
  const closed = await accounts.register('b', '', '');
  assert.match(closed.ok ? '' : closed.error, /^Self-registration is disabled/);
});

test('a remembered sign-in works until the password changes or somebody signs out', async (t) => {
  const studio = await testStudio(t);
  const accounts = accountHandlers(studio);
  // Looks at the folder itself, so that a file left behind is noticed even if the handlers no
  // longer report it.
  const saved = async (): Promise<boolean> => (await readdir(studio.userData)).includes('credentials.bin');
  const ann = studio.database.createInitialAdmin('ann', 'password', '');

  assert.deepEqual(await accounts.loginWithSaved(), refusal('No saved login'));
  assert.ok((await accounts.login('ANN', 'password', true)).ok);
  assert.ok(!(await readFile(join(studio.userData, 'credentials.bin'))).includes('password'));
  // The name comes back as it was typed at sign-in, not as the account spells it.
  assert.deepEqual(await accounts.getSavedCreds(), { username: 'ANN', hasSaved: true });

  // A wrong password, an unknown name and missing values get the same answer, so it does not tell
  // which names exist. The cast lets undefined through as a page might send it.
  for (const [name, password] of [['ann', 'wrong'], ['nobody', 'password'], [undefined, undefined]] as [string, string][]) {
    assert.deepEqual(await accounts.login(name, password), refusal('Invalid credentials'));
  }
  assert.equal(studio.session.current?.id, ann, 'a failed sign-in changes nothing');
  // The failed attempts left the saved file alone too, since login removes it only after the
  // password has matched.
  assert.ok((await accounts.loginWithSaved()).ok);

  // Goes past changeOwnPassword, which would have removed the file itself. Here the saved password
  // is stale, and that is found out when it is tried.
  studio.database.changePassword(ann, 'set by another');
  assert.deepEqual(await accounts.loginWithSaved(), refusal('Saved login is no longer valid'));
  assert.equal(await saved(), false);

  // The new password has to come last: each round starts by signing in with 'set by another',
  // which no longer works after it.
  const ends: [string, () => unknown][] = [
    ['signing in without it', () => accounts.login('ann', 'set by another')],
    ['signing out', () => accounts.logout()],
    ['a new password', () => accounts.changeOwnPassword('chosen myself')],
  ];
  for (const [name, end] of ends) {
    assert.ok((await accounts.login('ann', 'set by another', true)).ok);
    assert.ok(await saved());
    await end();
    assert.equal(await saved(), false, name);
  }
});

test('without secure storage people sign in, and nothing is remembered', async (t) => {
  // The first studio serves only to lend its platform; the second one overrides a single property
  // of it.
  const { platform } = await testStudio(t);
  const studio = await testStudio(t, { platform: { ...platform, secrets: { ...platform.secrets, available: false } } });
  const accounts = accountHandlers(studio);
  studio.database.createInitialAdmin('ann', 'password', '');
  assert.ok((await accounts.login('ann', 'password', true)).ok);
  assert.equal(await accounts.getSavedCreds(), null);
  // Signing in with remember set still succeeds, and the database stays the only file in the
  // folder.
  assert.deepEqual(await readdir(studio.userData), ['zolt_storyboard.db']);
});

test('a temporary password is replaced by one of at least 8 characters', async (t) => {
  const studio = await testStudio(t);
  const accounts = accountHandlers(studio);
  assert.deepEqual(await accounts.changeOwnPassword('long enough'), refusal('Not authenticated'));
  const ann = studio.database.createInitialAdmin('ann', 'password', '');
  studio.database.changePassword(ann, 'temporary', true);
  const answer = await accounts.login('ann', 'temporary');
  assert.ok(answer.ok && answer.user.mustChangePw);
  assert.deepEqual(await accounts.changeOwnPassword('seven77'), refusal('Password must be at least 8 characters.'));
  // A refused password must leave the duty to change it in place.
  assert.equal(studio.session.current?.mustChangePw, true);
  assert.deepEqual(await accounts.changeOwnPassword('eight888'), { ok: true });
  assert.equal(studio.session.current?.mustChangePw, false);
  // The flag lives twice, in the session and in the account's row. This fresh login reads the row.
  assert.equal(studio.database.login('ann', 'eight888')?.mustChangePw, false);
});

test('signing out stops the work on the open film before the next person can sign in', async (t) => {
  const studio = await testStudio(t);
  const accounts = accountHandlers(studio);
  studio.database.createInitialAdmin('ann', 'password', '');
  await accounts.login('ann', 'password');
  showFilm(studio, '/films/a', 7);
  // Taken while ann is signed in, so that the check further down compares against her session.
  const changed = sessionMark(studio.session);
  const events: unknown[] = [];
  studio.show = async (page) => void events.push(page);
  // A listener that throws must keep neither the next listener nor the sign-out itself from
  // running.
  studio.onLeaveProject.add(() => {
    throw new Error('a job that cannot be stopped');
  });
  studio.onLeaveProject.add((folder) => void events.push(`left ${folder}`));
  // The batch ends only once it sees the abort, and then records one more event. If signing out
  // did not wait for it, 'login' would come earlier in the list.
  void studio.jobs.run('batch', '', async ({ signal }) => {
    while (!signal.aborted) await new Promise(setImmediate);
    events.push('the batch has written its last');
  });

  // Not awaited yet: the session has to be gone as soon as logout returns its promise, while the
  // batch is still running.
  const leaving = accounts.logout();
  assert.ok(changed(), 'a job that ends meanwhile writes nothing');
  assert.deepEqual(await leaving, { ok: true });
  assert.deepEqual(events, ['the batch has written its last', 'left /films/a', 'login']);
  assert.equal(await accounts.getSession(), null);
});
