import { byId } from '../../common/elements.ts';
import { readPreference } from '../../common/preferences.ts';
import { translating } from './page.ts';
import { inEnglish, type Language } from './translate.ts';

/**
 * The desk writes German and is shown in English unless the user chose German. Whatever comes onto the page is
 * translated there, so that no place can be forgotten. Only a text put together from pieces, or one that leaves the
 * page, needs `T`. Words of the film stand in elements with `translate="no"`.
 */

export const CHOICE = 'zemro-create-lang';

const lang: Language = readPreference(CHOICE) === 'de' ? 'de' : 'en';

export const zemroLang = (): Language => lang;

export const T = (text: string): string => (lang === 'de' ? text : inEnglish(text));

document.documentElement.lang = lang;
byId(`lang-${lang}`).setAttribute('aria-pressed', 'true');
if (lang === 'en') translating(inEnglish);
