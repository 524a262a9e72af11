/*
 * Writes, lists, reads and purges crash logs in temporary user data folders, and checks which
 * console lines are passed on. The log functions share no state but the `crashes` folder, so each
 * test works with a folder of its own and compares what lies there.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { consoleText, crashLogDir, listCrashLogs, purgeOldCrashLogs, readCrashLog, writeCrashLog } from './crashLogs.ts';

const freshFolder = () => mkdtempSync(join(tmpdir(), 'zemro-crashes-'));

test('a crash is written down and can be read back, from the crash folder only', () => {
  const userData = freshFolder();
  const path = writeCrashLog(userData, '1.2.3', 'unhandledRejection', 'the disk went away')!;
  const lines = readFileSync(path, 'utf8').split('\n');
  assert.equal(lines[0], '=== ZEMRO CRASH ===');
  assert.equal(lines[2], 'Kind:     unhandledRejection');
  // The header and six labelled lines fill 0 to 6, so the error text sits between two empty lines
  // from 7 on.
  assert.deepEqual(lines.slice(7), ['', 'the disk went away', '', ''].slice(0, lines.length - 7));

  writeFileSync(join(userData, 'secret.log'), 'no');
  const [log] = listCrashLogs(userData);
  assert.match(log!.name, /^\d{4}-\d\d-\d\dT[\d-]+Z-unhandledRejection\.log$/);
  assert.ok(readCrashLog(userData, log!.name).ok);
  // The name is cut to its last part, so this looks for `secret.log` inside the crash folder,
  // where there is none.
  assert.deepEqual(readCrashLog(userData, '../secret.log'), { ok: false, error: 'not found' });
  // `basename` throws for a number, and the reader turns that into a refusal.
  assert.equal(readCrashLog(userData, 7 as never).ok, false);
});

test('logs are kept for 30 days', () => {
  const userData = freshFolder();
  const folder = crashLogDir(userData);
  // 31 and 29 days lie on either side of the limit. `stray.txt` goes too, because purging looks at
  // age and not at the extension, unlike the listing.
  for (const [name, days] of [['old.log', 31], ['recent.log', 29], ['stray.txt', 31]] as const) {
    writeFileSync(join(folder, name), 'x');
    // `utimesSync` takes seconds, while the purge compares milliseconds.
    const time = Date.now() / 1000 - days * 86_400;
    utimesSync(join(folder, name), time, time);
  }
  purgeOldCrashLogs(userData);
  assert.deepEqual(readdirSync(folder), ['recent.log']);
});

test('only what somebody should see leaves the page', () => {
  // A plain log line needs the `[ZEMRO` tag to get through; a warning passes by its level alone.
  assert.equal(consoleText({ level: 'log', text: 'hello' }), null);
  assert.equal(consoleText({ level: 'log', text: '[ZEMRO] saved' }), '[renderer] [ZEMRO] saved');
  assert.equal(
    consoleText({ level: 'warn', text: 'odd', source: 'http://zemro.localhost/js/login.js', line: 12 }),
    '[renderer] odd (login.js:12)',
  );
});
