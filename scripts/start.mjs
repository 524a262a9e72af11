// `npm start`: brings what is missing, builds, and opens the studio.
import { spawn } from 'node:child_process';
import { prepare } from './setup.mjs';

await prepare('start');
const studio = spawn(process.execPath, ['--enable-source-maps', 'dist/main.js', ...process.argv.slice(2)], {
  stdio: 'inherit',
  // Pictures being shrunk would take all of Node's usual four threads, and the pages' files would wait for them.
  env: { UV_THREADPOOL_SIZE: '12', ...process.env },
});
// Ctrl+C reaches the studio too, which saves before it ends; this process waits for it. On Windows so does the closing
// of the terminal, and passing that on would end the studio before it has saved.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => signal === 'SIGINT' || process.platform === 'win32' || studio.kill(signal));
}
studio.on('exit', (code) => process.exit(code ?? 1));
