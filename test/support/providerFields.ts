/*
 * Compares the fields of an order with what the chosen model takes, and lists each mismatch as a
 * field with the words for what was wanted. Small functions build the checks, which stay silent on
 * a right value and otherwise return a phrase. The tables give each model its checks by field
 * name, plus the fields it can't do without, and one function looks a model up and runs them.
 * Nothing here changes after loading, but the constants build on one another, so a shared set of
 * fields must stand above the tables that spread it.
 */
import { asText, type Dict } from '../../app/core/values.ts';

/** What each model of each provider takes, and refuses an order without or beside. */

/** What a value should have been, or nothing when it is right. */
type Check = (value: unknown) => string | undefined;

/**
 * `needs` asks only for presence, and `fields` judges the value. A needed field must therefore
 * stand in both, or an order that brings it is told that it is not taken.
 */
type Model = { needs?: readonly string[]; fields: Readonly<Record<string, Check>> };

/**
 * The phrase is the complaint itself, so it must not be empty: an empty one would count as no
 * complaint when the results are filtered.
 */
const check = (wanted: string, isRight: (value: unknown) => boolean): Check => (value) => (isRight(value) ? undefined : wanted);
const text = check('text', (value) => typeof value === 'string');
/**
 * Blanks alone don't count, so '  ' is refused here while `text` lets even '' pass.
 */
const words = check('non-empty text', (value) => typeof value === 'string' && value.trim() !== '');
const flag = check('true or false', (value) => typeof value === 'boolean');
/**
 * Compares without conversion: the text '5' is not the number 5, and '720P' is not '720p'. The
 * case in the tables therefore matters.
 */
const oneOf = (...values: unknown[]): Check => check(`one of ${values.join(', ')}`, (value) => values.includes(value));
/**
 * Both ends belong to the range and fractions pass, so from(4, 15) takes 4, 7.5 and 15. Numbers in
 * text are refused, and so is NaN, which fails both comparisons.
 */
const from = (least: number, most: number): Check => check(`a number from ${least} to ${most}`, (value) => typeof value === 'number' && value >= least && value <= most);
/**
 * '1024*1024' passes and '1024x1024' doesn't. Models that want the form with an x list their sizes
 * in `GPT_SIZE` instead.
 */
const size = check('"w*h"', (value) => /^\d+\*\d+$/.test(asText(value)));
/**
 * Looks only at the scheme, which is enough to turn away data URLs and local paths.
 */
const address = check('a public address', (value) => /^https?:/.test(asText(value)));
const picture = check('an address or a data URL of a picture', (value) => /^(https?:|data:image\/(jpeg|png|webp);base64,)/.test(asText(value)));
/**
 * The length is judged before the entries: with listOf(picture, 1, 9) an empty list answers '1 to
 * 9 entries', as does a value that is no list.
 */
const listOf = (each: Check, least: number, most: number): Check => (value) => {
  if (!Array.isArray(value) || value.length < least || value.length > most) return `${least} to ${most} entries`;
  // Gives the first complaint of an entry without its position, in the same words as for a single
  // value. A list with nothing wrong ends in undefined, like any other check.
  return value.map(each).find(Boolean);
};

const PROMPTED = { needs: ['prompt'] };
const STILL = { prompt: words, enable_base64_output: flag };
/**
 * 'jpg' is refused here; a model that spells it so has its own `output_format`.
 */
const FORMAT = { output_format: oneOf('jpeg', 'png') };
const GPT_SIZE = { size: oneOf('1024x1024', '1024x1536', '1536x1024') };
/**
 * The variants for text, image and references share these fields and differ only in what they
 * need, so a picture sent to the text variant is not reported. The resolutions are the one part
 * that varies: '1080p' passes for `SEEDANCE`, and `SEEDANCE_FAST` answers 'one of 480p, 720p'.
 */
