import { findOperation } from './operations.ts';

const LITERALS = new Map<string, unknown>([['true', true], ['false', false], ['null', null]]);

function decodeArgument(written: string, element: Element, event: Event): unknown {
  const field = element as HTMLInputElement;
  if (written === '@e') return event;
  if (written === '@t') return element;
  if (written === '@tv') return field.value;
  if (written === '@tc') return field.checked;
  const text = written.slice(2);
  if (written.startsWith('s:')) return text;
  if (written.startsWith('n:')) return Number(text);
  if (written.startsWith('b:')) return LITERALS.has(text) ? LITERALS.get(text) : text;
  return written;
}

/** One control can answer several events with arguments of their own, or share one list among them. */
function argumentsOf(element: Element, event: Event): unknown[] {
  const own = `data-${event.type}-a`;
  const prefix = element.hasAttribute(`${own}0`) ? own : 'data-a';
  const args: unknown[] = [];
  for (;;) {
    const written = element.getAttribute(prefix + args.length);
    if (written === null) return args;
    args.push(decodeArgument(written, element, event));
  }
}

/** Runs what an element declares for an event; `notify` tells the user of a control that fails. */
export function dispatcher(notify: (message: string, durationMs: number) => void) {
  const notified = new Set<string>();

  function report(name: string, failure: string, error: unknown): void {
    console.error(`[csp-delegate] ${failure}:`, error);
    // Once: a control that fails on every pointer move would bury the screen in notices.
    if (notified.has(name)) return;
    notified.add(name);
    notify(`⚠ Something went wrong in "${name}" — see the console for details.`, 6000);
  }

  function invoke(element: Element, event: Event): void {
    const { type } = event;
    const isSet = (modifier: string) =>
      element.hasAttribute(`data-${modifier}`) || element.hasAttribute(`data-${type}-${modifier}`);
    if (isSet('self') && event.target !== element) return;
    if (type === 'keydown') {
      // The Enter that ends the writing of a Japanese word, say, is no answer to a dialog.
      if ((event as KeyboardEvent).isComposing) return;
      const key = element.getAttribute('data-keydown-key') ?? element.getAttribute('data-key');
      if (key !== null && (event as KeyboardEvent).key !== key) return;
    }
    if (isSet('prevent')) event.preventDefault();
    if (isSet('stop')) event.stopPropagation();
    const name = element.getAttribute(`data-${type}`);
    if (!name) return;
    const operation = findOperation(name);
    if (!operation) {
      console.warn('[csp-delegate] no global function:', name, element);
      return;
    }
    // Operations measure their control through the event, whose own answer would be the document.
    Object.defineProperty(event, 'currentTarget', { value: element, configurable: true });
    try {
      const answer = operation(...argumentsOf(element, event));
      if (answer === false) event.preventDefault();
      if (answer instanceof Promise) {
        answer.catch((error: unknown) => report(name, `async handler "${name}" rejected`, error));
      }
    } catch (error) {
      report(name, `handler "${name}" threw`, error);
    } finally {
      Reflect.deleteProperty(event, 'currentTarget');
    }
  }

  return {
    /** For events that bubble: every element from the target up, until one of them stops the event. */
    walk(target: Element | null, event: Event): void {
      for (let element = target; element && !event.cancelBubble; element = element.parentElement) {
        if (element.hasAttribute(`data-${event.type}`)) invoke(element, event);
      }
    },
    /** For events that do not bubble: the one element nearest to the target. */
    nearest(target: Element | null, event: Event): void {
      const element = target?.closest(`[data-${event.type}]`);
      if (element) invoke(element, event);
    },
  };
}
