import assert from 'node:assert/strict';
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { stillClock } from '../../test/support/clock.ts';
import { openCommand, systemOpener } from './opening.ts';

test('on Windows the address stays outside the script', () => {
  const address = 'https://x.example/?a="&calc.exe&$(calc)';
  const { program, args, env } = openCommand('win32', { SystemRoot: 'D:\\Win' }, address);
  assert.match(program, /^D:\\Win\\System32\\.*powershell\.exe$/);
  assert.ok(!args.join(' ').includes('calc'));
  assert.equal(JSON.parse(env!.ZEMRO_GIVEN!), address);
});

test('opening reports what the system says, and refuses what is no web or mail address', { skip: process.platform !== 'linux' }, async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-open-'));
  t.after(() => rm(folder, { recursive: true }));
  const program = join(folder, 'xdg-open');
  await writeFile(program, `#!/bin/sh\nprintf '%s' "$1" >'${folder}/seen'\ncase "$1" in *missing) exit 2;; esac\n`);
  await chmod(program, 0o755);
  const path = process.env.PATH;
  t.after(() => (process.env.PATH = path));
  process.env.PATH = `${folder}:${path}`;

  // No news is good news after a while, and a busy machine brings them late.
  stillClock(t);
  const { openPath, openExternal } = systemOpener('linux', process.env);
  const seen = (): Promise<string> => readFile(join(folder, 'seen'), 'utf8');
  assert.equal(await openPath('--help'), '');
  assert.equal(await seen(), join(process.cwd(), '--help'));
  assert.equal(await openPath('/missing'), 'It does not exist');
  await openExternal('MAILTO:ann@example.com');
  assert.equal(await seen(), 'mailto:ann@example.com');
  for (const address of ['file:///etc/passwd', '--help', 'zemro:x']) await assert.rejects(openExternal(address), address);
  await assert.rejects(openExternal('https://example.com/missing'), /does not exist/);

  process.env.PATH = '/nowhere';
  assert.equal(await openPath('/x'), 'xdg-open is not installed');
});
