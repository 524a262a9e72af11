/*
 * Turns an order for a clip into one kie task. The order is first fitted to the model, its
 * pictures are then exchanged for addresses, and only after that are the request fields built and
 * handed to runTask. A failed upload ends the order before a task is created.
 */
import { messageOf } from '../../core/answers.ts';
import type { Generate } from '../../net/web.ts';
import type { VideoOrder } from '../adapters.ts';
import { fittingOrder, requestFields } from '../clipOrder.ts';
import { modelOf } from '../modelOf.ts';
import { identity } from './identity.ts';
import { runTask, uploadReference } from './tasks.ts';
import { VIDEO_MODELS, type KieVideoModel } from './videoModels.ts';

/** Models spell their resolutions differently, and refuse a ratio that they don't know. */
function inWordsOf({ resolutions = [], ratios = [], defaultRatio }: KieVideoModel, { resolution, ratio }: VideoOrder) {
  // Case is ignored and the model's spelling is sent: "720P" finds a listed "720p". An unlisted
  // resolution passes unchanged, an unlisted ratio becomes the default, and a missing ratio stays
  // missing.
  const known = resolutions.find((listed) => listed.toLowerCase() === resolution?.toLowerCase());
  return { resolution: known ?? resolution, ratio: ratio && !ratios.includes(ratio) ? defaultRatio : ratio };
}

export const generateClip: Generate<VideoOrder> = async (web, apiKey, order, run) => {
  const model = modelOf(VIDEO_MODELS, order.localKey);
  // The pictures are taken out of `words`, so that their raw form cannot slip into the request
  // below.
  const { firstFrame, lastFrame, referenceImages, ...words } = fittingOrder(model, order);

  const upload = async (picture: string, index: number, what: string): Promise<string> => {
    try {
      return await uploadReference(web, apiKey, picture, index, run.signal);
    } catch (error) {
      // Cancelling is not an upload failure, so its error goes on unwrapped.
      if (run.signal.aborted) throw error;
      // Without a picture the clip would show something else, and the prompt counts the references.
      throw new Error(
        `${identity.label}: ${what} could not be uploaded to kie — clip aborted (kie video needs a public URL, not base64). ` +
          `kie said: ${messageOf(error)}`,
        { cause: error },
      );
    }
  };
  const pictures: Partial<VideoOrder> = {};
  if (firstFrame) {
    run.onProgress({ phase: 'uploading-refs', count: 1 });
    pictures.firstFrame = await upload(firstFrame, 0, 'the start frame');
    // The end frame is uploaded only along with a start frame.
    if (lastFrame) pictures.lastFrame = await upload(lastFrame, 1, 'the end frame');
  }
  if (referenceImages) {
    const { length: count } = referenceImages;
    run.onProgress({ phase: 'uploading-refs', count });
    const addresses: string[] = [];
    for (const [index, reference] of referenceImages.entries()) {
      addresses.push(await upload(reference, index, `reference image ${index + 1} of ${count}`));
    }
    pictures.referenceImages = addresses;
  }

  const input = requestFields(model, { ...words, ...inWordsOf(model, words), ...pictures });
  // These models expect a list even for a single start frame. The assertion relies on their entry
  // naming an imageParam.
  if (model.imageIsArray) input[model.imageParam!] = [pictures.firstFrame];
  // Done after the fields are built, so 5 is sent as "5".
  if (typeof input.duration === 'number' && model.durationAsString) input.duration = String(input.duration);
  return runTask(web, apiKey, { name: `${identity.label} video`, model: model.id, input, result: 'an output', attempts: 450 }, run);
};
