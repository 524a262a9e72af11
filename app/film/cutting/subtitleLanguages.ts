/** The choice of subtitles in the language that is spoken. */
export const ORIGINAL_LANG = '__original';

/** The languages of subtitles: their names as a translator reads them, and their codes as players do. */
export const LANGS: Readonly<Record<string, { name: string; iso3: string }>> = Object.freeze({
  de: { name: 'Deutsch', iso3: 'ger' },
  en: { name: 'English', iso3: 'eng' },
  es: { name: 'Español', iso3: 'spa' },
  fr: { name: 'Français', iso3: 'fra' },
  it: { name: 'Italiano', iso3: 'ita' },
  pt: { name: 'Português', iso3: 'por' },
  nl: { name: 'Nederlands', iso3: 'nld' },
  pl: { name: 'Polski', iso3: 'pol' },
  ru: { name: 'Русский', iso3: 'rus' },
  tr: { name: 'Türkçe', iso3: 'tur' },
  ja: { name: '日本語', iso3: 'jpn' },
  ko: { name: '한국어', iso3: 'kor' },
  zh: { name: '中文', iso3: 'zho' },
  ar: { name: 'العربية', iso3: 'ara' },
});
