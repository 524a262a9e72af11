/*
 * Holds the still-image models of the service under local keys and gives each the family read from
 * its id. An order arrives with a local key; `generate` looks up the row here and sends the row's
 * id, which also settles the picture size and the number of polls. Some local keys are spelled out
 * again in generate.ts and testKey.ts, so a key renamed here has to change there as well.
 */
import { catalogue } from '../entries.ts';
import { familyForId } from '../models.ts';
import type { ImageModel } from '../types.ts';

/**
 * Spread into the row of a model that works from pictures. `as const` keeps `mode` the literal
 * 'edit', where plain inference would widen it to string.
 */
const reference = (maxRefs: number) => ({ mode: 'edit', requiresReference: true, maxRefs }) as const;

/**
 * An id does more than address its model, because pollBudgetForId searches it for words:
 * 'google/imagen4-ultra' holds both "ultra" and "imagen", and since "ultra" is tested first it
 * gets 360 polls and not 240. The type leaves `family` out, as it is derived below.
 */
const ROWS: Record<string, Omit<ImageModel, 'family'>> = {
  'seedream-v5-lite': {
    id: 'bytedance/seedream-v5.0-lite',
    label: 'Seedream v5.0 Lite',
    desc: 'Fast and cheap with good quality — the default for bulk work',
    cost: 0.003,
  },
  'seedream-v5-sequential': {
    id: 'bytedance/seedream-v5.0-lite/sequential',
    label: 'Seedream v5.0 Sequential',
    desc: 'Storyboard mode: up to 15 consistent images in one call',
    cost: 0.003,
    maxBatch: 15,
  },
  'seedream-v4-5': {
    id: 'bytedance/seedream-v4.5',
    label: 'Seedream v4.5',
    desc: 'The older, proven model — cinematic',
    cost: 0.005,
  },
  'flux-dev': {
    id: 'black-forest-labs/flux-dev',
    label: 'FLUX Dev',
    desc: 'Strong at photorealism',
    cost: 0.025,
  },
  'flux-schnell': {
    id: 'black-forest-labs/flux-schnell',
    label: 'FLUX Schnell',
    desc: 'Fast and cheap',
    cost: 0.003,
  },
  'nano-banana-pro': {
    id: 'google/nano-banana-pro/text-to-image',
    label: 'Nano Banana Pro (Google)',
    desc: "Google's flagship",
    cost: 0.04,
  },
  'nano-banana-pro-ultra': {
    id: 'google/nano-banana-pro/text-to-image-ultra',
    label: 'Nano Banana Pro Ultra (Google)',
    desc: "Google's highest quality",
    cost: 0.08,
  },
  'imagen4-ultra': {
    id: 'google/imagen4-ultra',
    label: 'Imagen 4 Ultra (Google)',
    desc: "Google's Imagen at its highest quality",
    cost: 0.08,
  },
  imagen4: {
    id: 'google/imagen4',
    label: 'Imagen 4 (Google)',
    desc: "Google's standard Imagen",
    cost: 0.04,
  },
  'gpt-image-2': {
    id: 'openai/gpt-image-2/text-to-image',
    label: 'GPT Image 2 (OpenAI)',
    desc: "OpenAI's image model — fast and cost-efficient",
    cost: 0.04,
  },
  'grok-imagine': {
    id: 'xai/grok-imagine-image-quality/text-to-image',
    label: 'Grok Imagine (xAI)',
    desc: "xAI's quality tier — polished 2K output",
    cost: 0.05,
  },
  'seedream-v5-edit': {
    id: 'bytedance/seedream-v5.0-lite/edit',
    label: 'Seedream v5 Edit (Reference Mode)',
    desc: 'Up to 14 character references — recommended for consistency',
    cost: 0.003,
    ...reference(14),
  },
  'seedream-v5-edit-sequential': {
    id: 'bytedance/seedream-v5.0-lite/edit-sequential',
    label: 'Seedream Edit Sequential (Batch + Ref)',
    desc: 'Storyboard mode with a reference: up to 15 consistent images in one call',
    cost: 0.003,
    maxBatch: 15,
    ...reference(14),
  },
  'nano-banana-pro-edit-ultra': {
    id: 'google/nano-banana-pro/edit-ultra',
    label: 'Nano Banana Pro Edit Ultra',
    desc: 'Premium 4K edit with up to 10 references — very expensive',
    cost: 0.15,
    ...reference(10),
  },
  'qwen-image-edit-plus': {
    id: 'alibaba/qwen-image/edit-plus-20251215',
    label: 'Qwen Image Edit Plus',
    desc: 'Takes several input images and preserves characters well',
    cost: 0.02,
    ...reference(3),
  },
  'gpt-image-2-edit': {
    id: 'openai/gpt-image-2/edit',
    label: 'GPT Image 2 Edit (Reference Mode)',
    desc: 'Edits in plain language, with reference and character images for consistency',
    cost: 0.01,
    ...reference(5),
  },
};

/**
 * The family is worked out from the id once, when the module loads, so a new row must not state
 * one of its own.
 */
export const MODELS: ReadonlyMap<string, ImageModel> = new Map(
  [...catalogue(ROWS)].map(([key, row]) => [key, { ...row, family: familyForId(row.id) }]),
);
