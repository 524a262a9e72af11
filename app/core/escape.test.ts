/*
 * Checks what the two template tags escape, drop and keep.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { compactHtml, html, markup } from './escape.ts';

test('values are escaped, markup and lists of markup are not', () => {
  const names = ['<b>', 'Ann "A" O\'Hara & co'];
  const list = html`<ul>${names.map((name) => html`<li title="${name}">${name}</li>`)}</ul>`;
  // Null and false vanish, but 0 is printed, since only missing values and booleans count as
  // nothing.
  assert.equal(
    String(html`${list}${markup('<hr>')}${null}${false}${0}`),
    '<ul><li title="&lt;b&gt;">&lt;b&gt;</li><li title="Ann &quot;A&quot; O&#39;Hara &amp; co">Ann &quot;A&quot; O&#39;Hara &amp; co</li></ul><hr>0',
  );
});

test('compact markup loses the layout of its source, and nothing else', () => {
  // Only the template's own texts are compacted, so the line break inside the title value
  // survives. The space between the last two elements stays too, as it holds no line break.
  const made = compactHtml`
    <p
      title="${'a\n  b'}"
      ${markup('hidden')}>${' a '} and
      ${'b'}
    </p>
    ${markup('<hr>')}
    <b>c</b> <b>d</b>
  `;
  assert.equal(String(made), '<p title="a\n  b" hidden> a  and b</p><hr><b>c</b> <b>d</b>');
});
