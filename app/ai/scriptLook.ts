/*
 * Asks Claude for one paragraph describing a film's look, drawn from its script, and returns it
 * with its estimated cost. It makes at most one callSimple request, then tidies the spacing of the
 * reply. A skipped script, an empty reply and a failed call all give undefined, so the caller has
 * a single case to handle and must be able to go on without a look.
 */
import { impliesLook } from '../film/looks/filmLook.ts';
import { callSimple } from '../llm/claude.ts';
import { MODELS } from '../llm/claudeModels.ts';
import { estimateCost } from '../llm/costs.ts';
import type { ModelWeb } from '../llm/types.ts';

/**
 * In characters. A longer script is not refused: its beginning is read and the rest left out.
 */
const LONGEST_SCRIPT = 120_000;
const WRITER = MODELS['claude-sonnet-4-6'];

/**
 * The NEGATIVE line stands here twice, as the rule and in the example. Keep both the same, or the
 * model is shown two versions of a line it must copy exactly.
 */
const INSTRUCTION = `You read a film script and write the LOOK of the film: one paragraph that an AI image generator receives with EVERY shot.

Output RULES — obey exactly:
- PLAIN TEXT, one paragraph of 35 to 60 words, then the NEGATIVE line. No markdown, no headings, no preamble.
- English, even when the script is in another language.
- Cover, in this order: the medium with a realism anchor; a real camera with lens, stop and depth of field; the colour grade and palette; the quality of light with weather and time of day; era and place; surface texture and film-stock character.
- NO framing and NO camera position: never close-up, wide, angle, "we see", "in frame", "in the background" or "seen from". One such word overrides the framing written for each shot.
- NO plot, NO character names, NO action, NO emotion words about people.
- Derive everything from what the script establishes. Where it says nothing, choose something concrete and ordinary that fits its genre.
- End with exactly this line:
NEGATIVE: no glow, no bloom, no lens flare, no oversaturation, no CGI or plastic skin, no deformed anatomy, no extra limbs or teeth, no cartoon or stylised look, no text, no watermark

Example of the exact expected shape:
Live-action 35mm feature film, photographed for real. ARRI ALEXA Mini, 40mm spherical lens at T2.8, shallow depth of field. Muted teal and tobacco grade, soft blacks. Overcast late-afternoon daylight with thin drizzle. Present-day northern harbour town. Wet asphalt, salt-worn paint, fine organic grain.
NEGATIVE: no glow, no bloom, no lens flare, no oversaturation, no CGI or plastic skin, no deformed anatomy, no extra limbs or teeth, no cartoon or stylised look, no text, no watermark`;

/** The look of a film as its script implies it, for a film that has none. An import never fails for want of it. */
export async function deriveScriptLook(
  web: ModelWeb,
  order: { apiKey: string; scriptText: string; signal?: AbortSignal },
): Promise<{ look: string; cost: number } | undefined> {
  const script = order.scriptText.trim();
  // Without a key, or when impliesLook turns the script down, no call is made and nothing is
  // logged.
  if (!order.apiKey || !impliesLook(script)) return undefined;
  try {
    const { text, usage } = await callSimple(web, {
      apiKey: order.apiKey,
      model: WRITER.id,
      maxTokens: 320,
      systemPrompt: INSTRUCTION,
      userMessage: `SCRIPT:\n\n${script.slice(0, LONGEST_SCRIPT)}\n\nWrite the visual look paragraph:`,
      signal: order.signal,
    });
    // Blank lines shrink to one line break, which keeps the NEGATIVE line on a line of its own:
    // "Grey  sky.", a blank line and "NEGATIVE: no glow" become two adjacent lines, with one space
    // in "Grey sky."
    const look = text.replace(/[ \t]+/g, ' ').replace(/\n{2,}/g, '\n').trim();
    return look ? { look, cost: estimateCost(usage, WRITER).total } : undefined;
  } catch (error) {
    // The error goes no further than this warning, so an import carries on.
    console.warn('[script] no look was read from it:', error);
    return undefined;
  }
}
