import { html, type Markup } from '../../../core/escape.ts';
import { api } from './api.ts';
import { NO_SUBMIT, TEXT_FIELDS } from './elements.ts';
import { publish } from './operations.ts';
import { letGo } from './playing.ts';
import { openSurface, uppermost } from './surfaces.ts';

/**
 * The page's dialogs. One opened while another is open lies over it; the lower one keeps everything
 * typed into it and comes back when the upper one closes.
 */

type Content = { title: string | Markup; body: Markup; footer: Markup };

type Options<Data> = Content & {
  size?: '' | 'small' | 'wide' | 'max';
  /** What the dialog's owner keeps about it. */
  data?: Data;
  /** Called once, however the dialog closes. */
  onClose?(): void;
  /** What closes it besides the controls of its footer; Escape also stands for the ✕. */
  closesBy?: typeof usuallyClosesBy;
};

export type Dialog<Data extends object = object> = {
  /** The dialog's box. What answers late looks for its fields in here: another dialog may have the same ids. */
  readonly element: HTMLElement;
  readonly data: Data;
  isOpen(): boolean;
  /** Shows something else in the same dialog; what is left out stays. */
  update(content: Partial<Content>): void;
  close(): void;
};

const FIRST_FIELD = `:is(${TEXT_FIELDS}):enabled`;

/** The newest stands first, so that an id is looked up in the uppermost dialog. */
const layers = document.createElement('div');
layers.className = 'dialogs';
document.body.append(layers);

const open: Dialog[] = [];

let usuallyClosesBy: readonly ('escape' | 'click')[] = ['escape'];

/** For pages whose dialogs also close by a click beside them. */
export const closeDialogsByClick = (): void => {
  usuallyClosesBy = ['escape', 'click'];
};

/**
 * The uppermost dialog, whose control was just used. An operation that waits for something takes it
 * first, and asks `isOpen()` afterwards.
 */
export const topDialog = <Data extends object>(): Dialog<Data> | undefined => open.at(-1) as Dialog<Data> | undefined;

/**
 * A native box can leave a field with its caret but without the keys. While the user works in
 * another program, nothing here may call the window to the front.
 */
export function refocus(): void {
  if (document.hasFocus()) api.refocus().catch(() => undefined);
}

/** The control marked `autofocus`, else the first field for text. */
function focusFirst(box: HTMLElement): void {
  const fields = [...box.querySelectorAll<HTMLElement>(FIRST_FIELD)].filter((field) => field.checkVisibility());
  const field = box.querySelector<HTMLElement>('[autofocus]') ?? fields[0] ?? box;
  field.focus();
  // As the Tab key does: a name is mostly replaced, a text is not.
  if (field instanceof HTMLInputElement) field.select();
}

const frame = (isClosable: boolean): Markup => html`
  ${NO_SUBMIT}
  <header class="modal-head">
    <h2 id="modal-ttl"></h2>
    ${isClosable && html`<button class="button quiet icon" data-click="closeDialog" aria-label="Close">✕</button>`}
  </header>
  <div class="modal-body"></div>
  <footer class="modal-foot"></footer>`;

const PARTS = { title: '#modal-ttl', body: '.modal-body', footer: '.modal-foot' } as const;

function fill(box: HTMLElement, content: Partial<Content>): void {
  for (const [part, selector] of Object.entries(PARTS)) {
    const markup = content[part as keyof Content];
    if (markup !== undefined) box.querySelector(selector)!.innerHTML = html`${markup}`.toString();
  }
}

function buildBox(size: string, isClosable: boolean): HTMLElement {
  // Without a form of their own, its fields would form one with all buttons of the page at every key typed.
  const box = document.createElement('form');
  box.className = `modal ${size}`;
  box.noValidate = true;
  box.autocomplete = 'off';
  box.tabIndex = -1;
  box.setAttribute('role', 'dialog');
  box.setAttribute('aria-modal', 'true');
  box.setAttribute('aria-labelledby', 'modal-ttl');
  box.innerHTML = frame(isClosable).toString();
  return box;
}

export function openDialog<Data extends object = object>(options: Options<Data>): Dialog<Data> {
  const { size = '', data = {} as Data, onClose, closesBy = usuallyClosesBy } = options;
  const box = buildBox(size, closesBy.includes('escape'));
  fill(box, options);
  const layer = document.createElement('div');
  layer.className = 'modal-bg';
  layer.append(box);
  const below = open.at(-1)?.element.parentElement;
  for (const media of below?.querySelectorAll<HTMLMediaElement>('audio, video') ?? []) media.pause();

  const hasKeys = (): boolean => uppermost()?.element === layer;
  const dialog: Dialog<Data> = {
    element: box,
    data,
    isOpen: () => open.includes(dialog),
    update(content) {
      fill(box, content);
      // Of a control that is gone the keys are left to nobody; whoever has them elsewhere goes on there.
      if (hasKeys() && document.activeElement === document.body) focusFirst(box);
    },
    close() {
      if (!dialog.isOpen()) return;
      open.splice(open.indexOf(dialog), 1);
      const upper = open.at(-1)?.element.parentElement;
      if (upper) upper.inert = false;
      // A history of clips holds as many decoders, of which a page has few.
      layer.querySelectorAll<HTMLMediaElement>('audio, video').forEach(letGo);
      layer.remove();
      leave();
      refocus();
      onClose?.();
    },
  };
  layers.prepend(layer);
  const leave = openSurface({ element: layer, onEscape: () => closesBy.includes('escape') && dialog.close() });
  if (below) below.inert = true;
  open.push(dialog);

  let pressed: EventTarget | null = null;
  layer.addEventListener('pointerdown', ({ target }) => (pressed = target));
  // A selection dragged out of a field ends beside the dialog, and is no click there.
  layer.addEventListener('click', ({ target }) => {
    if (target === layer && pressed === layer && closesBy.includes('click')) dialog.close();
  });
  // Not at once: the key that opened the dialog would be typed into it. Whoever has gone on to a field by then stays there.
  setTimeout(() => hasKeys() && !box.querySelector(':focus') && focusFirst(box), 20);
  refocus();
  return dialog;
}

/** Closes the uppermost dialog. */
export const closeDialog = (): void => topDialog()?.close();

/** For keys that stand for the main button of the uppermost dialog. */
export const pressMainButton = (): void => topDialog()?.element.querySelector<HTMLElement>('.modal-foot .accent')?.click();

publish({ closeDialog, pressMainButton });
