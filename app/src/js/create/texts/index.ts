import { byId } from '../../common/elements.ts';
import { readPreference } from '../../common/preferences.ts';
import { translating } from './page.ts';
import { inEnglish, reasonsInGerman, type Language } from './translate.ts';

/**
 * The desk writes German and is shown in English unless the user chose German. The rest of the studio tells in English why
 * something failed. Whatever comes onto the page is translated there, so that no place can be forgotten. Only a text put
 * together from pieces, or one that leaves the page, needs `T`. Words of the film stand in elements with `translate="no"`.
 */

export const CHOICE = 'zemro-create-lang';

const lang: Language = readPreference(CHOICE) === 'de' ? 'de' : 'en';

export const zemroLang = (): Language => lang;

const locale = lang === 'de' ? 'de-DE' : 'en-GB';

/** A length as people write it: "2.5", "3"; with a `least` of 1, "3.0". */
export const numberText = (value: number, least = 0): string =>
  value.toLocaleString(locale, { minimumFractionDigits: least, maximumFractionDigits: 1, useGrouping: false });

export const timeText = (ts: number): string =>
  new Date(ts).toLocaleString(locale, { day: '2-digit', month: '2-digit', hour: '2-digit', minute: '2-digit' });

export const T = (text: string): string => (lang === 'de' ? text : inEnglish(text));

document.documentElement.lang = lang;
byId(`lang-${lang}`).setAttribute('aria-pressed', 'true');
translating(lang === 'de' ? reasonsInGerman : inEnglish);