const seedance = (...resolutions: string[]) => ({
  prompt: text, duration: from(4, 15), resolution: oneOf(...resolutions), ratio: oneOf('adaptive', '16:9', '9:16', '1:1', '4:3', '3:4', '21:9'),
  generate_audio: flag, image: picture, last_image: picture, reference_images: listOf(picture, 1, 9),
});
const SEEDANCE = seedance('480p', '720p', '1080p', '1080p-SR');
const SEEDANCE_FAST = seedance('480p', '720p');
/**
 * The duration is a choice and not a range: 7 is refused although it lies between 5 and 10.
 */
const KLING = { prompt: text, duration: oneOf(5, 10), cfg_scale: from(0, 1), sound: flag };
const VEO = { prompt: text, duration: oneOf(4, 6, 8), resolution: oneOf('720p', '1080p'), aspect_ratio: oneOf('16:9', '9:16'), generate_audio: flag };
const MINIMAX = { prompt: words, duration: from(5, 15), resolution: oneOf('2K'), ratio: text };
const HAILUO = { prompt: text, enable_prompt_expansion: flag };

/**
 * Keys must match the model name of the order exactly, since a misspelt one turns checking off for
 * that model. In each entry a field written after a spread replaces the one of the same name from
 * the shared set.
 */
const ATLAS: Readonly<Record<string, Model>> = {
  'bytedance/seedream-v5.0-lite': { ...PROMPTED, fields: { ...STILL, ...FORMAT, size } },
  'bytedance/seedream-v4.5': { ...PROMPTED, fields: { ...STILL, ...FORMAT, size } },
  'bytedance/seedream-v5.0-lite/sequential': { ...PROMPTED, fields: { ...STILL, ...FORMAT, size, max_images: from(1, 15) } },
  'bytedance/seedream-v5.0-lite/edit': { needs: ['prompt', 'image'], fields: { ...STILL, ...FORMAT, image: picture } },
  'bytedance/seedream-v5.0-lite/edit-sequential': { needs: ['prompt', 'images'], fields: { ...STILL, ...FORMAT, images: listOf(picture, 1, 14), max_images: from(1, 15) } },
  'google/nano-banana-pro/text-to-image': { ...PROMPTED, fields: { ...STILL, ...FORMAT, aspect_ratio: text, resolution: oneOf('1k', '2k', '4k') } },
  'google/nano-banana-pro/text-to-image-ultra': { ...PROMPTED, fields: { ...STILL, ...FORMAT, aspect_ratio: text, resolution: oneOf('2k', '4k') } },
  'google/nano-banana-pro/edit-ultra': {
    needs: ['prompt', 'images'],
    fields: { ...STILL, output_format: oneOf('jpg', 'png'), images: listOf(picture, 1, 10), aspect_ratio: text, resolution: oneOf('4k', '8k') },
  },
  'google/imagen4': { ...PROMPTED, fields: { ...STILL, aspect_ratio: text, num_images: from(1, 8) } },
  'google/imagen4-ultra': { ...PROMPTED, fields: { ...STILL, aspect_ratio: text, num_images: from(1, 8) } },
  'xai/grok-imagine-image-quality/text-to-image': { ...PROMPTED, fields: { ...STILL, aspect_ratio: text, resolution: oneOf('1k', '2k'), num_images: from(1, 8) } },
  'black-forest-labs/flux-dev': { ...PROMPTED, fields: { ...STILL, size } },
  'black-forest-labs/flux-schnell': { ...PROMPTED, fields: { ...STILL, size } },
  'alibaba/qwen-image/edit-plus-20251215': { needs: ['prompt', 'images'], fields: { ...STILL, images: listOf(picture, 1, 3), size } },
  'openai/gpt-image-2/text-to-image': { ...PROMPTED, fields: { ...STILL, ...FORMAT, ...GPT_SIZE, quality: text } },
  'openai/gpt-image-2/edit': { needs: ['prompt', 'images'], fields: { ...STILL, ...FORMAT, ...GPT_SIZE, images: listOf(picture, 1, 10), input_fidelity: text } },

  'bytedance/seedance-2.0/text-to-video': { ...PROMPTED, fields: SEEDANCE },
  'bytedance/seedance-2.0/image-to-video': { needs: ['image'], fields: SEEDANCE },
  'bytedance/seedance-2.0/reference-to-video': { needs: ['reference_images'], fields: SEEDANCE },
  'bytedance/seedance-2.0-fast/text-to-video': { ...PROMPTED, fields: SEEDANCE_FAST },
  'bytedance/seedance-2.0-fast/image-to-video': { needs: ['image'], fields: SEEDANCE_FAST },
  'kwaivgi/kling-v2.6-pro/image-to-video': { needs: ['image'], fields: { ...KLING, image: picture } },
  'kwaivgi/kling-v2.6-pro/text-to-video': { needs: ['prompt', 'aspect_ratio'], fields: { ...KLING, aspect_ratio: oneOf('16:9', '9:16', '1:1') } },
  'google/veo3.1/text-to-video': { ...PROMPTED, fields: VEO },
  'google/veo3.1/image-to-video': { needs: ['image'], fields: { ...VEO, image: picture } },
  'minimax/h3/text-to-video': { ...PROMPTED, fields: MINIMAX },
  'minimax/h3/image-to-video': { needs: ['prompt', 'image'], fields: { ...MINIMAX, image: picture, end_image: picture } },
  'minimax/hailuo-2.3/i2v-pro': { needs: ['image'], fields: { ...HAILUO, image: picture } },
  'minimax/hailuo-2.3/t2v-pro': { ...PROMPTED, fields: HAILUO },
  'google/gemini-omni-flash/video-edit': {
    needs: ['video', 'prompt'],
    fields: { prompt: words, video: address, images: listOf(picture, 1, 5), resolution: oneOf('720p'), thinking_level: oneOf('default', 'high', 'low') },
  },
  'kwaivgi/kling-video-o3-std/video-edit': { needs: ['video'], fields: { prompt: words, video: address, images: listOf(picture, 1, 4), keep_original_sound: flag } },
  'alibaba/wan-2.7/video-edit': {
    needs: ['video'],
    fields: { prompt: words, video: address, images: listOf(picture, 1, 9), resolution: oneOf('720P', '1080P'), ratio: text, duration: from(1, 15) },
  },
  'atlascloud/infinitetalk': { needs: ['image', 'audio'], fields: { image: address, audio: address, prompt: text, resolution: oneOf('480p', '720p') } },
};

