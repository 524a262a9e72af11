import { CUT_TEMPLATES, type CutTemplate, type CutTemplateKey } from './cutTemplateTable.ts';

/** A style learned from a reference film, as far as a cut goes by it. */
export type LearnedStyle = { id: string; name: string; profile: CutTemplate };

/** A style as films remember it and as files and answers call it, with what the retiming goes by. */
export type CutStyle = { key: string; name: string; template: string | CutTemplate };

export const learnedKey = ({ id }: Pick<LearnedStyle, 'id'>): string => `learned:${id}`;

const isNamed = (key: string, wanted: string): boolean => key.toLowerCase() === wanted.trim().toLowerCase();

/** What the breakdown of a script is told about the feel of a style. */
export function cutFeel(key: string, styles: readonly LearnedStyle[]): string {
  const template = cutStyleFor(key, styles)?.template ?? '';
  return (typeof template === 'string' ? CUT_TEMPLATES[template as CutTemplateKey] : template)?.hint ?? '';
}

/** What a key stands for, however it is written. None for a style that this computer doesn't have. */
export function cutStyleFor<Style extends LearnedStyle>(wanted: string, styles: readonly Style[]): CutStyle | null {
  const genre = (Object.keys(CUT_TEMPLATES) as CutTemplateKey[]).find((key) => isNamed(key, wanted));
  if (genre) return { key: genre, name: genre, template: genre };
  const style = styles.find((one) => isNamed(learnedKey(one), wanted));
  return style?.profile ? { key: learnedKey(style), name: style.name, template: style.profile } : null;
}
