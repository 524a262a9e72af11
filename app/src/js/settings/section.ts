import { html, type Markup } from '../../../core/escape.ts';
import type { IconName } from '../common/iconDrawings.ts';
import { ic } from '../common/icons.ts';

/** One page of the settings. The search finds it by its words, and each of its cards by its own. */
export type Section = {
  id: string;
  label: string;
  icon: IconName;
  words: string;
  title: string;
  line: string;
  /** Stands beside the label in the list of sections. */
  badge?: Markup;
  content: Markup;
};

type CardHead = { title: string | Markup; icon?: IconName; words?: string; end?: Markup };

/** Without words of its own a card is found by its whole text. */
export const card = ({ title, icon, words, end }: CardHead, ...content: Markup[]): Markup => html`
  <section class="panel" data-words="${words}">
    <h3>${icon && ic(icon)}<span>${title}</span>${end}</h3>
    ${content}
  </section>`;

export const line = (text: string | Markup): Markup => html`<p class="hint">${text}</p>`;

/** A link that opens in the user's own browser. */
export const outsideLink = (address: string, text: string): Markup =>
  html`<button class="link" data-click="openUrl" data-a0="s:${address}">${text}</button>`;
