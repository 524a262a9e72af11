import { asText, listOrEmpty } from '../core/values.ts';
import { ORIGINAL_LANG } from '../film/cutting/subtitleLanguages.ts';
import type { LoudnessTarget } from './ffmpeg/probes.ts';
import type { Loudness } from './ffmpeg/report.ts';

/** What a film's sound is brought to: what players and platforms expect. */
export const LOUDNESS: LoudnessTarget = Object.freeze({ I: '-16', TP: '-1.5', LRA: '11' });

/** With what was measured the whole film gets one gain; without, the filter follows the sound, and is heard doing so. */
export function loudnormFilter({ I, TP, LRA }: LoudnessTarget, measured: Loudness | null): string {
  const target = `loudnorm=I=${I}:TP=${TP}:LRA=${LRA}`;
  if (!measured) return target;
  const { input_i, input_tp, input_lra, input_thresh, target_offset } = measured;
  return (
    `${target}:measured_I=${input_i}:measured_TP=${input_tp}:measured_LRA=${input_lra}` +
    `:measured_thresh=${input_thresh}:offset=${target_offset}:linear=true`
  );
}

type Languages = Readonly<Record<string, { name: string; iso3: string }>>;
export type SubtitleLanguage = { name: string; iso3: string; original: boolean };

export function langMetaFor(language: string, languages: Languages): SubtitleLanguage | null {
  if (language === ORIGINAL_LANG) return { name: '', iso3: 'und', original: true };
  const known = Object.hasOwn(languages, language) ? languages[language] : undefined;
  return known ? { name: known.name, iso3: known.iso3, original: false } : null;
}

/** The languages that were ticked, each once, without those that nobody knows. */
export const pickSubtitleLangs = (wanted: unknown, languages: Languages): string[] => [
  ...new Set(listOrEmpty(wanted).map((language) => asText(language).trim())),
].filter((language) => langMetaFor(language, languages) !== null);