/**
 * Null and undefined become an empty object first, since taking them apart would throw; they then
 * fail as having no width. The numbers themselves are not limited.
 */
const pixels = check('{width, height}', (value) => {
  const { width, height } = (value ?? {}) as Dict;
  return typeof width === 'number' && typeof height === 'number';
});
const FLUX: Model = { ...PROMPTED, fields: { prompt: words, image_size: pixels, num_images: from(1, 4), ...FORMAT } };
/**
 * Up to 9 references here, while the edit variant below takes 8 beside its `image_url`.
 */
const UNI: Model = { ...PROMPTED, fields: { prompt: words, aspect_ratio: text, reference_image_urls: listOf(picture, 1, 9), ...FORMAT } };

/**
 * `video_url` is checked as plain text, so it need not begin with http. The entries of `prompts`
 * may be anything, as their check never complains; only their number, 1 to 99, counts.
 */
const FAL: Readonly<Record<string, Model>> = {
  'fal-ai/flux/schnell': FLUX,
  'fal-ai/flux/dev': FLUX,
  'fal-ai/flux-pro/v1.1': FLUX,
  'fal-ai/recraft/v3/text-to-image': { ...PROMPTED, fields: { prompt: words, image_size: pixels } },
  'luma/agent/uni-1/v1/text-to-image': UNI,
  'luma/agent/uni-1/v1/max': UNI,
  'luma/agent/uni-1/v1/edit': { needs: ['prompt', 'image_url'], fields: { prompt: words, image_url: picture, reference_image_urls: listOf(picture, 1, 8) } },
  'fal-ai/birefnet/v2/video': {
    needs: ['video_url'],
    fields: {
      video_url: text, model: text, operating_resolution: text, refine_foreground: flag, output_mask: flag,
      video_output_type: oneOf('PRORES4444 (.mov)'), video_quality: text, video_write_mode: text,
    },
  },
  'fal-ai/sam2/video': { needs: ['video_url'], fields: { video_url: text, apply_mask: flag, mask_url: text, prompts: listOf(() => undefined, 1, 99) } },
};

