/*
 * Turns a description of a directing style into a JSON preset with one Claude call, and returns it
 * with its token usage and estimated cost. Key and description are checked before the call. The
 * reply must contain a JSON object; otherwise an error is thrown whose wording depends on why the
 * model stopped.
 */
import { isDict, oneLine, type Dict } from '../core/values.ts';
import { createMessage, textOf } from '../llm/claude.ts';
import { claudeModel, roomToThink } from '../llm/claudeModels.ts';
import { estimateCost } from '../llm/costs.ts';
import { jsonWithin, withoutFence } from '../llm/modelJson.ts';
import type { CostEstimate, ModelWeb, TokenUsage } from '../llm/types.ts';

/**
 * The block from WICHTIG on is meant to reappear word for word inside the generated systemPrompt,
 * while the last line speaks to this call. Shot types or layers changed here reach only presets
 * generated afterwards.
 */
const SYSTEM = `Du erstellst System-Prompts für KI-Director-Personas für eine Storyboard-App.
Output: JSON mit { "name": "...", "description": "...", "color": "#hex", "systemPrompt": "..." }
Der systemPrompt muss:
- Den Director-Stil definieren (Vorbilder, visuelles Vokabular, typische Shots)
- Regel-Set festlegen (Pacing, Layer-Nutzung, Kamera-Bewegung)
- Mit dieser Schema-Instruktion enden (kopiere EXAKT, nicht ändern):

WICHTIG — OUTPUT-FORMAT:
Antworte AUSSCHLIESSLICH mit validem JSON im Schema zolt-project.json (acts/layers/shots).
Shot-Typen: main, glitch, helmetcam, flash.
Layer-Nutzung: A=Hauptschnitt, B=Secondary/POV, C=Flashbacks, D=Inserts.
Status: missing.
KEIN MARKDOWN, NUR JSON.

NUR JSON ZURÜCK, keine Erklärungen.`;

type PresetOrder = { apiKey: string; model?: string; styleDescription: string; signal?: AbortSignal };

/** Writes a director style from a description of it; whoever stores it looks at what it holds. */
export async function generateDirectorPrompt(
  web: ModelWeb,
  { apiKey, model: key, styleDescription, signal }: PresetOrder,
): Promise<{ preset: Dict; usage: TokenUsage; estimatedCost: CostEstimate }> {
  if (!apiKey) throw new Error('No API key set.');
  if (!styleDescription) throw new Error('Stil-Beschreibung fehlt.');
  // One model record supplies the request's id, the cost estimate and the label in the error, so
  // the three cannot disagree.
  const model = claudeModel(key, 'claude-sonnet-4-6');
  const content = `Erstelle einen Director-Preset für diesen Stil:\n\n${styleDescription}`;
  const request = { model: model.id, max_tokens: roomToThink(model.id, 3000), system: SYSTEM, messages: [{ role: 'user', content }] };
  const message = await createMessage(web, apiKey, request, signal);
  const text = textOf(message);
  const preset = jsonWithin(text);
  // The stop reason is consulted only when no object was found, so a reply that hit the limit
  // after a complete object still counts.
  if (!isDict(preset)) {
    if (message.stop_reason === 'max_tokens') {
      throw new Error(`The director preset was cut off at the length limit (${model.label}). Please try again or pick a larger model.`);
    }
    throw new Error(
      'The AI response for the director preset was not valid JSON. Please try again. ' +
        `(stop: ${message.stop_reason ?? '?'}, starts with: ${oneLine(withoutFence(text).slice(0, 80))})`,
    );
  }
  return { preset, usage: message.usage, estimatedCost: estimateCost(message.usage, model) };
}
