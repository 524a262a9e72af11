// `npm start`: brings what is missing, builds, and opens the studio.
import { spawn } from 'node:child_process';
import { bringPackages, bringPrograms } from './setup.mjs';

bringPackages();
bringPrograms();
await import('./build.mjs');
const studio = spawn(process.execPath, ['--enable-source-maps', 'dist/main.js', ...process.argv.slice(2)], {
  stdio: 'inherit',
  // Pictures being shrunk would take all of Node's usual four threads, and the pages' files would wait for them.
  env: { UV_THREADPOOL_SIZE: '12', ...process.env },
});
// Ctrl+C reaches the studio too, which saves before it ends; this process waits for it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => signal === 'SIGINT' || studio.kill(signal));
studio.on('exit', (code) => process.exit(code ?? 1));