/**
 * Ratios go by name with this provider, so '16:9' is refused.
 */
const FREEPIK_RATIO = { aspect_ratio: oneOf('widescreen_16_9', 'classic_4_3', 'square_1_1', 'traditional_3_4', 'social_story_9_16') };
const FREEPIK: Readonly<Record<string, Model>> = {
  mystic: { ...PROMPTED, fields: { prompt: words, ...FREEPIK_RATIO, resolution: oneOf('2k', '4k') } },
  'text-to-image/flux-dev': { ...PROMPTED, fields: { prompt: words, ...FREEPIK_RATIO } },
};

/** Of its other models nobody knows the fields. */
const BANANA: Model = { ...PROMPTED, fields: { prompt: words, image_input: listOf(address, 0, 14), aspect_ratio: text, resolution: oneOf('1K', '2K', '4K'), output_format: oneOf('png', 'jpg') } };
/**
 * Has no `needs`, so even an order without fields passes. Pictures must be addresses here, and a
 * data URL that `picture` would accept is reported. Only the longest duration differs: 20 seconds
 * pass with a limit of 30 and fail with 15.
 */
const kieSeedance = (longest: number): Model => ({
  fields: {
    prompt: text, first_frame_url: address, last_frame_url: address, reference_image_urls: listOf(address, 1, 9),
    generate_audio: flag, resolution: text, aspect_ratio: text, duration: from(4, longest),
  },
});
const KIE: Readonly<Record<string, Model>> = {
  'nano-banana-2': BANANA,
  'nano-banana-pro': BANANA,
  'bytedance/seedance-2': kieSeedance(15),
  'bytedance/seedance-2-fast': kieSeedance(15),
  'bytedance/seedance-2-5': kieSeedance(30),
};

/**
 * The keys are the provider names that callers pass to `wrongFields`; a table left out here is
 * never consulted.
 */
const MODELS: Readonly<Record<string, Readonly<Record<string, Model>>>> = { atlas: ATLAS, fal: FAL, freepik: FREEPIK, kie: KIE };

export type WrongField = { field: string; wanted: string };

/** What is wrong with the fields of an order; nothing where a model is unknown. */
export function wrongFields(provider: string, model: string, input: Dict): WrongField[] {
  // An unknown provider gives undefined here instead of throwing, and so ends like an unknown
  // model.
  const known = MODELS[provider]?.[model];
  // Callers can't tell this empty list from that of a right order.
  if (!known) return [];
  // Null, '' and false count as present and are left to the check of the field.
  const missing = (known.needs ?? []).filter((field) => input[field] === undefined).map((field) => ({ field, wanted: 'required' }));
  // Goes over the keys the order has, so an optional field must be left out altogether: a key
  // holding undefined is still checked, and `text` would report it.
  const wrong = Object.entries(input).flatMap(([field, value]) => {
    // A field the model doesn't list is an error whatever its value, which catches misspelt names
    // and fields meant for another model.
    const wanted = known.fields[field] ? known.fields[field](value) : 'not taken';
    return wanted ? { field, wanted } : [];
  });
  // Missing fields come first, then the others in the order's own sequence. For
  // 'kwaivgi/kling-v2.6-pro/text-to-video' with a prompt and duration 7, the result is
  // `aspect_ratio` 'required', then `duration` 'one of 5, 10'.
  return [...missing, ...wrong];
}
