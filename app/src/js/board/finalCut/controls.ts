import type { CutTemplate } from '../../../../film/cutting/cutTemplates.ts';
import type { Shot } from '../../../../project/records.ts';
import { gatherItems, type MediaItem } from '../../../../render/cutItems.ts';
import type { FinalCutRequest, LearnedCutStyle, SubtitleChoice } from '../../../../render/types.ts';
import type { Dialog } from '../../common/dialog.ts';
import { openProject } from '../state.ts';
import { templateFor } from './words.ts';

/** The open dialog, read control by control. */

export type FinalCut = { styles: readonly LearnedCutStyle[] };
type FinalCutDialog = Dialog<FinalCut>;

/** The one that is open, or was last. */
let current: FinalCutDialog | undefined;

export const keepDialog = (dialog: FinalCutDialog): void => void (current = dialog);
export const openedDialog = (): FinalCutDialog | undefined => (current?.isOpen() ? current : undefined);

export const control = <T extends HTMLElement = HTMLInputElement>(id: string): T => current!.element.querySelector<T>(`#${id}`)!;

const ticked = (selector: string): string[] =>
  [...current!.element.querySelectorAll<HTMLInputElement>(`${selector}:checked`)].map(({ value }) => value);

export const selectedLayers = (): Set<string> => new Set(ticked('.fc-layer-cb'));
export const pickedItems = (layers = selectedLayers(), keep?: (shot: Shot) => boolean): MediaItem[] => gatherItems(openProject().acts, layers, keep);
export const idsOf = (items: readonly MediaItem[]): string[] => items.map(({ id }) => id);

export type Speech = { narratorVoiceId: string; model: string };
export const chosenSpeech = (): Speech => ({ narratorVoiceId: control('fc-narrator').value, model: control('fc-vo-model').value });

export type Wish = Required<Pick<FinalCutRequest, 'width' | 'height' | 'fps' | 'loudnorm'>> & {
  layers: Set<string>;
  /** The key of the chosen style, as the film remembers it, and what it stands for. */
  cutGenre: string;
  cutTemplate: string | CutTemplate;
  subtitles: SubtitleChoice | null;
  /** None for a film without voices. */
  speech: Speech | null;
};

export function readWish(): Wish {
  const [width, height] = control('fc-res').value.split('x').map(Number) as [number, number];
  const cutGenre = control('fc-cut').value;
  const languages = ticked('.cut-languages input');
  const burn = control('fc-burn').value || null;
  return {
    width,
    height,
    fps: Number(control('fc-fps').value),
    loudnorm: control('fc-loudness').checked,
    layers: selectedLayers(),
    cutGenre,
    cutTemplate: templateFor(cutGenre, current!.data.styles),
    subtitles: languages.length || burn ? { languages, burn } : null,
    speech: control('fc-voices').checked ? chosenSpeech() : null,
  };
}

type Tone = '' | 'success' | 'warning' | 'danger';

/** Says in the dialog how something went; nowhere when it was closed meanwhile. */
export function tellIn(id: string, text: string, tone: Tone = ''): void {
  const status = openedDialog()?.element.querySelector<HTMLElement>(`#${id}`);
  if (!status) return;
  status.textContent = text;
  status.dataset.tone = tone;
}
