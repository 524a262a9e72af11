import assert from 'node:assert/strict';
import { test } from 'node:test';
import { esc, escJs, zemroEsc } from './escaping.ts';

test('each place in markup has its own way to escape', () => {
  const hostile = `a&"b'\\<\r\n`;
  assert.equal(zemroEsc(hostile), 'a&amp;&quot;b&#39;\\&lt;\r\n');
  assert.equal(escJs(hostile), "a&amp;&quot;b\\'\\\\\\u003c\\n");
  assert.deepEqual([zemroEsc(0), esc(0), esc(false), esc(null), esc('<')], ['0', '', '', '', '&lt;']);
});
