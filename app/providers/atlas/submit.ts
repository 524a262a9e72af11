/*
 * Orders one picture from words alone and hands back the job's id without waiting, so the caller
 * has to ask for the result.
 */
import type { Services } from '../../core/services.ts';
import { textOrEmpty, valueAt } from '../../core/values.ts';
import { httpRequest, quoted } from '../../net/request.ts';

type Job = { modelId: string; prompt: string; size: string };

/** Starts one job and answers its id. It is never sent twice: the first may already be billed. */
export async function submit({ atlas }: Services, apiKey: string, { modelId, prompt, size }: Job): Promise<string> {
  const { statusCode, body } = await httpRequest(
    { method: 'POST', url: `${atlas}/api/v1/model/generateImage`, headers: { Authorization: `Bearer ${apiKey}` } },
    { model: modelId, prompt, output_format: 'jpeg', enable_base64_output: false, size },
  );
  // An answer other than 200 throws before any id is looked for.
  if (statusCode !== 200) throw new Error(`Atlas Submit failed: HTTP ${statusCode} — ${quoted(body, 300)}`);
  // The id is read only from within `data`; an answer without one throws, with its body quoted.
  const requestId = textOrEmpty(valueAt(body, 'data', 'id'));
  if (!requestId) throw new Error(`Atlas Submit: no request ID in response — ${quoted(body, 300)}`);
  return requestId;
}
