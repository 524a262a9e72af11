import { folded } from '../../../core/values.ts';
import { byId } from '../common/elements.ts';
import { publish } from '../common/operations.ts';

/** Shows one section at a time, or all that a search finds. */

const searchBox = byId<HTMLInputElement>('search');
const content = byId('content');
let current = 'api-keys';

const wordsOf = (element: HTMLElement): string => folded(element.dataset.words || element.textContent);

function handleSearch(): void {
  const query = folded(searchBox.value.trim());
  let isFound = false;
  for (const section of content.querySelectorAll<HTMLElement>('.section')) {
    const isWhole = wordsOf(section).includes(query);
    for (const card of section.querySelectorAll<HTMLElement>('.panel')) {
      card.hidden = !isWhole && !wordsOf(card).includes(query);
    }
    section.hidden = query ? !section.querySelector('.panel:not([hidden])') : section.id !== current;
    isFound ||= !section.hidden;
  }
  byId('no-match').hidden = isFound;
}

export function setSection(id: string): void {
  current = id;
  searchBox.value = '';
  handleSearch();
  for (const item of byId('sections').querySelectorAll('button')) {
    if (item.dataset.a0 === `s:${id}`) item.setAttribute('aria-current', 'page');
    else item.removeAttribute('aria-current');
  }
  content.scrollTop = 0;
}

export const focusSearch = (): void => searchBox.select();

/** Answers whether there was a search to end. */
export function endSearch(): boolean {
  if (!searchBox.value) return false;
  searchBox.value = '';
  handleSearch();
  return true;
}

publish({ setSection, handleSearch });
