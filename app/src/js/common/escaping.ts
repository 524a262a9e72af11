import { escapeMarkup } from '../../../core/escape.ts';

type Plain = string | number | boolean | null | undefined;

/** For texts written into the attributes that controls pass their arguments in. */
export const zemroEsc = escapeMarkup;

/** For values shown in markup, where 0 and false stand for nothing to show. */
export const esc = (value: Plain): string => (value ? escapeMarkup(String(value)) : '');

const SCRIPT_CHARACTERS: Readonly<Record<string, string>> = Object.freeze({
  '&': '&amp;',
  '\\': '\\\\',
  "'": "\\'",
  '"': '&quot;',
  '\r\n': '\\n',
  '\n': '\\n',
  '<': '\\u003c',
  '>': '\\u003e',
});

/** For a single-quoted script text inside a double-quoted attribute. */
export const escJs = (value: Plain): string =>
  value ? String(value).replace(/\r\n|[&\\'"\n<>]/g, (found) => SCRIPT_CHARACTERS[found]!) : '';
