// Three projects, so that a page that reaches for the disk does not compile: the main
// process, the pages (without Node's types), and the tests, which see both.
import { spawn } from 'node:child_process';

const projects = ['tsconfig.json', 'app/src/tsconfig.json', 'test/tsconfig.json'];
/** What was found out is kept, so that the next run reads only what changed. */
const check = (project) =>
  new Promise((resolve) => {
    const kept = `dist/types/${project.replaceAll('/', '-')}`;
    const child = spawn(
      process.execPath,
      ['node_modules/typescript/bin/tsc', '-p', project, '--incremental', '--tsBuildInfoFile', kept],
      { stdio: 'inherit' },
    );
    child.on('exit', (code) => resolve(code ?? 1));
  });

const codes = await Promise.all(projects.map(check));
process.exitCode = codes.some((code) => code !== 0) ? 1 : 0;
