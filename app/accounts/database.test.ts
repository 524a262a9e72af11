/*
 * Tests the database against real files in temporary folders, mostly by opening the same folder a
 * second time and looking at what is there. This works without closing the first one, since a
 * change is on disk when its call returns. Beside the rules for accounts, links and settings, the
 * tests cover the file itself: earlier layouts, damage, files that are busy, and writes that fail.
 * For those they place prepared bytes in the folder or replace single functions of the file
 * system.
 */
import assert from 'node:assert/strict';
import fs from 'node:fs';
import promises, { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import initSqlJs from 'sql.js';
import { DATABASE_FILE, openDatabase } from './database.ts';

async function folder(t: TestContext): Promise<{ userData: string; file: string }> {
  const userData = await mkdtemp(join(tmpdir(), 'zemro-database-'));
  t.after(() => rm(userData, { recursive: true }));
  return { userData, file: join(userData, DATABASE_FILE) };
}

test('accounts, links and settings are there at the next start', async (t) => {
  const { userData } = await folder(t);
  const first = await openDatabase(userData);
  assert.ok(first.isFirstRun());
  const ann = first.createInitialAdmin(' Ann ', 'correct horse', ' Ann@x.org ');
  const link = first.linkProject('/films/a', 'A');
  // The second value replaces the first, and numbers come back as text: 41778 is read as '41778'.
  first.setSetting('mcpPort', 41777);
  first.setSetting('mcpPort', 41778);
  first.setSetting('theme', '');

  const second = await openDatabase(userData);
  assert.deepEqual(second.login('ann', 'correct horse'), { id: ann, username: 'Ann', role: 'admin', mustChangePw: false });
  assert.equal(second.getUserByEmail(' aNN@x.org ')?.id, ann);
  // Accounts without an address store an empty one, so a blank search must not find them.
  assert.equal(second.getUserByEmail(' '), null);
  assert.equal(second.getProjectLink(link)?.display_color, '#00F0FF');
  assert.equal(second.getSetting('mcpPort'), '41778');
  // An empty text is a stored value; the fallback counts only where the key has no row.
  assert.equal(second.getSetting('theme', 'dark'), '');
  assert.equal(second.getSetting('missing', 'default'), 'default');
  assert.equal(second.getSetting('missing'), null);
  // Nothing but the database itself is left, so no .tmp file stays behind from writing.
  assert.deepEqual(await readdir(userData), [DATABASE_FILE]);
});

test('a mailed password opens one account, since no two have the same address', async (t) => {
  const database = await openDatabase((await folder(t)).userData);
  const ann = database.createUser('ann', 'password', 'admin', 'Ann@x.org');
  const bob = database.createUser('bob', 'password');
  // Both ways to take an address are tried, with different case and with a space in front.
  for (const take of [() => database.createUser('eve', 'password', 'user', ' ann@X.org'), () => database.setEmail(bob, 'ann@x.org')]) {
    assert.throws(take, /Another account has this email address/);
  }
  assert.deepEqual(database.getUsers().map(({ email }) => email), ['Ann@x.org', '']);
  // Anybody may have none, and write their own anew.
  database.createUser('eve', 'password');
  // The address belongs to ann already. Writing it in another case is no conflict, because the
  // holder found is the account itself.
  database.setEmail(ann, ' ann@x.org ');
  assert.equal(database.getUserByEmail('ann@x.org')?.id, ann);
});

test('an exactly written name wins over one that differs in case', async (t) => {
  const database = await openDatabase((await folder(t)).userData);
  database.createUser('ANN', 'upper-case');
  const lower = database.createUser('ann', 'lower-case');
  // The name fits both rows, but only the exact one is tried, so the password of 'ANN' does not
  // open 'ann'.
  assert.equal(database.login('ann', 'upper-case'), null);
  assert.equal(database.login('ann', 'lower-case')?.id, lower);
  // 'Ann' equals neither name exactly, so the account with the lower id is taken, which is 'ANN'.
  assert.equal(database.login('Ann', 'upper-case')?.username, 'ANN');
  assert.throws(() => database.createUser('ann', 'another'), /UNIQUE/);
  database.deleteUser(lower);
  // The deleted account had the highest id. Without AUTOINCREMENT SQLite would hand out that
  // number again.
  assert.ok(database.createUser('bob', 'password') > lower, 'ids are not used again');
});

test('a folder is linked once, and only opening it moves it up the list', async (t) => {
  const { userData, file } = await folder(t);
  const database = await openDatabase(userData);
  const a = database.linkProject('/films/a', 'A', '#112233');
  const b = database.linkProject('/films/b');
  // Paths are compared with their case, so this is a link of its own.
  assert.notEqual(database.linkProject('/Films/a'), a);

  // Both were linked within the same second; the list needs them apart.
  const sqlite = await initSqlJs();
  // Changes the file behind the open database, which keeps its own copy in memory. That is why the
  // test goes on with a newly opened one.
  const older = new sqlite.Database(await readFile(file));
  // The ids become days: link 1 gets '2020-01-01', link 2 '2020-01-02' and so on, which puts the
  // first link last in the list.
  older.run("UPDATE project_links SET last_opened = '2020-01-0' || id");
  await writeFile(file, older.export());

  const reopened = await openDatabase(userData);
  // Renaming leaves the link last. Linking the folder again, further down, returns the same id and
  // moves it to the top.
  reopened.updateProjectLinkMeta(a, { display_name: 'New name' });
  assert.equal(reopened.listProjectLinks().at(-1)?.display_name, 'New name');
  assert.equal(reopened.linkProject('/films/a', 'A again'), a);
  assert.equal(reopened.listProjectLinks()[0]?.id, a);
  reopened.unlinkProject(a);
  assert.equal(reopened.getProjectLink(a), null);
  assert.ok(reopened.getProjectLink(b));
});

test('a database of an earlier version gains the columns it lacks', async (t) => {
  const { userData, file } = await folder(t);
  const sqlite = await initSqlJs();
  const old = new sqlite.Database();
  // The users table of this file has no email and no must_change_pw column.
  old.run(`CREATE TABLE users (id INTEGER PRIMARY KEY AUTOINCREMENT, username TEXT UNIQUE NOT NULL, password TEXT NOT NULL,
    role TEXT NOT NULL DEFAULT 'user', created_at TEXT DEFAULT (datetime('now')));
    INSERT INTO users (username, password, role) VALUES ('ann', 'x', 'admin')`);
  await writeFile(file, old.export());
  const database = await openDatabase(userData);
  const [ann] = database.getUsers();
  assert.deepEqual([ann?.username, ann?.email, ann?.role], ['ann', '', 'admin']);
  // Writes to an added column, which shows that it can be used and not just read.
  database.changePassword(ann!.id, 'temporary', true);
  assert.equal(database.login('ann', 'temporary')?.mustChangePw, true);
});

test('a damaged file is kept beside a fresh database', async (t) => {
  const sound = await folder(t);
  const database = await openDatabase(sound.userData);
  database.createUser('ann', 'password');
  const whole = await readFile(sound.file);
  // The SQLite header holds the page size as two bytes, high byte first, at offset 16.
  const pageSize = whole.readUInt16BE(16);
  // The last case keeps the whole first page, with the header and the table definitions, so the
  // damage lies in the pages behind it.
  const cases: Record<string, Uint8Array> = {
    text: Buffer.from('no database at all'),
    'a header cut short': whole.subarray(0, 60),
    'half a file': whole.subarray(0, whole.length / 2),
    'pages overwritten': Buffer.concat([whole.subarray(0, pageSize), Buffer.alloc(whole.length - pageSize, 7)]),
  };
  for (const [name, bytes] of Object.entries(cases)) {
    const { userData, file } = await folder(t);
    await writeFile(file, bytes);
    assert.ok((await openDatabase(userData)).isFirstRun(), name);
    // The end of the name is left open; the test asks only for exactly one such file.
    const aside = (await readdir(userData)).filter((entry) => entry.startsWith(`${DATABASE_FILE}.corrupt-`));
    assert.equal(aside.length, 1, name);
    assert.deepEqual(await readFile(join(userData, aside[0]!)), Buffer.from(bytes), name);
  }

  // As a power cut leaves it while the file is written in place.
  const { userData, file } = await folder(t);
  await writeFile(file, whole.subarray(0, 5000));
  // The complete copy under the .tmp name is used in place of the torn file, so the account
  // survives.
  await writeFile(`${file}.tmp`, whole);
  assert.equal((await openDatabase(userData)).getUsers()[0]?.username, 'ann');
});

test('a file that cannot be read is waited for, and never taken for a damaged one', async (t) => {
  const { userData } = await folder(t);
  (await openDatabase(userData)).createUser('ann', 'password');
  const reading = t.mock.method(promises, 'readFile');
  // Needed for the named import of readFile in other modules to become the mocked one.
  syncBuiltinESMExports();
  t.after(syncBuiltinESMExports);
  const busy = (): Promise<never> => Promise.reject(Object.assign(new Error('held'), { code: 'EBUSY' }));

  // Only the first read fails; the next one reaches the real file, so opening has to try again.
  reading.mock.mockImplementationOnce(busy);
  assert.equal((await openDatabase(userData)).getUsers().length, 1);
  // Now no read succeeds. The error must reach the caller with its code, and the file must neither
  // be moved aside nor replaced by an empty one.
  reading.mock.mockImplementation(busy);
  await assert.rejects(openDatabase(userData), { code: 'EBUSY' });
  reading.mock.restore();
  assert.deepEqual(await readdir(userData), [DATABASE_FILE]);
});

test('a change that cannot be written fails and leaves the old file whole', async (t) => {
  const { userData, file } = await folder(t);
  const database = await openDatabase(userData);
  const before = await readFile(file);
  // A folder under the name of the temporary file makes writing fail.
  await mkdir(`${file}.tmp`);
  assert.throws(() => database.createInitialAdmin('ann', 'password', ''));
  assert.deepEqual(await readFile(file), before);
  assert.ok((await openDatabase(userData)).isFirstRun(), 'a start that changes nothing writes nothing');
  assert.ok(database.isFirstRun(), 'nobody signs in with an account that will be gone');
  await rm(`${file}.tmp`, { recursive: true });
  // The blocking folder is gone, so this write succeeds. It must hold the theme without ann, whose
  // creation had failed.
  database.setSetting('theme', 'neu');
  assert.ok((await openDatabase(userData)).isFirstRun(), 'the next change does not bring it back');
});

test('a file that may be written but not replaced is written in place', async (t) => {
  const { userData } = await folder(t);
  const database = await openDatabase(userData);
  // Every attempt to rename fails as if another process held the file, while writing to it stays
  // possible.
  const held = t.mock.method(fs, 'renameSync', () => {
    throw Object.assign(new Error('held'), { code: 'EPERM', syscall: 'rename' });
  });
  syncBuiltinESMExports();
  database.setSetting('theme', 'neu');
  held.mock.restore();
  syncBuiltinESMExports();
  assert.ok(held.mock.callCount() > 1, 'tried again first');
  assert.deepEqual(await readdir(userData), [DATABASE_FILE]);
  assert.equal((await openDatabase(userData)).getSetting('theme'), 'neu');
});

test('nothing brings a retired database back', async (t) => {
  const { userData, file } = await folder(t);
  const database = await openDatabase(userData);
  database.createInitialAdmin('ann', 'password', '');
  // The order of the full reset: first the file goes, then the database is retired.
  await rm(file);
  database.retire();
  assert.throws(() => database.setSetting('theme', 'neu'), /restart/);
  assert.equal(database.login('ann', 'password'), null);
  // The refused change must not have written the file again.
  assert.deepEqual(await readdir(userData), []);
});
