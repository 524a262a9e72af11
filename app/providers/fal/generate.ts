/*
 * Makes pictures through the fal queue and answers their addresses. `generate` looks up the model,
 * builds a body from the fields that its endpoint accepts, and lets `runInQueue` buy the result.
 * The size and reference helpers hide how the endpoints differ, guided by the flags in the model
 * table.
 */
import { listOrEmpty, textOrEmpty, valueAt, type Dict } from '../../core/values.ts';
import { jobFailed } from '../../net/poll.ts';
import { quoted } from '../../net/request.ts';
import type { Generate } from '../../net/web.ts';
import type { ImageOrder } from '../adapters.ts';
import { modelOf } from '../modelOf.ts';
import { nearestShape, SIZE_CONFIGS } from '../sizes.ts';
import { MODELS, type FalModel } from './imageModels.ts';
import { runInQueue } from './queue.ts';

/**
 * There is no `wrongKey` here, so a 401 is told with the submit message and its HTTP status.
 */
const WORDS = {
  submit: 'fal Submit failed',
  nameless: 'fal Submit: no request_id in response',
  poll: 'fal Poll failed',
  failed: 'fal generation failed',
  late: 'fal poll timeout',
  result: 'fal Result failed',
};

type Pixels = { width: number; height: number };

/**
 * Reads '1024x768' or '1024*768' as 1024 by 768. A ratio such as '16:9', or no size, gives
 * undefined.
 */
function pixelsOf(size = ''): Pixels | undefined {
  const [, width, height] = /^(\d+)\s*[*x]\s*(\d+)$/i.exec(size) ?? [];
  return width && height ? { width: Number(width), height: Number(height) } : undefined;
}

const { list, def } = SIZE_CONFIGS.flux;
/**
 * Computed once on loading. The default of the flux sizes must therefore be written in pixels, or
 * there is nothing to fall back on.
 */
const USUAL = pixelsOf(def)!;

/** For models that take no pixels. */
const ASPECTS = ['3:1', '2:1', '16:9', '3:2', '1:1', '2:3', '9:16', '1:2', '1:3'];

/**
 * A pixel size must be in the flux list, otherwise the usual one is sent. For a ratio, any size
 * that reads as pixels will do, and the default stands in for others. A model with `noSize` but no
 * `sizeParam`, such as `uni-1-edit`, gets no size field.
 */
const sizeFields = ({ noSize, sizeParam }: FalModel, size?: string): Dict => {
  if (!noSize) return { image_size: pixelsOf(list.find(({ v }) => v === size)?.v) ?? USUAL };
  return sizeParam ? { [sizeParam]: nearestShape(ASPECTS, pixelsOf(size) ? size! : def) } : {};
};

/**
 * With three images, `uni-1-edit` gets the first as `image_url` and the other two as
 * `reference_image_urls`, while `uni-1` gets all three in the list. A model with neither field
 * ignores them, unless it requires a reference.
 */
function referenceFields({ label, requiresReference, maxRefs = 1, imageParam, refsParam }: FalModel, images: readonly string[]): Dict {
  const used = images.slice(0, maxRefs);
  if (!used.length) return {};
  if (!imageParam) {
    if (refsParam) return { [refsParam]: used };
    if (requiresReference) throw new Error(`fal model "${label}" is reference-only but no image field is configured`);
    return {};
  }
  const [first, ...others] = used;
  return { [imageParam]: first, ...(refsParam && others.length && { [refsParam]: others }) };
}

export const generate: Generate<ImageOrder> = async (web, apiKey, { localKey, prompt, size, images = [], extra }, run) => {
  const model = modelOf(MODELS, localKey);
  // Later fields win: `extra` may replace the prompt and the format, but not the image count, size
  // or references that are set after it.
  const body = {
    prompt: prompt.slice(0, 4000),
    ...(!model.noFormat && { output_format: 'jpeg' }),
    ...extra,
    ...(!model.noNumImages && { num_images: 1 }),
    ...sizeFields(model, size),
    ...referenceFields(model, images),
  };
  const result = await runInQueue(web, apiKey, { modelId: model.id, body, words: WORDS }, run);
  const flagged = listOrEmpty(valueAt(result, 'has_nsfw_concepts') as unknown[]);
  const addresses = listOrEmpty(valueAt(result, 'images') as unknown[]).map((image) => textOrEmpty(valueAt(image, 'url')));
  // Flags and pictures match by position, so empty addresses are dropped only here. Dropping them
  // earlier would shift the flags onto the wrong pictures.
  const good = addresses.filter((address, index) => address && flagged[index] !== true);
  if (good.length) return good;
  // Such a picture arrives as a success, but black.
  if (flagged.includes(true)) throw jobFailed('fal: the picture was flagged by the content filter (NSFW) and came back black');
  throw new Error(`fal completed but no image URLs — body: ${quoted(result, 400)}`);
};
