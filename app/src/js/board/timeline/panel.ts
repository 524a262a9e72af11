import { isTextField, isTyping } from '../../common/elements.ts';
import { desk, editNow } from './desk.ts';
import { itemsOf } from './gestures.ts';

/** Fields for what is selected, which is changed meanwhile: by others, and by voices that are being recorded. */
export type Panel = {
  /** Whether it may be drawn anew. If not, it is drawn once that disturbs nobody. */
  isFree(): boolean;
  fill(markup: string): void;
};

/** Whoever is in the middle of a word would write the rest of it into the shortcuts, which cut and trim. */
export function panelIn(element: HTMLElement, draw: () => void): Panel {
  let shownFor: typeof desk.selection | undefined;
  /** A field is left by a press on a button, which must still be there when the press ends. */
  let isPressed = false;
  /** Or for the next one, which must still be there to take the keys. */
  let isLeft = false;

  const drawNow = (): void => void (desk.isOpen && draw());
  element.addEventListener('change', ({ target }) => {
    const field = target as Element;
    // From here on, what it says is no longer being written.
    if (isTextField(field)) field.defaultValue = field.value;
  });
  for (const type of ['change', 'focusout']) {
    element.addEventListener(type, () => {
      isLeft = true;
      setTimeout(() => {
        isLeft = false;
        drawNow();
      });
    });
  }
  element.addEventListener('pointerdown', ({ target }) => {
    if (!(target as Element).closest('button')) return;
    isPressed = true;
    const letGo = (): unknown => setTimeout(() => {
      isPressed = false;
      drawNow();
    });
    for (const type of ['pointerup', 'pointercancel']) document.addEventListener(type, letGo, { once: true });
  });

  function isWriting(): boolean {
    const field = document.activeElement;
    if (desk.selection !== shownFor || !element.contains(field)) return false;
    if (isTextField(field) && field.value !== field.defaultValue) return true;
    // A line with a new recording is gone until that is measured.
    return isTyping() && itemsOf(editNow(), desk.selection).length < desk.selection.size;
  }

  return {
    isFree() {
      const isFree = !isPressed && !isLeft && !isWriting();
      if (isFree) shownFor = desk.selection;
      return isFree;
    },
    /** A field that was left by the Tab key hands the keys on to the next one, which is drawn anew. */
    fill(markup) {
      const controls = (): HTMLElement[] => [...element.querySelectorAll<HTMLElement>('input, select, textarea, button')];
      const before = document.activeElement as HTMLElement;
      const focused = controls().indexOf(before);
      element.innerHTML = markup;
      const now = controls()[focused];
      now?.focus();
      if (!isTextField(before) || !isTextField(now)) return;
      // Whoever types there replaces what is selected.
      if (before.selectionEnd === before.value.length && !before.selectionStart) now.select();
      else now.setSelectionRange(before.selectionStart, before.selectionEnd);
    },
  };
}
