/*
 * Turns a clip order into request fields in two steps: fittingOrder checks it and drops unsuitable
 * pictures, then requestFields renames what is left for the model.
 */
import type { Dict } from '../core/values.ts';
import type { VideoOrder } from './adapters.ts';
import type { VideoModel } from './types.ts';

/** An order with the pictures that its model takes, and no others. Fails when the model can't do without more. */
export function fittingOrder(model: VideoModel, order: VideoOrder): VideoOrder {
  // A text model has nothing but its prompt, so it needs one unless its row says otherwise.
  const { label, mode, lastFrameParam, promptMax, needsPrompt = mode === 't2v', maxRefs = 9 } = model;
  // The pictures are taken out of `words`, so that only the branch for the model's mode can put
  // them back.
  const { firstFrame, lastFrame, referenceImages = [], ...words } = order;
  // Trimmed before the cut, so that leading blanks use up none of the limit; without a `promptMax`
  // nothing is cut.
  const prompt = order.prompt.trim().slice(0, promptMax);
  if (needsPrompt && !prompt) throw new Error(`${label} needs a prompt.`);
  if (mode === 'i2v') {
    if (!firstFrame) throw new Error(`${label} needs a start image.`);
    return { ...words, prompt, firstFrame, ...(lastFrameParam && { lastFrame }) };
  }
  if (mode === 'ref2v') {
    // Empty entries go first and so take no place among the `maxRefs`.
    const references = referenceImages.filter(Boolean).slice(0, maxRefs);
    if (!references.length) throw new Error(`${label} needs at least one reference image.`);
    return { ...words, prompt, referenceImages: references };
  }
  return { ...words, prompt };
}

/** A fitting order in the fields of its model. */
export function requestFields(model: VideoModel, order: VideoOrder): Dict {
  // A field is sent only if the model names or lists it and the order has a value. Sound is the
  // exception: left open, it is sent as true.
  const { imageParam, lastFrameParam, refsParam, durations, resolutions, ratioParam, audioParam } = model;
  const { prompt, firstFrame, lastFrame, referenceImages, duration, resolution, ratio, generateAudio } = order;
  return {
    ...(prompt && { prompt }),
    ...(imageParam && firstFrame && { [imageParam]: firstFrame }),
    ...(lastFrameParam && lastFrame && { [lastFrameParam]: lastFrame }),
    ...(refsParam && referenceImages && { [refsParam]: referenceImages }),
    ...(durations && typeof duration === 'number' && { duration }),
    ...(resolutions && resolution && { resolution }),
    ...(ratioParam && ratio && { [ratioParam]: ratio }),
    ...(audioParam && { [audioParam]: generateAudio !== false }),
  };
}
