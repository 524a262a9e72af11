import type { Dict } from '../../core/values.ts';
import type { Generate } from '../../net/web.ts';
import { modelOf } from '../modelOf.ts';
import { nearestShape, resolveSizeForId } from '../sizes.ts';
import type { ImageOrder } from '../adapters.ts';
import { MODELS } from './imageModels.ts';
import { acceptedJob, jobResults, postForms } from './jobs.ts';

/** How often a job is asked about, every two seconds: given up on, a slow one would still be paid for. */
export function pollBudgetForId(modelId: string): number {
  if (/gpt-image|ultra|grok/i.test(modelId)) return 360;
  return /nano-banana|imagen/i.test(modelId) ? 240 : 120;
}

type Narrow = (body: Dict, images: readonly string[]) => Dict;

const without =
  (...fields: string[]): Narrow =>
  (body) =>
    Object.fromEntries(Object.entries(body).filter(([name]) => !fields.includes(name)));

const GPT_SIZES = ['1024x1024', '1024x1536', '1536x1024'];

/** The one of the three sizes that is shaped most like the wanted one. */
const gptSize: Narrow = (body) => ({ ...body, size: nearestShape(GPT_SIZES, String(body.size)) });

/** The model itself takes one picture; its sibling does the same with several. */
const editing: Narrow = (body, images) =>
  images.length > 1
    ? { ...body, model: MODELS.get('seedream-v5-edit-sequential')!.id }
    : { ...without('images')(body, images), image: images[0] };

const LONGEST_PROMPT = 4000;
const SHAPES = ['21:9', '16:9', '4:3', '1:1', '3:4', '9:16'];
const WITHOUT_SIZE = ['seedream-v5-edit', 'seedream-v5-edit-sequential'];

/** A model that takes no size gives its picture the shape of the first one that it is shown, unless the words name another. */
function inWords(localKey: string, prompt: string, size: string): string {
  const shape = WITHOUT_SIZE.includes(localKey) ? `. The aspect ratio of the picture is ${nearestShape(SHAPES, size)}` : '';
  const said = prompt.slice(0, LONGEST_PROMPT - shape.length);
  return shape ? said.replace(/[.\s]+$/, '') + shape : said;
}

/** What the service documents where a model takes less than the others, the fullest form first. */
const DOCUMENTED: ReadonlyMap<string, readonly Narrow[]> = new Map<string, readonly Narrow[]>([
  ['flux-dev', [without('output_format')]],
  ['flux-schnell', [without('output_format')]],
  ['qwen-image-edit-plus', [without('output_format')]],
  ['grok-imagine', [without('output_format')]],
  ['imagen4', [without('output_format', 'resolution')]],
  ['imagen4-ultra', [without('output_format', 'resolution')]],
  ['gpt-image-2', [gptSize]],
  ['gpt-image-2-edit', [gptSize]],
  ['nano-banana-pro-edit-ultra', [(body) => ({ ...body, output_format: 'jpg' })]],
  ['seedream-v5-edit', [editing, (body, images) => without('size')(editing(body, images), images)]],
  ['seedream-v5-edit-sequential', [without('size')]],
]);

export const generate: Generate<ImageOrder> = async (web, apiKey, { localKey, prompt, size, images = [], extra }, run) => {
  const { id: model } = modelOf(MODELS, localKey);
  const { cfg, value } = resolveSizeForId(model, size);
  const body: Dict = {
    model,
    prompt: inWords(localKey, prompt, value),
    output_format: 'jpeg',
    enable_base64_output: false,
    ...extra,
    ...(images.length && { images }),
    ...(cfg.mode === 'aspect' ? { aspect_ratio: value, resolution: cfg.res } : { size: value }),
  };
  const others = (DOCUMENTED.get(localKey) ?? []).map((narrow) => narrow(body, images));
  const answer = await postForms(web, apiKey, 'generateImage', [body, ...others], run);
  const id = acceptedJob(answer, 'Atlas Submit failed', 'Atlas Submit: no request ID in response');
  run.onProgress({ phase: 'submitted', requestId: id });
  return jobResults(
    web,
    apiKey,
    {
      id,
      label: 'Atlas Poll',
      failed: 'Atlas generation failed',
      empty: 'Atlas completed but no usable image in response — body:',
      late: (seconds) => `Atlas poll timeout — ${seconds}s without completion`,
      attempts: pollBudgetForId(model),
      first: 'result',
    },
    run,
  );
};
