/** The colour designs of the pages, in the order in which they are offered. */
export const APP_THEMES = ['dark', 'neu'] as const;
export type Theme = (typeof APP_THEMES)[number];

/** A stored name may be empty or of another version. */
export const themeNamed = (name: string): Theme => APP_THEMES.find((theme) => theme === name) ?? 'dark';
