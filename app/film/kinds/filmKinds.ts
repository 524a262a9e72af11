import { asText } from '../../core/values.ts';
import { FILM_KINDS, type FilmKind, type KindKey, type KindSetting } from './filmKindTable.ts';

export { FILM_KINDS, type FilmKind, type KindKey } from './filmKindTable.ts';

/**
 * One question, "what kind of film is it to be?", chooses director preset, look and cut rhythm. The three catalogues
 * grew apart, so some kinds take the nearest of another; the user is always told.
 */

export type KindChoice = {
  key: KindKey;
  label: string;
  blurb: string;
  /** Exactly what is to be set. */
  settings: Record<KindSetting, string>;
  substituted: FilmKind['substituted'] | null;
  /** What the user has to be told along with the settings. */
  notes: string[];
};

export const KIND_KEYS = Object.freeze(Object.keys(FILM_KINDS) as KindKey[]);

const norm = (value: unknown): string => asText(value).trim().toLowerCase();

const kindWithWord = (matches: (word: string) => boolean): KindKey | undefined =>
  KIND_KEYS.find((key) => FILM_KINDS[key].words.some(matches));

/** The kind a user's words name, or the empty text. */
export function resolveKind(want: unknown): KindKey | '' {
  const text = norm(want);
  if (text === '') return '';
  // Whole words first, so that "ad" is not found inside "drama"; then compounds, by words long enough to mean one thing.
  const tokens = new Set(text.match(/[a-zäöüß0-9-]+/g));
  return (
    KIND_KEYS.find((key) => key === text) ??
    kindWithWord((word) => word === text || tokens.has(word) || (word.includes(' ') && text.includes(word))) ??
    kindWithWord((word) => word.length >= 4 && text.includes(word)) ??
    ''
  );
}

const NOTE_PREFIXES: readonly [KindSetting, string][] = [
  ['preset', 'Regie-Vorlage: '],
  ['look', 'Look: '],
  ['cut', 'Schnitt: '],
];

export function kindFor(want: unknown): KindChoice | undefined {
  const key = resolveKind(want);
  if (key === '') return undefined;
  const { label, blurb, preset, look, cut, substituted }: FilmKind = FILM_KINDS[key];
  return {
    key,
    label,
    blurb,
    settings: { preset, look, cut },
    substituted: substituted ?? null,
    notes: NOTE_PREFIXES.flatMap(([setting, prefix]) => {
      const reason = substituted?.[setting];
      return reason ? [prefix + reason] : [];
    }),
  };
}

/** The choices as a user sees them: a film, not a configuration. */
export const listFilmKinds = (): (Pick<FilmKind, 'label' | 'blurb'> & { key: KindKey })[] =>
  KIND_KEYS.map((key) => ({ key, label: FILM_KINDS[key].label, blurb: FILM_KINDS[key].blurb }));

export type Catalogs = { presets?: readonly string[]; looks?: readonly string[]; cuts?: readonly string[] };

/** What one of the catalogues names and another lacks; an empty or missing list is not compared with. */
export function checkCoverage(catalogs: Catalogs = {}): string[] {
  const keysOf = (list: readonly string[] = []): string[] => list.map(norm);
  const presets = keysOf(catalogs.presets);
  const looks = keysOf(catalogs.looks);
  const cuts = keysOf(catalogs.cuts);
  const problems: string[] = [];
  const expect = (key: string, list: string[], problem: string): void => {
    if (key !== '' && list.length > 0 && !list.includes(norm(key))) problems.push(problem);
  };
  const kinds: [string, FilmKind][] = Object.entries(FILM_KINDS);
  for (const [key, { preset, look, cut }] of kinds) {
    expect(preset, presets, `${key}: Regie-Vorlage "${preset}" gibt es in directorPrompts nicht`);
    expect(look, looks, `${key}: Look "${look}" gibt es in promptStyles nicht`);
    expect(cut, cuts, `${key}: Schnittvorlage "${cut}" gibt es in cutTemplates nicht`);
  }
  for (const cut of cuts) {
    if (cut === 'uniform') continue;
    expect(cut, looks, `Schnittvorlage "${cut}" hat keinen Look in promptStyles — set_look wuerde sie still ablehnen`);
    if (!kinds.some(([, kind]) => kind.cut === cut)) {
      problems.push(`Schnittvorlage "${cut}" ist ueber keine Filmart erreichbar`);
    }
  }
  return problems;
}
