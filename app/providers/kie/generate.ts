/*
 * Turns an order for a still into one kie task. The model's entry decides which fields are sent
 * and under which names. References are uploaded first, because the task carries only their
 * addresses, and runTask then creates the task and waits for its images.
 */
import type { Generate } from '../../net/web.ts';
import { modelOf } from '../modelOf.ts';
import type { ImageOrder } from '../adapters.ts';
import { identity } from './identity.ts';
import { MODELS, type KieModel } from './imageModels.ts';
import { runTask, uploadReference } from './tasks.ts';

/** The aspect ratio and the resolution to ask for; a value outside the model's list would be refused without a reason. */
function splitSize(requested: string | undefined, { sizes, defaultSize }: KieModel) {
  // With a default of "16:9|2K", an unlisted "16:9|8K" becomes aspect "16:9" and resolution "2K".
  const size = sizes.find(({ v }) => v === requested)?.v ?? defaultSize;
  const [aspect, resolution] = size.split('|');
  return { aspect, resolution };
}

export const generate: Generate<ImageOrder> = async (web, apiKey, { localKey, prompt, size, images = [], extra }, run) => {
  const { label } = identity;
  const model = modelOf(MODELS, localKey);
  const { refsParam, maxRefs = 0, resParam = 'resolution', outputFormat } = model;
  // Surplus images are dropped from the end: of 12 given to a model with maxRefs 10, the first 10
  // go. A model with a field but no limit takes one.
  const references = refsParam ? images.slice(0, Math.max(1, maxRefs)) : [];
  if (model.requiresReference && !references.length) {
    throw new Error(`${label} model "${model.label}" needs at least one reference image`);
  }

  const addresses: string[] = [];
  if (references.length) run.onProgress({ phase: 'uploading-refs', count: references.length });
  // Uploaded one after another, so that each address keeps the place of its picture.
  for (const [index, reference] of references.entries()) {
    const address = await uploadReference(web, apiKey, reference, index, run.signal).catch((error: unknown) => {
      // A cancelled run keeps its own error instead of being reported as a failed upload.
      if (run.signal.aborted) throw error;
      throw new Error(
        `${label}: reference image ${index + 1} of ${references.length} could not be uploaded — generation aborted so the reference ` +
          'order cannot silently shift (which would make the model use the wrong image as the layout/identity anchor)',
        { cause: error },
      );
    });
    addresses.push(address);
  }

  const { aspect, resolution } = splitSize(size, model);
  // Fields in `extra` come last and replace those of the same name.
  const input = {
    prompt: prompt.slice(0, 10_000),
    aspect_ratio: aspect,
    ...(!model.noResolution && { [resParam]: resolution }),
    ...(outputFormat && { output_format: outputFormat }),
    ...(refsParam && addresses.length && { [refsParam]: addresses }),
    ...extra,
  };
  return runTask(web, apiKey, { name: label, model: model.id, input, result: 'an image' }, run);
};
