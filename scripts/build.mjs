// Bundles the main process and the pages' scripts into dist/. Packages stay outside the
// bundle of the main process; pages, which cannot load them, carry theirs.
import { build } from 'esbuild';
import { copyFileSync, existsSync, mkdirSync, readdirSync } from 'node:fs';

const common = { bundle: true, format: 'esm', target: 'es2023', sourcemap: true, splitting: true, logLevel: 'warning' };

const pageScripts = readdirSync('app/src')
  .filter((name) => name.endsWith('.html'))
  .map((name) => ({ in: `app/src/js/${name.replace('.html', '.ts')}`, out: name.replace('.html', '') }))
  .filter((script) => existsSync(script.in));
// Tests reach into a page through a script that shares its modules.
pageScripts.push({ in: 'test/support/boardHands.ts', out: 'boardHands' });

await Promise.all([
  build({
    ...common,
    entryPoints: {
      main: 'app/main.ts',
      mcp: 'app/mcp/alone.ts',
      appUnderTest: 'test/support/appUnderTest.ts',
      // What is installed before a start is looked for as the studio does.
      findBrowser: 'app/platform/chromium/findBrowser.ts',
      findFfmpeg: 'app/render/ffmpeg/find.ts',
    },
    outdir: 'dist',
    platform: 'node',
    packages: 'external',
  }),
  build({
    ...common,
    entryPoints: pageScripts,
    outdir: 'dist/js',
    platform: 'browser',
    // Two megabytes that only the 3D scene editor needs; the page finds them by its module map.
    external: ['three', 'three/*'],
  }),
]);

mkdirSync('dist/fonts', { recursive: true });
for (const part of ['latin', 'latin-ext']) {
  copyFileSync(`node_modules/@fontsource-variable/inter/files/inter-${part}-wght-normal.woff2`, `dist/fonts/inter-${part}.woff2`);
}
