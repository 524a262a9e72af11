// Measures what users wait for and prints the figures. Names narrow the run: `npm run bench start`.
import { spawnSync } from 'node:child_process';
import { bringPackages, bringPrograms } from './setup.mjs';

bringPackages('test');
bringPrograms('test');
for (const args of [['scripts/build.mjs'], ['--import', 'tsx', 'test/bench/index.ts', ...process.argv.slice(2)]]) {
  const { status } = spawnSync(process.execPath, args, { stdio: 'inherit' });
  if (status !== 0) process.exit(status || 1);
}
