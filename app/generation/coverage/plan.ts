import { callSimple } from '../../llm/claude.ts';
import { MODELS } from '../../llm/claudeModels.ts';
import { jsonWithin } from '../../llm/modelJson.ts';
import { asText, isDict, listOrEmpty, oneLine, valueAt, type Dict } from '../../core/values.ts';
import { smallJpeg } from '../../files/smallJpeg.ts';
import type { Web } from '../../net/web.ts';
import type { Shot } from '../../project/records.ts';

/** Another view of a shot's moment: what its picture shows, and its name. */
export type Angle = { angle: string; desc: string; finished?: Finished };
/** Its picture, and what the budget has to count for it. */
export type Finished = { src: string; label: string; cost: number };
export type CoveragePlan = {
  angles: Angle[];
  /** The spoken line in one part for the shot itself and one for each angle. */
  voParts: string[];
};

const instruction = (count: number): string =>
  [
    oneLine(`You are a film editor adding COVERAGE to a single shot. The image is one moment in a scene. Propose ${count} ALTERNATE
      camera angles of the SAME moment: same subject, same location, same wardrobe, same lighting; only the camera position or the
      framing changes (reverse angle, over-the-shoulder, close-up, wider, low or high angle, insert or detail). Return strict JSON only.`),
    `Shape of the reply: {"voParts": [${count + 1} texts], "angles": [{"angle": "MASTER|CU|OTS|REVERSE|WIDE|INSERT|POV", ` +
      '"desc": "image prompt: SAME scene as the reference, ONLY the new camera angle/framing; invent NO new content"}]}',
    oneLine(`Rules: "angles" has exactly ${count} entries. "voParts" has exactly ${count + 1} texts that, joined with a blank,
      reproduce the shot's spoken line in order and word for word, split at natural clause or comma breaks so that the narration flows
      across the cuts. When the line is empty or very short, give ${count + 1} empty texts.`),
    'Reply with ONLY the JSON.',
  ].join('\n');

export const readPlan = (plan: Dict): CoveragePlan => ({
  angles: listOrEmpty(plan.angles)
    .filter(isDict)
    .map((entry, index) => ({
      angle: asText(valueAt(entry, 'angle')).trim().toUpperCase().slice(0, 12) || `ANGLE${index + 2}`,
      desc: asText(valueAt(entry, 'desc')).trim(),
    })),
  voParts: listOrEmpty(plan.voParts).map((part) => asText(part)),
});

/** Has a model look at a shot's still and plan other angles of it. */
export async function planCoverage(
  web: Web,
  { apiKey, shot, still, count, signal }: { apiKey: string; shot: Shot; still: Buffer; count: number; signal: AbortSignal },
): Promise<CoveragePlan> {
  const text = [
    `Shot code: ${shot.code}`,
    `Description: ${shot.desc}`,
    `Spoken line (vo): ${shot.vo.trim() || '(none)'}`,
    `Produce ${count} alternate angles + the VO split.`,
  ].join('\n');
  const source = { type: 'base64', media_type: 'image/jpeg', data: still.toString('base64') };
  const answer = await callSimple(web, {
    apiKey,
    model: MODELS['claude-sonnet-4-6'].id,
    systemPrompt: instruction(count),
    userMessage: [{ type: 'image', source }, { type: 'text', text }],
    maxTokens: 1200,
    signal,
  });
  const plan = jsonWithin(answer.text);
  if (!isDict(plan)) throw new Error('the answer of the model could not be read');
  const { angles, voParts } = readPlan(plan);
  return { angles: angles.slice(0, count), voParts };
}

/** A still as the model gets to see it, and its shape, which its other angles share. */
export async function stillForPlan(path: string): Promise<{ jpeg: Buffer; shape: string }> {
  const jpeg = await smallJpeg(path, 1024, 82);
  const { default: sharp } = await import('sharp');
  const { width, height } = await sharp(jpeg).metadata();
  return { jpeg, shape: `${width}x${height}` };
}
