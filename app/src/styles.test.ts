/*
 * Reads the stylesheets as plain text and searches them with regular expressions, so no browser is
 * needed. Three tests look for forbidden patterns sheet by sheet; the last compares the two
 * designs.
 */
import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';

const folder = import.meta.dirname;
/**
 * Names are relative to the folder, so an exemption such as `themes.css` holds for the top level
 * alone.
 */
const sheets = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.css'));

test('only the themes write colours, so that both designs reach every page', () => {
  for (const name of sheets.filter((sheet) => sheet !== 'themes.css')) {
    const text = readFileSync(join(folder, name), 'utf8').replace(/\/\*[\s\S]*?\*\//g, '');
    const colours = text.match(/:[^;{}]*(#[0-9a-f]{3,8}\b|\b(rgba?|hsla?|oklch)\()[^;]*/gi);
    // A global `match` answers null, not an empty array, when it finds nothing.
    assert.deepEqual(colours, null, name);
  }
});

test('no size follows the window directly: the page zoom would not reach it', () => {
  for (const name of sheets) {
    assert.deepEqual(readFileSync(join(folder, name), 'utf8').match(/[\d.]+(vh|vw|vmin|vmax|dvh)\b/g), null, name);
  }
});

test('no rule watches the whole board for nameless elements: every change would style a long film anew', () => {
  for (const name of sheets.filter((sheet) => sheet !== 'entry.css')) {
    // Catches `.board:has(.open) > * {` but lets `.board:has(.open) > .shot {` pass.
    const rules = readFileSync(join(folder, name), 'utf8').match(/:has\([^{}]*\)\s*[ >+~]\s*(\*|:not\([^{}]*\))\s*[,{]/g);
    assert.deepEqual(rules, null, name);
  }
});

test('both designs define the same colours', () => {
  const themes = readFileSync(join(folder, 'themes.css'), 'utf8');
  const tokens = (selector: string) => {
    const block = themes.slice(themes.indexOf(selector)).split('}')[0]!;
    // Sorted, because the order within a theme is free; values are not compared.
    return [...block.matchAll(/(--[\w-]+):/g)].map(([, token]) => token).sort();
  };
  assert.deepEqual(tokens("[data-theme='neu']"), tokens("[data-theme='dark']"));
});
