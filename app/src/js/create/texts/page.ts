const ATTRIBUTES = ['data-tip', 'placeholder', 'title', 'aria-label'];
/** What somebody types or typed, and what is no text at all. */
const LEFT_ALONE = 'textarea, script, style, [contenteditable]';

type Translate = (text: string) => string;

function translateText(node: Text, translate: Translate): void {
  const text = node.data;
  if (!text.trim() || node.parentElement?.closest(LEFT_ALONE)) return;
  const translated = translate(text);
  if (translated !== text) node.data = translated;
}

function translateAttributes(element: Element, translate: Translate): void {
  for (const name of ATTRIBUTES) {
    const text = element.getAttribute(name);
    if (!text) continue;
    const translated = translate(text);
    if (translated !== text) element.setAttribute(name, translated);
  }
}

/** Words of the film are nobody's to translate, whatever they read like. */
const isOwn = (node: Node): boolean => node instanceof HTMLElement && node.getAttribute('translate') === 'no';

function translateTree(root: Node, translate: Translate): void {
  const parent = root instanceof HTMLElement ? root : root.parentElement;
  if (parent?.translate === false) return;
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    isOwn(node) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
  );
  for (let node: Node | null = root; node; node = walker.nextNode()) {
    if (node instanceof Text) translateText(node, translate);
    else if (node instanceof Element) translateAttributes(node, translate);
  }
}

/** Translates the page, and from now on whatever is added to it, before it is seen. */
export function translating(translate: Translate): void {
  translateTree(document.body, translate);
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) for (const node of addedNodes) translateTree(node, translate);
  }).observe(document.body, { childList: true, subtree: true });
}
