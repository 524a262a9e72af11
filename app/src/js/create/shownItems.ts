import type { Markup } from '../../../core/escape.ts';

const shown = new WeakMap<Element, string>();

function built(text: string): Element {
  const template = document.createElement('template');
  template.innerHTML = text;
  const element = template.content.firstElementChild!;
  shown.set(element, text);
  return element;
}

/**
 * Fills an element with items. Those that say what they said before stay, wherever they stand now: their pictures
 * don't flicker, and whoever has the keys keeps them.
 */
export function showItems(container: Element, items: readonly Markup[]): void {
  const kept = new Map([...container.children].map((element) => [shown.get(element), element]));
  const wanted = items.map((item) => {
    const text = item.toString().trim();
    const element = kept.get(text) ?? built(text);
    kept.delete(text);
    return element;
  });
  for (const element of kept.values()) element.remove();
  for (const [place, element] of wanted.entries()) {
    if (container.children[place] !== element) container.insertBefore(element, container.children[place] ?? null);
  }
}
