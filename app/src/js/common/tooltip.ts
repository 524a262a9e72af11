import { html } from '../../../core/escape.ts';
import { placeTip, splitKeys } from './tipRules.ts';
import { inStyle } from './zoom.ts';

/** Tips for every element with a `data-tip` or a title, in place of the browser's own. */
const SHOW_DELAY_MS = 350;
const HIDE_DELAY_MS = 80;

const tip = document.createElement('div');
tip.id = 'pq-tip';
tip.setAttribute('role', 'tooltip');
// It repeats what stands on the page, where a page that speaks two languages has it translated.
tip.translate = false;
document.body.append(tip);

let active: Element | null = null;
let showing = 0;
let hiding = 0;

function targetOf({ target }: Event): Element | null {
  for (let element = target instanceof Element ? target : null; element && element !== document.body; element = element.parentElement) {
    const text = element.getAttribute('data-tip');
    if (text === '') return null;
    if (text || element.getAttribute('title')?.trim() || element.hasAttribute('data-orig-title')) return element;
  }
  return null;
}

function giveTitleBack(): void {
  const title = active?.getAttribute('data-orig-title');
  if (title == null) return;
  active!.setAttribute('title', title);
  active!.removeAttribute('data-orig-title');
}

/** What a tip says may be over while the pointer rests, such as work that can be stopped. */
const changes = new MutationObserver(([change]) => {
  if (change!.oldValue !== (change!.target as Element).getAttribute('data-tip')) hide();
});

function hide(): void {
  tip.classList.remove('show');
  changes.disconnect();
  giveTitleBack();
  active = null;
}

function show(target: Element): void {
  if (target === active || !target.checkVisibility()) return;
  giveTitleBack();
  active = target;
  const title = target.getAttribute('title');
  const text = target.getAttribute('data-tip') || target.getAttribute('aria-label') || title;
  if (!text?.trim()) return;
  if (title) {
    // The browser's own bubble would appear as well.
    target.setAttribute('data-orig-title', title);
    target.removeAttribute('title');
  }
  const { label, keys } = splitKeys(text);
  tip.innerHTML = html`<span class="pq-tip-text">${label}${keys && html`<span class="kbd">${keys}</span>`}</span>`.toString();
  const { place, left, top, arrow } = placeTip(target.getBoundingClientRect(), tip.getBoundingClientRect(), innerWidth);
  tip.dataset.place = place;
  tip.style.left = inStyle(left);
  tip.style.top = inStyle(top);
  tip.style.setProperty('--arrow', inStyle(arrow));
  tip.classList.add('show');
  changes.disconnect();
  changes.observe(target, { attributeFilter: ['data-tip'], attributeOldValue: true });
}

function hideNow(): void {
  clearTimeout(showing);
  hide();
}

document.addEventListener('mouseover', (event) => {
  // A redraw takes elements away without the pointer leaving them.
  if (active?.isConnected === false) hide();
  const target = targetOf(event);
  if (!target) return;
  clearTimeout(hiding);
  clearTimeout(showing);
  showing = setTimeout(show, SHOW_DELAY_MS, target);
});
document.addEventListener('mouseout', (event) => {
  if (!targetOf(event)) return;
  clearTimeout(showing);
  clearTimeout(hiding);
  hiding = setTimeout(hide, HIDE_DELAY_MS);
});
for (const type of ['mousedown', 'wheel', 'scroll', 'keydown']) document.addEventListener(type, hideNow, true);
window.addEventListener('resize', hide);

requestIdleCallback(() => {
  for (const element of document.querySelectorAll<HTMLElement>('[data-tip]:not([aria-label], [data-aria-done])')) {
    const text = element.dataset.tip?.trim();
    if (text) element.setAttribute('aria-label', text);
    element.dataset.ariaDone = '1';
  }
});
