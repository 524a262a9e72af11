/*
 * Bundles each page with esbuild to learn which scripts it loads, then gathers two sets of names
 * from their source: those handed to `publish`, and those that controls, tables and keys call.
 * Published names and table entries come from the TypeScript syntax tree, while controls are
 * searched for as plain text in the HTML and in the scripts. A name that is called but not
 * published on the same page fails the test. The paths are relative, so it has to run from the
 * project's root.
 */
import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { test } from 'node:test';
import { build } from 'esbuild';
import ts from 'typescript';
import { KEYS } from '../board/keys/shortcutTable.ts';
import type { KeyMap } from './surfaces.ts';

const EVENT = 'click|dblclick|input|change|pointerdown|keydown|contextmenu|drag[a-z]+|drop|error|mouse[a-z]+|focus|blur|load';
/**
 * The name ends at the first dot, so `data-click="board.open"` yields `board`, the key under which
 * the whole object is published. A value that begins with `${` is no match.
 */
const CONTROL = new RegExp(`data-(?:${EVENT})="(?:window\\.)?([A-Za-z]\\w*)`, 'g');

/** The fields by which rows of menus, keys and pickers name what they call. */
const CALLING = /^(?:act|calls|operation)$/;

/** The operations that a value may name; in a list their arguments follow. */
function namesIn(value: ts.Expression): string[] {
  // An act is also a part of a film, kept under names that nobody could publish.
  if (ts.isStringLiteralLike(value)) return /^\w+$/.test(value.text) ? [value.text] : [];
  // Either branch may be the one called in the end, so both have to be published.
  if (ts.isConditionalExpression(value)) return [value.whenTrue, value.whenFalse].flatMap(namesIn);
  return ts.isArrayLiteralExpression(value) && value.elements[0] ? namesIn(value.elements[0]) : [];
}

/** What a script publishes, and what its tables call. */
function operationsIn(path: string, text: string): { published: string[]; called: string[] } {
  const published: string[] = [];
  const called: string[] = [];
  const visit = (node: ts.Node): void => {
    // Only an object literal written straight into the call is read. A spread in it has no name
    // and adds nothing.
    if (ts.isCallExpression(node) && node.expression.getText() === 'publish' && node.arguments[0] && ts.isObjectLiteralExpression(node.arguments[0])) {
      published.push(...node.arguments[0].properties.flatMap(({ name }) => name?.getText() ?? []));
    }
    if (ts.isPropertyAssignment(node) && CALLING.test(node.name.getText())) called.push(...namesIn(node.initializer));
    ts.forEachChild(node, visit);
  };
  // The last argument sets the parent links, which `getText` needs to find its way back to the
  // source.
  visit(ts.createSourceFile(path, text, ts.ScriptTarget.Latest, true));
  return { published, called };
}

const calledByKeys = (): string[] =>
  Object.values(KEYS).flatMap(({ always, free }: KeyMap) => Object.values({ ...always, ...free }).map(([name]) => name));

test('every control, menu and key names an operation that its page publishes', async () => {
  const pages = readdirSync('app/src').filter((name) => name.endsWith('.html')).map((name) => name.replace('.html', ''));
  for (const page of pages) {
    const { metafile } = await build({
      entryPoints: [`app/src/js/${page}.ts`], bundle: true, write: false, metafile: true, format: 'esm', outdir: 'dist', external: ['three', 'three/*'],
    });
    // The metafile lists what went into the bundle, so scripts that the page doesn't import can't
    // lend it their operations.
    const scripts = Object.keys(metafile.inputs).filter((path) => path.endsWith('.ts')).map((path) => [path, readFileSync(path, 'utf8')] as const);
    const found = scripts.map(([path, text]) => ({ path, ...operationsIn(path, text) }));
    const published = new Set(found.flatMap((script) => script.published));
    const markup = [readFileSync(`app/src/${page}.html`, 'utf8'), ...scripts.map(([, text]) => text)];
    const named = [
      ...markup.flatMap((text) => [...text.matchAll(CONTROL)].map(([, name]) => name!)),
      // The settings show the board's commands, too, and call none.
      ...found.filter(({ path }) => page === 'storyboard' || !path.endsWith('/boardCommands.ts')).flatMap(({ called }) => called),
      ...(page === 'storyboard' ? calledByKeys() : []),
    ];
    assert.deepEqual([...new Set(named)].filter((name) => !published.has(name)), [], `operations that nobody publishes on the page "${page}"`);
  }
});
