import { themeNamed, type Theme } from '../../../core/themes.ts';

const root = document.documentElement;

/** Pages come in the stored design; this shows another one. */
export const applyTheme = (name: string): void => {
  root.dataset.theme = themeNamed(name);
};

export const currentTheme = (): Theme => themeNamed(root.dataset.theme ?? '');
