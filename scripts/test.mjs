// Everything that must hold before a change lands: types, lint, tests and journeys.
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { prepare } from './setup.mjs';

const testFiles = (folder) =>
  readdirSync(folder, { recursive: true })
    .map((name) => join(folder, name))
    .filter((name) => name.endsWith('.test.ts'))
    .sort();

function step(title, command, args, env = {}) {
  console.log(`\n== ${title}`);
  const { status } = spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, ...env } });
  if (status !== 0) process.exit(status || 1);
}

/** Arguments name the files to run alone, without the checks before them. */
const wanted = process.argv.slice(2);
/** Far longer than any file takes: one that waits for ever ends and is told of. */
const LIMIT_MS = 20 * 60_000;
// This reporter tells at the end what failed, where whoever reads a long log looks first.
const runner = ['--import', 'tsx', '--test', '--test-reporter=spec', `--test-timeout=${LIMIT_MS}`];

await prepare('test');
if (wanted.length) {
  step('tests', process.execPath, [...runner, ...wanted]);
} else {
  step('types', process.execPath, ['scripts/typecheck.mjs']);
  step('lint', process.execPath, ['node_modules/eslint/bin/eslint.js', '--cache', '--max-warnings', '0', '.']);
  // As in a terminal, where the runner has whatever tests start write in colour.
  step('tests', process.execPath, [...runner, ...testFiles('app')], { FORCE_COLOR: '1' });
  // Each journey keeps about two cores busy, with a browser, a studio and FFmpeg of its own.
  const lanes = Math.ceil(availableParallelism() / 2);
  step('journeys', process.execPath, [...runner, `--test-concurrency=${lanes}`, ...testFiles('test')]);
}
