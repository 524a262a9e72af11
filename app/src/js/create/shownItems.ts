import type { Markup } from '../../../core/escape.ts';
import { keepingKeys } from '../common/surfaces.ts';

const shown = new WeakMap<Element, string>();

/** All of them at once: each parsed by itself would take several times as long. */
function built(texts: readonly string[]): Element[] {
  const template = document.createElement('template');
  template.innerHTML = texts.join('');
  const elements = [...template.content.children];
  for (const [place, element] of elements.entries()) shown.set(element, texts[place]!);
  return elements;
}

/**
 * Fills an element with items. Those that say what they said before stay, wherever they stand now: their pictures
 * don't flicker, and whoever has the keys keeps them.
 */
export function showItems(container: Element, items: readonly Markup[]): void {
  const old = new Map([...container.children].map((element) => [shown.get(element), element]));
  const texts = items.map((item) => item.toString().trim());
  const kept = texts.map((text) => {
    const element = old.get(text);
    old.delete(text);
    return element;
  });
  keepingKeys(() => {
    for (const element of old.values()) element.remove();
    const added = built(texts.filter((_, place) => !kept[place])).values();
    for (const [place, element] of kept.entries()) {
      const wanted = element ?? added.next().value!;
      if (container.children[place] !== wanted) container.insertBefore(wanted, container.children[place] ?? null);
    }
  });
}
