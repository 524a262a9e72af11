import { bibleIn, withBible } from '../../../../ai/storyboard/bible.ts';
import { presetFor } from '../../../../film/directorPrompts/choice.ts';
import type { DirectorPreset } from '../../../../film/directorPrompts/presetTypes.ts';
import type { LearnedCutStyle } from '../../../../render/types.ts';
import type { SettingsSnapshot } from '../../../../settings/types.ts';
import { keptName } from '../../common/keptNames.ts';
import { forgetPreference, readPreference, writePreference } from '../../common/preferences.ts';
import { filmHere, openProject } from '../state.ts';
import { isOpenai } from './choices.ts';
import { ALL_FILMS } from './rules.ts';

/** Everything that the first step asks for, as its fields hold it. */
export type Input = {
  script: string;
  /** One of the films in the script, by its number. */
  film: string;
  /** What stands before the first film goes along as the director's approach. */
  withApproach: boolean;
  isSplit: boolean;
  preset: string;
  /** The user's own instructions for this run; null: those of the preset. */
  customPrompt: string | null;
  model: string;
  lang: string;
  detail: string;
  angles: string;
  length: string;
  /** The cut style that was chosen here; empty: that of the film. */
  cutStyle: string;
  notes: string;
};

/** What there is to choose from. */
export type Offer = { presets: DirectorPreset[]; styles: LearnedCutStyle[]; settings: SettingsSnapshot };

/** What was chosen last on this page. */
let chosen: Partial<Input> = {};

export function rememberChoices({ isSplit, model, lang, detail, angles, length, notes }: Input): void {
  chosen = { isSplit, model, lang, detail, angles, length, notes };
}

export const styleOfFilm = (): string => openProject().cutGenre || 'uniform';

/** The bible of the last script has gone into the film, and may have been corrected there since. */
function notesAgain({ notes = '' }: Partial<Input>): Partial<Input> {
  return bibleIn(notes) ? { notes: withBible(notes, openProject().ai.image?.characterContext ?? '') } : {};
}

/** What every new film names, whether or not somebody has chosen it. */
const UNTOUCHED = 'claude-opus-4-7';

/** The film's own model, else the one chosen in the settings; for some there may be no key. */
function usableModel(own: string | undefined, { apiKeySet, scriptModel }: SettingsSnapshot): string {
  const model = own && own !== UNTOUCHED ? own : scriptModel;
  return apiKeySet || isOpenai(model) ? model : 'gpt-6.1-sol';
}

export function newInput({ presets, settings }: Offer): Input {
  const { ai } = openProject();
  return {
    script: '',
    film: ALL_FILMS,
    withApproach: true,
    isSplit: true,
    // One that only the film's maker has is asked about.
    preset: ai.preset || (presetFor(presets, { usual: settings.defaultPreset })?.id ?? ''),
    customPrompt: ai.customPrompt || null,
    model: usableModel(ai.model, settings),
    lang: ai.lang || 'en',
    detail: ai.detail || 'detailed',
    angles: ai.angleCoverage || '2',
    length: ai.targetLen || '',
    cutStyle: '',
    notes: ai.additionalContext || '',
    ...chosen,
    ...notesAgain(chosen),
  };
}

// What was typed is there again when the page was left, such as for a missing key.

/** All that was put in when a script was read last, or as the dialog offered it. Nothing of it needs a draft. */
let settled = '';

/** A film takes over the cut style of what was read. */
const allOf = (input: Input): string => JSON.stringify({ ...input, cutStyle: input.cutStyle || styleOfFilm() });

const draftKey = (): string => keptName('script', filmHere());

export const keepDraft = (input: Input): void => writePreference(draftKey(), JSON.stringify(input));

/** Called once this needs no draft, unless it is changed. */
export function settle(input: Input): void {
  settled = allOf(input);
  forgetPreference(draftKey());
}

/** Called whenever the dialog goes. */
export const keepTyped = (input: Input): void => (allOf(input) === settled ? settle(input) : keepDraft(input));

export function readDraft(): Input | undefined {
  const draft = readPreference(draftKey());
  return draft ? (JSON.parse(draft) as Input) : undefined;
}
