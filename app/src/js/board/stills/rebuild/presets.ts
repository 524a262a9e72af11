/*
 * Reads the user's prompt presets from a stored string and returns that string with one more
 * added. Reading never fails: whatever can't be used is dropped, and the built-in list steps in
 * when nothing is left.
 */
import { isDict, textOrEmpty } from '../../../../../core/values.ts';

/** Words that are worth keeping for the next picture. */
export type PromptPreset = { name: string; text: string };

const MOST = 50;

const BUILT_IN: readonly PromptPreset[] = [
  { name: 'Photoreal', text: 'photorealistic, cinematic lighting, realistic materials and fine detail, high dynamic range' },
  { name: 'Keep identity', text: 'keep the exact same character, face, outfit and proportions — do not change the subject' },
  { name: 'Background only', text: 'change ONLY the background; keep the foreground subject exactly as is' },
  { name: 'Filmic grade', text: 'filmic color grade, soft contrast, gentle film grain, subtle anamorphic look' },
];

function parsed(stored: string): unknown {
  try {
    return JSON.parse(stored);
  } catch {
    // Invalid JSON, an empty string included, counts as an empty list.
    return [];
  }
}

/** The stored list, or the built-in one where nothing usable is stored. */
export function presetsIn(stored: string): readonly PromptPreset[] {
  const list = parsed(stored);
  const presets = (Array.isArray(list) ? list : [])
    .filter(isDict)
    .map(({ name, text }) => ({ name: textOrEmpty(name), text: textOrEmpty(text) }))
    .filter(({ name, text }) => name && text);
  return presets.length ? presets : BUILT_IN;
}

/**
 * The first save stores the built-in presets along with the new one. From then on they are
 * ordinary entries, and as the oldest they are the first to go beyond 50.
 */
export const withPreset = (stored: string, preset: PromptPreset): string =>
  JSON.stringify([...presetsIn(stored), preset].slice(-MOST));
