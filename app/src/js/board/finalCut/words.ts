import { lengthLabel } from '../../../../core/lengths.ts';
import { cutStyleFor, learnedKey } from '../../../../film/cutting/cutStyles.ts';
import { CUT_TEMPLATES, DEFAULT_KEY, type CutTemplate, type CutTemplateKey } from '../../../../film/cutting/cutTemplates.ts';
import { ORIGINAL_LANG } from '../../../../film/cutting/subtitleLanguages.ts';
import type { VoRun } from '../../../../generation/voices/types.ts';
import type { FinalCutAnswer, FinalCutProgress, LearnedCutStyle } from '../../../../render/types.ts';

/** What the user reads about a cut, its rendering and what has come of it. */

const TRANSITIONS: Readonly<Record<CutTemplate['transition'], string>> = {
  cut: 'hard cuts',
  crossfade: 'crossfades',
  dipblack: 'dip-to-black',
};

const builtIn = (key: string): CutTemplate | undefined => (Object.hasOwn(CUT_TEMPLATES, key) ? CUT_TEMPLATES[key as CutTemplateKey] : undefined);
const learned = (key: string, styles: readonly LearnedCutStyle[]): LearnedCutStyle | undefined => styles.find((style) => learnedKey(style) === key);

/** What the render is told of a chosen style; one that is gone leaves the lengths of the shots alone. */
export const templateFor = (key: string, styles: readonly LearnedCutStyle[]): string | CutTemplate =>
  cutStyleFor(key, styles)?.template ?? DEFAULT_KEY;

export const evensLoudness = (template: string | CutTemplate): boolean =>
  Boolean((typeof template === 'string' ? builtIn(template) : template)?.normalize);

/** "Ø 2.1s/shot, hard cuts": the style as it was measured, whatever an older version has stored. */
export const measuredWords = ({ stats }: LearnedCutStyle, separator = ', '): string =>
  `Ø ${stats?.avg ?? '?'}s/shot${separator}${stats?.transitions?.dominant ?? 'hard'} cuts`;

export function cutHint(key: string, styles: readonly LearnedCutStyle[]): string {
  const style = learned(key, styles);
  if (style) return `Learned from “${style.source}” — ${style.description || measuredWords(style)}`;
  const template = builtIn(key);
  if (!template) return '';
  if (key === DEFAULT_KEY) return 'No genre — keeps each shot’s duration, hard cuts.';
  return `Re-times shot pacing for ${template.label} · ${TRANSITIONS[template.transition]}.`;
}

const PHASES: Partial<Record<FinalCutProgress['phase'], string>> = {
  concat: 'Joining clips…',
  transition: 'Applying transitions / mixing audio…',
  loudnorm: 'Evening out the loudness…',
  burn: 'Burning subtitles into the picture…',
  subtitles: 'Translating + embedding subtitles…',
  done: 'Done',
};

/** A film is rendered in parts, the last of which joins the others; users know only its shots. */
export function renderStatus({ phase, step = 0, total = 1 }: FinalCutProgress, shots: number): string {
  return PHASES[phase] ?? `Normalizing shot ${Math.max(1, Math.round((step / Math.max(1, total - 1)) * shots))} / ${shots}…`;
}

/** How long it still takes, from the share that was done in some time; empty while that says little. */
export function timeLeft(ms: number, done: number, toDo: number): string {
  if (ms < 3000 || done < 2 || toDo <= 0) return '';
  const seconds = (ms / 1000 / done) * toDo;
  if (seconds < 55) return `about ${Math.ceil(seconds / 5) * 5} s left`;
  const minutes = Math.ceil(seconds / 60);
  return minutes < 60 ? `about ${minutes} min left` : `about ${Math.floor(minutes / 60)} h ${minutes % 60} min left`;
}

/** What the board has and this film was made without. */
export type Without = {
  recordings?: number;
  /** Others were missing, and nobody wanted to pay for them. */
  isDeclined?: boolean;
  inserts?: number;
};

export function doneNotice({ stats, subtitles }: Extract<FinalCutAnswer, { ok: true }>, { recordings, isDeclined, inserts }: Without = {}): string {
  const { clips, stills, skipped, voices, cut, transition, seconds } = stats;
  const style = typeof cut === 'string' ? (builtIn(cut)?.label ?? cut) : cut.label;
  const shown = subtitles && [
    ...(subtitles.burned ? [`burned-in: ${subtitles.burned === ORIGINAL_LANG ? 'as spoken' : subtitles.burned.toUpperCase()}`] : []),
    ...(subtitles.tracks ? [`${subtitles.tracks} track(s): ${subtitles.languages.join(', ')}`] : []),
  ];
  return [
    `✓ EDITING DONE — ${clips} clips + ${stills} stills${skipped ? ` (${skipped} skipped)` : ''}`,
    lengthLabel(seconds),
    ...(cut === DEFAULT_KEY ? [] : [style, TRANSITIONS[transition]]),
    ...(voices ? [`🎙 ${voices} voice(s)`] : []),
    ...(recordings ? [`without its ${recordings} recorded line(s), since ${isDeclined ? 'you declined the voices that were missing' : 'AI Voices was off'}`] : []),
    ...(inserts ? [inserts === 1 ? '1 insert left out with its layer' : `${inserts} inserts left out with their layers`] : []),
    ...(shown?.length ? [`subtitles — ${shown.join(' · ')}`] : []),
  ].join(' · ');
}

type Spoken = Extract<VoRun, { ok: true }>;

/** "(S01, S04) — why: …" for lines that could not be spoken. */
export function failedLines({ failures = [], firstError }: Spoken): string {
  const codes = failures.slice(0, 6).map(({ code }) => code);
  return `(${codes.join(', ')})${firstError ? ` — why: ${firstError}` : ''}`;
}

export const voicesLacking = (run: Spoken): string => `${run.failed} line(s) got no voice ${failedLines(run)}`;
