import type { DirectorPreset } from './presetTypes.ts';
import { actionCombat } from './builtin/actionCombat.ts';
import { advertisingCommercial } from './builtin/advertisingCommercial.ts';
import { advertisingLuxury } from './builtin/advertisingLuxury.ts';
import { animeStylized } from './builtin/animeStylized.ts';
import { carCommercial } from './builtin/carCommercial.ts';
import { classicDrama } from './builtin/classicDrama.ts';
import { documentaryVerite } from './builtin/documentaryVerite.ts';
import { musicVideo } from './builtin/musicVideo.ts';
import { neutralStructural } from './builtin/neutralStructural.ts';
import { oklahomaMusical } from './builtin/oklahomaMusical.ts';
import { trueCrimeDop } from './builtin/trueCrimeDop.ts';
import { zoltHorrorDop } from './builtin/zoltHorrorDop.ts';
import { promptOf, type PresetText } from './presetText.ts';
import { SCHEMA_INSTRUCTION } from './schemaInstruction.ts';

export { SCHEMA_INSTRUCTION } from './schemaInstruction.ts';

export type BuiltinPreset = Readonly<Omit<DirectorPreset, 'id' | 'custom'>>;

/** The order is the order of every list, and the first is what a film without a choice gets. */
const TEXTS: Readonly<Record<string, PresetText>> = {
  'zolt-horror-dop': zoltHorrorDop,
  'oklahoma-musical': oklahomaMusical,
  'classic-drama': classicDrama,
  'action-combat': actionCombat,
  'true-crime-dop': trueCrimeDop,
  'anime-stylized': animeStylized,
  'documentary-verite': documentaryVerite,
  'music-video': musicVideo,
  'car-commercial': carCommercial,
  'advertising-luxury': advertisingLuxury,
  'advertising-commercial': advertisingCommercial,
  'neutral-structural': neutralStructural,
};

export const BUILTIN_PRESETS: Readonly<Record<string, BuiltinPreset>> = Object.freeze(
  Object.fromEntries(
    Object.entries(TEXTS).map(([id, text]) => {
      const { name, description, color } = text;
      return [id, Object.freeze({ name, description, color, systemPrompt: `${promptOf(text)}\n${SCHEMA_INSTRUCTION}` })];
    }),
  ),
);

export const builtinPreset = (id: string): BuiltinPreset | undefined =>
  Object.hasOwn(BUILTIN_PRESETS, id) ? BUILTIN_PRESETS[id] : undefined;
