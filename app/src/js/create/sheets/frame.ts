import { html, type Markup } from '../../../../core/escape.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { keepingKeys } from '../../common/surfaces.ts';
import { keyHTML, type Key } from '../footerKeys.ts';
import { openOverlay } from '../overlays.ts';

/** The one frame that every sheet of the desk fills. A sheet that opens takes the place of the one before. */

type Content = {
  title: string | Markup;
  /** What kind of sheet it is. */
  meta?: string;
  /** One column, or a wide and a narrow one. */
  body: readonly Markup[];
  keys: readonly Key[];
  /**
   * What the fields of these names hold. It is never put into the markup, where words of the user's would be taken
   * for the desk's own.
   */
  fields?: Readonly<Record<string, string>>;
};

type Options<Data> = Content & {
  /** What the sheet works on until it is saved. */
  data?: Data;
  /** Only asks something, and is no higher than that. */
  isShort?: boolean;
  /** The narrow column comes first. */
  isMirrored?: boolean;
  /** Whether it holds work of its user's that is lost when the page goes. */
  isUnsaved?(data: Data): boolean;
  /** However it closes, also for another sheet. */
  onClose?(): void;
};

export type Sheet<Data extends object = object> = {
  /** What answers late looks here for its elements, and only while the sheet is open. */
  readonly element: HTMLElement;
  readonly data: Data;
  isOpen(): boolean;
  /** Shows something else in the same sheet. */
  update(content: Content): void;
  close(): void;
};

let open: { sheet: Sheet; leave(): void } | undefined;

/** The sheet whose control was just used. */
export const openedSheet = <Data extends object>(): Sheet<Data> | undefined => open?.sheet as Sheet<Data> | undefined;

function fill(element: HTMLElement, { title, meta, body, keys, fields = {} }: Content): void {
  element.innerHTML = html`
    <header class="sheet-head"><h2 class="cut" id="sheet-title">${title}</h2>${meta && html`<span>${meta}</span>`}</header>
    <div class="sheet-body">${body.map((column) => html`<div>${column}</div>`)}</div>
    <footer class="keys">${keys.map(keyHTML)}</footer>`.toString();
  for (const [name, value] of Object.entries(fields)) {
    element.querySelector<HTMLInputElement | HTMLTextAreaElement>(`[name='${name}']`)!.value = value;
  }
}

export function openSheet<Data extends object = object>(options: Options<Data>): Sheet<Data> {
  const { data = {} as Data, isShort = false, isMirrored = false, isUnsaved, onClose } = options;
  closeSheet();
  const element = byId('sheet');
  const sheet: Sheet<Data> = {
    element,
    data,
    isOpen: () => open?.sheet === sheet,
    update: (content) => keepingKeys(() => fill(element, content)),
    close() {
      if (!open || open.sheet !== sheet) return;
      const { leave } = open;
      open = undefined;
      element.replaceChildren();
      leave();
      onClose?.();
    },
  };
  fill(element, options);
  element.classList.toggle('short', isShort);
  element.classList.toggle('mirrored', isMirrored);
  open = { sheet, leave: openOverlay({ element, close: () => sheet.close(), curtain: true, isUnsaved: () => isUnsaved?.(data) ?? false }) };
  return sheet;
}

export const closeSheet = (): void => open?.sheet.close();

publish({ closeSheet });
