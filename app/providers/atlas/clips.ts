/** Buys work on finished media: a clip changed by words, a portrait that speaks. */
import { asText, textOrEmpty, valueAt } from '../../core/values.ts';
import { refusedOrder } from '../../net/orders.ts';
import { httpRequest, quoted } from '../../net/request.ts';
import type { Generate, Run, Web } from '../../net/web.ts';
import { modelOf } from '../modelOf.ts';
import { LIPSYNC_MODELS, VIDEO_EDIT_MODELS } from './clipModels.ts';
import { buyClip } from './generateClip.ts';
import { authorised } from './jobs.ts';

const ADDRESSES = [['url'], ['download_url'], ['data', 'url'], ['data', 'download_url']];

/** Lays a file down at the service, which takes clips and sounds by their address only; it is gone again soon. */
export async function uploadMedia(web: Web, apiKey: string, file: File, { signal }: Pick<Run, 'signal'>): Promise<string> {
  const form = new FormData();
  form.append('file', file);
  const { statusCode, body } = await httpRequest(
    {
      method: 'POST',
      url: `${web.services.atlas}/api/v1/model/uploadMedia`,
      headers: authorised(apiKey),
      timeoutMs: 180_000,
      timeoutText: 'uploadMedia timeout after 180s',
      signal,
    },
    form,
  );
  if (statusCode !== 200) throw refusedOrder(`uploadMedia failed: HTTP ${statusCode} — ${quoted(body, 300)}`, statusCode);
  const address = ADDRESSES.map((place) => textOrEmpty(valueAt(body, ...place))).find(Boolean);
  if (!address) throw new Error(`uploadMedia: no url in response — ${quoted(body, 300)}`);
  return address;
}

type VideoEditOrder = {
  localKey: string;
  prompt: string;
  /** The address of the clip to change. */
  videoSource: string;
  /** Data URLs. */
  referenceImages?: readonly string[];
  resolution?: string;
};

export const videoEdit: Generate<VideoEditOrder> = async (web, apiKey, { localKey, prompt, videoSource, referenceImages = [], resolution }, run) => {
  const { id, label, videoParam, refsParam, maxRefs, resolutions, extra } = modelOf(VIDEO_EDIT_MODELS, localKey);
  if (!prompt.trim()) throw new Error(`${label} needs a prompt describing the edit.`);
  if (!videoSource) throw new Error(`${label} needs a source video.`);
  const references = referenceImages.filter(Boolean).slice(0, maxRefs);
  const body = {
    model: id,
    prompt: prompt.slice(0, 4000),
    [videoParam]: videoSource,
    ...(references.length && { [refsParam]: references }),
    ...(resolutions && resolution && { resolution }),
    ...extra,
  };
  return buyClip(web, apiKey, 'Video-edit', body, run);
};

type LipsyncOrder = {
  localKey: string;
  /** Addresses of the portrait and of the voice. */
  image: string;
  audio: string;
  resolution?: string;
  prompt?: string;
};

export const lipsync: Generate<LipsyncOrder> = async (web, apiKey, { localKey, image, audio, resolution, prompt }, run) => {
  const { id, imageParam, audioParam, resolutions } = modelOf(LIPSYNC_MODELS, localKey);
  const words = asText(prompt).trim().slice(0, 1000);
  const body = {
    model: id,
    [imageParam]: image,
    [audioParam]: audio,
    ...(resolutions && resolution && { resolution }),
    ...(words && { prompt: words }),
  };
  return buyClip(web, apiKey, 'Lip-sync', body, run);
};
