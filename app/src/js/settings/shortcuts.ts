/*
 * Builds the settings page that lists the keyboard shortcuts, with a card for each group in
 * HOTKEYS. The content is put together once, when the module loads, so it shows the list as it is
 * then.
 */
import { html } from '../../../core/escape.ts';
import { HOTKEYS } from '../common/hotkeyList.ts';
import { card, type Section } from './section.ts';

export const shortcuts: Section = {
  id: 'shortcuts',
  label: 'Keyboard Shortcuts',
  icon: 'keyboard',
  words: 'keyboard shortcuts hotkeys ctrl shift undo redo save zoom',
  title: 'Keyboard Shortcuts',
  line: 'All shortcuts available across the app. On this page Ctrl + K goes to the search.',
  content: html`${HOTKEYS.map(({ title, rows }) =>
    card({ title }, html`<dl class="table">${rows.map(([label, keys]) => html`<dt>${label}</dt><dd><kbd class="kbd">${keys}</kbd></dd>`)}</dl>`),
  )}`,
};
