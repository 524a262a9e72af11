/*
 * Splits a data URL into media type and data and sends both to Claude in one user message, the
 * picture ahead of the question. A missing key or malformed picture throws directly, not as a
 * rejected promise, since the function is not async.
 */
import { callSimple } from './claude.ts';
import { claudeModel } from './claudeModels.ts';
import type { ModelWeb, TokenUsage } from './types.ts';

export type PictureOrder = {
  apiKey: string;
  /** A key of Claude's catalogue; any other asks the balanced one. */
  model?: string;
  imageDataUrl: string;
  signal?: AbortSignal;
};

/**
 * The reader only names the asking part in the error about a bad picture.
 */
type Question = { reader: string; systemPrompt: string; text: string; maxTokens: number };

/**
 * "data:image/png;base64,AAAA" gives "image/png" and "AAAA". Empty data, line breaks or a further
 * parameter before "base64" do not match.
 */
const PICTURE = /^data:(image\/[a-z0-9.+-]+);base64,([a-z0-9+/=]+)$/i;

/** Shows Claude one picture with a short question about it. */
export function askAboutPicture(
  web: ModelWeb,
  { apiKey, model, imageDataUrl, signal }: PictureOrder,
  { reader, systemPrompt, text, maxTokens }: Question,
): Promise<{ text: string; usage: TokenUsage; isCutOff: boolean }> {
  if (!apiKey) throw new Error('No API key set.');
  const [, type, data] = PICTURE.exec(imageDataUrl) ?? [];
  if (!data) throw new Error(`${reader}: invalid image data URL`);
  const source = { type: 'base64', media_type: type, data };
  const userMessage = [{ type: 'image', source }, { type: 'text', text }];
  return callSimple(web, { apiKey, model: claudeModel(model, 'claude-sonnet-4-6').id, systemPrompt, userMessage, maxTokens, signal });
}
