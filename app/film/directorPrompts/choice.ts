/** Which of the director styles a script is broken down in. */

type Preset = { id: string; name: string };

/** The id of a style that somebody has named. */
export const presetSlug = (text: string): string => text.toLowerCase().replace(/[^a-z0-9]+/g, '-').replace(/^-|-$/g, '');

/** By its id or by the name that the user sees, more and more loosely. */
export function presetCalled<Known extends Preset>(presets: readonly Known[], wanted: string): Known | undefined {
  const name = wanted.trim();
  const any = name.toLowerCase();
  const asSlug = presetSlug(name);
  const ways: ((preset: Known) => boolean)[] = [
    ({ id }) => id === name,
    (preset) => preset.id.toLowerCase() === any,
    (preset) => preset.name.trim().toLowerCase() === any,
    ({ id }) => id.toLowerCase() === asSlug,
    (preset) => asSlug !== '' && presetSlug(preset.name) === asSlug,
    (preset) => asSlug !== '' && preset.name.toLowerCase().includes(any),
  ];
  for (const way of ways) {
    const found = presets.find(way);
    if (found) return found;
  }
  return undefined;
}

/** A script may have been begun with instructions that its user typed, and no style has. */
export const presetSaying = <Known extends Preset & { systemPrompt: string }>(presets: readonly Known[], prompt: string): Preset =>
  presets.find(({ systemPrompt }) => systemPrompt === prompt) ?? { id: '', name: 'the user’s own instructions' };

const FOR_WANT_OF_OTHERS = 'zolt-horror-dop';

type Wishes = {
  /** What was asked for this once: that style or none. */
  asked?: string;
  ofFilm?: string;
  /** From the settings. */
  usual?: string;
};

/** Films and settings may name a style that its user has deleted since. */
export const presetFor = <Known extends Preset>(presets: readonly Known[], { asked = '', ofFilm, usual }: Wishes): Known | undefined =>
  asked.trim()
    ? presetCalled(presets, asked)
    : [ofFilm, usual, FOR_WANT_OF_OTHERS].flatMap((id) => presets.find((preset) => preset.id === id) ?? [])[0];
