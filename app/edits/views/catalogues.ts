import type { Dict } from '../../core/values.ts';
import { capabilitySummary, findCapability, type CapabilitySummary } from '../../film/capabilities/appCapabilities.ts';
import type { Project } from '../../project/records.ts';
import { anchorFor, type FilmAnchor, type ModelCapabilityEntry } from '../../providers/modelAnchor.ts';
import { wordsIn } from '../reading.ts';
import { VOICES_UNKNOWN } from '../speech.ts';
import type { Known, VideoModelRow, VoiceRow } from '../types.ts';

/** What this machine and its user's accounts offer. Needs no film. */

export const listPresets = (_project: unknown, _input: Dict, { presets }: Pick<Known, 'presets'>) => ({
  count: presets.length,
  presets,
});

type CapabilityMatches = {
  query: string;
  matches: { what: string; tool: string | null; where: string; note?: string }[];
  note?: string;
  rule: string;
};

export function listCapabilities(_project: unknown, input: Dict): CapabilitySummary | CapabilityMatches {
  const query = wordsIn(input, 'about');
  const summary = capabilitySummary();
  if (!query) return summary;
  const matches = findCapability(query).map(({ label, agent, ui, note }) => ({
    what: label,
    tool: agent || null,
    where: ui,
    ...(note && { note }),
  }));
  return {
    query,
    matches,
    ...(!matches.length && {
      note:
        'Nothing in the capability list matches that. Say you are not sure rather than that ZEMRO cannot do it — this ' +
        'list covers the film-making features, not every corner of the app.',
    }),
    rule: summary.rule,
  };
}

export const MODEL_ORDER_NOTE =
  'Ordered cheapest-first. ZEMRO shows no prices — the provider figures are not reliable, so never quote a price, a ' +
  'per-image cost or a total to the user, not even an estimate. If they ask what something costs, tell them the count ' +
  'and point at their provider account for the real billing.';

const NO_IMAGE_KEY = 'No service of images has a key, so none of its models can be used. The user adds one in Settings → API Keys.';

type WithoutPrice<Row> = Omit<Row, 'cost'>;

/** What a row costs decides where it stands, and is not told. */
export const catalogWithoutPrices = <Row extends { cost: number }>(rows: readonly Row[]): WithoutPrice<Row>[] =>
  rows.toSorted((a, b) => a.cost - b.cost).map(({ cost: _, ...row }) => row);

export type ImageModelChoice = WithoutPrice<ModelCapabilityEntry> & { anchor?: true | 'reference-sibling' };

/** The film's own model and its sibling for references stand in front. */
export function anchorFirst(models: readonly ImageModelChoice[], { key, refKey }: Pick<FilmAnchor, 'key' | 'refKey'>): ImageModelChoice[] {
  const isModel = (row: ImageModelChoice, name: string): boolean => name !== '' && row.key.toLowerCase() === name.toLowerCase();
  const isOwn = (row: ImageModelChoice): boolean => isModel(row, key) || isModel(row, refKey);
  return [
    ...models.filter(isOwn).map((row) => ({ ...row, anchor: isModel(row, key) || ('reference-sibling' as const) })),
    ...models.filter((row) => !isOwn(row)),
  ];
}

export type ImageModelList = {
  count: number;
  models: ImageModelChoice[];
  note: string;
  anchor?: { model: string; refModel: string; family: string };
  anchorNote?: string;
};

export function listModels(project: Project | undefined, _input: Dict, { models }: Pick<Known, 'models'>): ImageModelList {
  const anchor = anchorFor(project);
  const rows = catalogWithoutPrices(models);
  const list = { count: rows.length, models: rows, note: rows.length ? MODEL_ORDER_NOTE : NO_IMAGE_KEY };
  if (!anchor.key) return list;
  return {
    ...list,
    models: anchorFirst(rows, anchor),
    anchor: { model: anchor.key, refModel: anchor.refKey, family: anchor.family },
    anchorNote:
      `This film is ANCHORED to ${anchor.key}. Leave generate_images' \`model\` empty to use it. Only name another model ` +
      'when the user asked for one, and then fill `modelReason` too — otherwise the anchor is used anyway.',
  };
}

export type VideoModelList = { count: number; models: WithoutPrice<VideoModelRow>[]; note: string };

export const listVideoModels = (_project: unknown, _input: Dict, { videoModels }: Pick<Known, 'videoModels'>): VideoModelList => ({
  count: videoModels.length,
  models: catalogWithoutPrices(videoModels),
  note: MODEL_ORDER_NOTE,
});

export type VoiceList = { count: number; voices: readonly VoiceRow[]; note?: string };

const NO_VOICES =
  'No ElevenLabs voices available — the account has no ElevenLabs key (Settings → API Keys) or none could be fetched. Voice-overs cannot be spoken until ' +
  'a key is set.';

export const listVoices = (_project: unknown, _input: Dict, { voices, areVoicesUnknown }: Pick<Known, 'voices' | 'areVoicesUnknown'>): VoiceList => ({
  count: voices.length,
  voices,
  ...(!voices.length && { note: areVoicesUnknown ? VOICES_UNKNOWN : NO_VOICES }),
});
