// Measures what users wait for and prints the figures. Names narrow the run: `npm run bench start`.
import { spawnSync } from 'node:child_process';
import { prepare } from './setup.mjs';

await prepare('test');
const { status } = spawnSync(process.execPath, ['--import', 'tsx', 'test/bench/index.ts', ...process.argv.slice(2)], { stdio: 'inherit' });
process.exitCode = status ?? 1;
