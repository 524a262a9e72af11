import { html, type Markup } from '../../../core/escape.ts';
import { isCommand } from '../common/keys.ts';
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { ic } from '../common/icons.ts';
import { publish } from '../common/operations.ts';
import { isCovered } from '../common/surfaces.ts';
import { goBack } from '../common/wayBack.ts';
import { about } from './about/index.ts';
import { defaults } from './defaults.ts';
import { endSearch, focusSearch, setSection } from './finding.ts';
import { keys } from './keys.ts';
import { maintenance } from './maintenance/index.ts';
import { mcp } from './mcp.ts';
import { prompts } from './presets.ts';
import type { Section } from './section.ts';
import { shortcuts } from './shortcuts.ts';
import { shotTypes } from './shotTypes.ts';
import { storage } from './storage.ts';

const GROUPS: readonly (readonly [title: string, sections: readonly Section[]])[] = [
  ['Account', [keys]],
  ['Workflow', [defaults, prompts, storage, shotTypes]],
  ['App', [shortcuts, maintenance, mcp, about]],
];

const item = ({ id, label, icon, badge }: Section): Markup =>
  html`<li><button data-click="setSection" data-a0="s:${id}">${ic(icon)}<span>${label}</span>${badge}</button></li>`;

const group = ([title, sections]: (typeof GROUPS)[number]): Markup => html`<h2>${title}</h2><ul>${sections.map(item)}</ul>`;

const page = ({ id, words, title, line, content }: Section): Markup => html`
  <section class="section" id="${id}" data-words="${words}" aria-labelledby="${id}-title">
    <header><h2 id="${id}-title">${title}</h2><p>${line}</p></header>
    ${content}
  </section>`;

byId('sections').innerHTML = html`${GROUPS.map(group)}`.toString();
byId('no-match').insertAdjacentHTML('beforebegin', html`${GROUPS.flatMap(([, sections]) => sections.map(page))}`.toString());
setSection('api-keys');

document.addEventListener('keydown', (event) => {
  if (event.key === 'Escape') endSearch();
  if (!isCommand(event, 'k') || event.shiftKey || isCovered()) return;
  event.preventDefault();
  focusSearch();
});

publish({ goBack, openUrl: (address: string) => api.openExternal(address) });
