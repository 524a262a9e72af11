/*
 * Runs two kinds of clip jobs in the fal queue: one cuts out the subject, the other follows a
 * clicked or painted mask. Each builds its own request body and hands it to `runClip`, which adds
 * the messages and limits, waits in `runInQueue` and reads the addresses from the result.
 */
import { listOrEmpty, readNumber, textOrEmpty, valueAt, type Dict } from '../../core/values.ts';
import { quoted } from '../../net/request.ts';
import type { Run, Web } from '../../net/web.ts';
import { runInQueue } from './queue.ts';

/** Cuts a subject out of a clip, which travels within the request. */

async function runClip(web: Web, apiKey: string, name: string, modelId: string, body: Dict, run: Run) {
  // With `wrongKey` set, the queue reports a 401 as a wrong key; without it, a 401 would fall
  // under the submit message.
  const words = {
    wrongKey: 'Invalid fal key',
    submit: `${name} submit failed`,
    nameless: `${name}: no request_id`,
    poll: `${name} poll failed`,
    failed: `${name} failed`,
    late: `${name} timeout`,
    result: `${name} result failed`,
  };
  // The clip itself is in the body, so sending it gets 180 seconds. That limit is for the sending;
  // `attempts` limits the asking afterwards.
  const result = await runInQueue(web, apiKey, { modelId, body, words, attempts: 300, timeoutMs: 180_000 }, run);
  const url = textOrEmpty(valueAt(result, 'video', 'url'));
  // A finished job without an address is an error here, so callers can rely on a `url` that is not
  // empty.
  if (!url) throw new Error(`${name} completed but no video URL — ${quoted(result, 400)}`);
  return { url, maskUrl: textOrEmpty(valueAt(result, 'mask_video', 'url')) || null };
}

type Matte = { videoDataUrl: string; model?: string; operatingResolution?: string };

/** The subject alone, as a clip with an alpha channel. */
export const matteVideo = (
  web: Web,
  apiKey: string,
  { videoDataUrl, model = 'Matting', operatingResolution = '1024x1024' }: Matte,
  run: Run,
): Promise<{ url: string; maskUrl: string | null }> =>
  runClip(
    web,
    apiKey,
    'fal matte',
    'fal-ai/birefnet/v2/video',
    {
      video_url: videoDataUrl,
      model,
      operating_resolution: operatingResolution,
      refine_foreground: true,
      output_mask: false,
      video_output_type: 'PRORES4444 (.mov)',
      video_quality: 'high',
      video_write_mode: 'balanced',
    },
    run,
  );

/** A point on one frame that belongs to the subject, or does not. */
type Click = { x: number; y: number; label: boolean | number; frameIndex?: number };

/**
 * Rounds to a whole number, 12.6 to 13. What cannot be read as a number becomes 0.
 */
const whole = (value: unknown): number => Math.round(readNumber(value) || 0);

/** The mask of whatever was clicked on, or painted, followed through the clip. */
export async function sam2ClickMatte(
  web: Web,
  apiKey: string,
  { videoDataUrl, prompts, maskUrl }: { videoDataUrl: string; prompts?: readonly Click[]; maskUrl?: string },
  run: Run,
): Promise<{ url: string }> {
  // A label of true or any number but 0 becomes 1, the rest 0. A frame index that is missing or
  // below zero becomes 0, the first frame.
  const clicks = listOrEmpty(prompts as Click[]).map(({ x, y, label, frameIndex }) => ({
    x: whole(x),
    y: whole(y),
    label: label ? 1 : 0,
    frame_index: Math.max(0, whole(frameIndex)),
  }));
  // Without clicks the spread gets 0, and with an empty `maskUrl` an empty text; both add no
  // field, so the request names only what was given.
  const body = {
    video_url: videoDataUrl,
    apply_mask: false,
    ...(clicks.length && { prompts: clicks }),
    ...(maskUrl && { mask_url: maskUrl }),
  };
  const { url } = await runClip(web, apiKey, 'fal sam2', 'fal-ai/sam2/video', body, run);
  return { url };
}
