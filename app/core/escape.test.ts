import assert from 'node:assert/strict';
import { test } from 'node:test';
import { html, markup } from './escape.ts';

test('values are escaped, markup and lists of markup are not', () => {
  const names = ['<b>', 'Ann "A" O\'Hara & co'];
  const list = html`<ul>${names.map((name) => html`<li title="${name}">${name}</li>`)}</ul>`;
  assert.equal(
    String(html`${list}${markup('<hr>')}${null}${false}${0}`),
    '<ul><li title="&lt;b&gt;">&lt;b&gt;</li><li title="Ann &quot;A&quot; O&#39;Hara &amp; co">Ann &quot;A&quot; O&#39;Hara &amp; co</li></ul><hr>0',
  );
});
