import type { Dict } from '../core/values.ts';
import { isFile } from '../files/exists.ts';
import { keepingJob, notBegun } from '../net/orders.ts';
import { imageToBase64DataUrl } from '../net/referenceImage.ts';
import type { Run, Web } from '../net/web.ts';
import { modelDefForKey, providerForModelKey, splitModelKey } from '../providers/index.ts';
import { modelOf } from '../providers/modelChoice.ts';
import { modelTakesRefs } from '../providers/models.ts';
import { sizeFor } from '../providers/sizes.ts';
import { refCapFor } from '../film/prompts/refSlots.ts';
import type { ImageModel } from '../providers/types.ts';
import { describe, refuseNowhere, saveResult, type Place } from './saveResult.ts';

/** Buys a single still and puts it into the film's folder. Which shot it is for, its callers know. */

/** Characters of all references of an order together. */
export const REF_PAYLOAD_BUDGET = 6 * 1024 * 1024;
const RAW_IMAGES = 8;
const FOLDER = 'ai-generated';

type Encoding = { maxDim: number; quality: number };

/** Dear models and those that rework a picture get to see more of it. */
export function refEncodingForModel({ id, mode, requiresReference, cost }: ImageModel): Encoding {
  const isPremium = mode === 'edit' || requiresReference || /ultra/i.test(id) || cost >= 0.08;
  return isPremium ? { maxDim: 1536, quality: 92 } : { maxDim: 1280, quality: 88 };
}

export type StillOrder = Place & {
  apiKey: string;
  modelKey: string;
  /** One that speaks of the references is told how many of them there is room for. */
  prompt: string | ((references: number) => string);
  /** In pixels, or as any model calls it; the nearest that this one knows is ordered. */
  size?: string;
  /** Further fields of the request, as the provider names them. */
  extra?: Dict;
  /** Absolute paths, the most important first. */
  referenceImagePaths?: readonly string[];
  /** Pictures that are prepared already, as data URLs; they go in place of the references. */
  rawImages?: readonly string[];
  refMaxDim?: number;
  refQuality?: number;
};

export type ImageGenResult = {
  relativePath: string;
  absolutePath: string;
  modelUsed: string;
  modelLabel: string;
  /** Addresses of further pictures of the same order, which are not fetched. */
  extraOutputs: string[];
};

async function encodedReferences(model: ImageModel, paths: readonly string[], encoding: Encoding, { signal, onProgress }: Run): Promise<string[]> {
  const wanted = paths.slice(0, refCapFor(model));
  const total = wanted.length;
  const images: string[] = [];
  let size = 0;
  const totalKB = (): number => Math.round(size / 1024);
  onProgress({ phase: 'refs-resizing', total });
  for (const path of wanted) {
    if (!(await isFile(path))) throw new Error(`Reference image not found: ${path}`);
    const image = await imageToBase64DataUrl(path, encoding);
    if (images.length && size + image.length > REF_PAYLOAD_BUDGET) {
      onProgress({ phase: 'refs-budget', kept: images.length, dropped: total - images.length, totalKB: totalKB() });
      break;
    }
    images.push(image);
    size += image.length;
    onProgress({ phase: 'refs-resizing', current: images.length, total });
    if (signal.aborted) throw notBegun();
  }
  onProgress({ phase: 'refs-encoded', count: images.length, totalKB: totalKB() });
  return images;
}

async function imagesOf(order: StillOrder, model: ImageModel, run: Run): Promise<readonly string[]> {
  const { rawImages = [], referenceImagePaths: paths = [] } = order;
  if (rawImages.length) return rawImages.slice(0, RAW_IMAGES);
  if (!paths.length) return [];
  if (!modelTakesRefs(model)) {
    run.onProgress({ phase: 'refs-ignored', count: paths.length, model: model.label });
    return [];
  }
  const { maxDim, quality } = refEncodingForModel(model);
  return encodedReferences(model, paths, { maxDim: order.refMaxDim ?? maxDim, quality: order.refQuality ?? quality }, run);
}

/** Buys one still. Whatever fails after the order was taken, it is never sent again. */
export async function generateAndSave(web: Web, order: StillOrder, run: Run): Promise<ImageGenResult> {
  const { apiKey, modelKey, extra } = order;
  const { signal, onProgress } = run;
  const adapter = providerForModelKey(modelKey);
  const model = modelDefForKey(modelKey);
  if (!adapter || !model) throw new Error(`Unknown model: ${modelKey}`);
  if (!apiKey) throw new Error(`No ${adapter.label} API key set`);
  await refuseNowhere(order, FOLDER);
  if (model.requiresReference && !order.referenceImagePaths?.length && !order.rawImages?.length) {
    throw new Error(`Model "${model.label}" needs at least 1 reference image`);
  }
  if (signal.aborted) throw notBegun();
  const images = await imagesOf(order, model, run);
  const prompt = typeof order.prompt === 'string' ? order.prompt : order.prompt(images.length);
  if (prompt.trim().length < 5) throw new Error('Prompt too short');
  // From here on the provider may bill the picture, also when nobody waits for it any more.
  if (signal.aborted) throw notBegun();

  const { localKey } = splitModelKey(modelKey);
  const offered = modelOf(adapter.listModels(), modelKey);
  const size = offered && order.size ? sizeFor(offered, order.size) : order.size;
  return keepingJob(web, describe(model, order), run, async (run) => {
    const [url, ...extraOutputs] = await adapter.generate(web, apiKey, { localKey, prompt, size, images, extra }, run);
    if (!url) throw new Error('The provider reported success but returned no image — try again or pick another model.');
    onProgress({ phase: 'downloading', url: url.slice(0, 80) });
    const kind = { folder: FOLDER, extension: '.jpg', lost: 'Image was generated but could not be saved to disk' };
    const saved = await saveResult(web, url, order, kind, run);
    return { ...saved, modelUsed: model.id, modelLabel: model.label, extraOutputs };
  });
}
