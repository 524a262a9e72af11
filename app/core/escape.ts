/**
 * Markup is built with `html`, which escapes every value put into it. What is markup already
 * says so by its type, so forgetting to escape is not possible, only forgetting to build.
 */
const MARKUP = Symbol('markup');

export type Markup = { readonly [MARKUP]: string; toString(): string };

type Insert = Markup | string | number | boolean | null | undefined | Insert[];

const ENTITIES: Readonly<Record<string, string>> = Object.freeze({
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
});

/** Escapes a value for the text or a quoted attribute of markup; a missing value is empty. */
export const escapeMarkup = (value: string | number | null | undefined): string =>
  value == null ? '' : String(value).replace(/[&<>"']/g, (character) => ENTITIES[character]!);

function toString(this: Markup): string {
  return this[MARKUP];
}

/** Declares a text to be markup as it stands; only for texts of the program's own. */
export const markup = (text: string): Markup => ({ [MARKUP]: text, toString });

const isMarkup = (value: unknown): value is Markup => typeof value === 'object' && value !== null && MARKUP in value;

function insert(value: Insert): string {
  if (Array.isArray(value)) return value.map(insert).join('');
  if (isMarkup(value)) return value[MARKUP];
  return typeof value === 'boolean' ? '' : escapeMarkup(value);
}

/** A template of markup. Lists are joined; false, null and undefined leave nothing behind. */
export function html(texts: readonly string[], ...values: Insert[]): Markup {
  // A loop, since whole boards are built with it.
  let whole = texts[0]!;
  for (let index = 0; index < values.length; index++) whole += insert(values[index]) + texts[index + 1]!;
  return markup(whole);
}

/** Takes out the line breaks that only lay out a template: those between two elements or values. */
function compact(texts: readonly string[]): string[] {
  let inTag = false;
  const isInTag = (text: string): boolean => (/[<>]/.test(text) ? text.lastIndexOf('<') > text.lastIndexOf('>') : inTag);
  return texts.map((text) => {
    const short = text.replace(/(?<!\s)\s*\n\s*/g, (space, at: number) => {
      const before = text.slice(0, at);
      const isBetween = /(^|>)$/.test(before) && /^(<|$)/.test(text.slice(at + space.length));
      return isBetween && !isInTag(before) ? '' : ' ';
    });
    inTag = isInTag(text);
    return short;
  });
}

const compacted = new WeakMap<readonly string[], string[]>();

/** Like `html`, for long lists, where half of all nodes would be the space between elements. */
export function compactHtml(texts: readonly string[], ...values: Insert[]): Markup {
  const short = compacted.get(texts) ?? compact(texts);
  compacted.set(texts, short);
  return html(short, ...values);
}
