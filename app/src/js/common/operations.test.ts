import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { test } from 'node:test';
import { build } from 'esbuild';
import ts from 'typescript';
import { KEYS } from '../board/keys/shortcutTable.ts';
import { COMMANDS } from './boardCommands.ts';
import type { KeyMap } from './surfaces.ts';

const EVENT = 'click|dblclick|input|change|pointerdown|keydown|contextmenu|drag[a-z]+|drop|error|mouse[a-z]+|focus|blur|load';
const CONTROL = new RegExp(`data-(?:${EVENT})="(?:window\\.)?([A-Za-z]\\w*)`, 'g');

/** What a script publishes, by the names in its calls. */
function publishedBy(path: string, text: string): string[] {
  const names: string[] = [];
  const visit = (node: ts.Node): void => {
    if (ts.isCallExpression(node) && node.expression.getText() === 'publish' && node.arguments[0] && ts.isObjectLiteralExpression(node.arguments[0])) {
      names.push(...node.arguments[0].properties.flatMap(({ name }) => name?.getText() ?? []));
    }
    ts.forEachChild(node, visit);
  };
  visit(ts.createSourceFile(path, text, ts.ScriptTarget.Latest, true));
  return names;
}

/** What the menus and keys of the board call. */
const calledOnBoard = (): string[] => [
  ...Object.values(COMMANDS).map(({ calls: [name] }) => name),
  ...Object.values(KEYS).flatMap(({ always, free }: KeyMap) => Object.values({ ...always, ...free }).map(([name]) => name)),
];

test('every control, menu and key names an operation that its page publishes', async () => {
  const pages = readdirSync('app/src').filter((name) => name.endsWith('.html')).map((name) => name.replace('.html', ''));
  for (const page of pages) {
    const { metafile } = await build({
      entryPoints: [`app/src/js/${page}.ts`], bundle: true, write: false, metafile: true, format: 'esm', outdir: 'dist', external: ['three', 'three/*'],
    });
    const scripts = Object.keys(metafile.inputs).filter((path) => path.endsWith('.ts')).map((path) => [path, readFileSync(path, 'utf8')] as const);
    const published = new Set(scripts.flatMap(([path, text]) => publishedBy(path, text)));
    const markup = [readFileSync(`app/src/${page}.html`, 'utf8'), ...scripts.map(([, text]) => text)];
    const named = [...markup.flatMap((text) => [...text.matchAll(CONTROL)].map(([, name]) => name!)), ...(page === 'storyboard' ? calledOnBoard() : [])];
    assert.deepEqual([...new Set(named)].filter((name) => !published.has(name)), [], `operations that nobody publishes on the page "${page}"`);
  }
});
