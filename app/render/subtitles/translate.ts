import { callSimple } from '../../llm/claude.ts';
import { MODELS } from '../../llm/claudeModels.ts';
import type { ModelWeb } from '../../llm/types.ts';
import { messageOf } from '../../core/answers.ts';
import { limited } from '../../core/limited.ts';
import type { Cue } from './cues.ts';

/** So many lines a model answers without losing count or running out of room. */
const GROUP = 100;
const AT_ONCE = 4;

const instruction = (language: string): string =>
  `You are a professional subtitle translator. Translate each numbered line into ${language}. Return the SAME numbered list — ` +
  'exactly one translated line per number, in the same order. Output ONLY the numbered translations, no notes, no original text.';

/** What stands behind each number of a list; the last of two with one number counts. */
const numbered = (text: string): Map<number, string> =>
  new Map([...text.matchAll(/^[ \t]*(\d+)[ \t]*[.):](.*)$/gm)].map(([, number, line]) => [Number(number), line!.trim()]));

/**
 * What was translated whole since the studio began. An export may be stopped, or fail, long after its subtitles were paid for,
 * and one film is often exported in several shapes.
 */
const translations = new Map<string, string[]>();

/** The words of each cue in another language; nothing for a line that the model leaves out, or whose group fails: `onFailure` hears why. */
export async function translateSubtitleCues(
  web: ModelWeb,
  apiKey: string,
  cues: readonly Cue[],
  language: string,
  { signal, onFailure }: { signal?: AbortSignal; onFailure?(error: unknown): void } = {},
): Promise<(string | null)[]> {
  const inTurn = limited(AT_ONCE);
  const groups = Array.from({ length: Math.ceil(cues.length / GROUP) }, (_, index) => cues.slice(index * GROUP, (index + 1) * GROUP));
  const translated = groups.map((group) =>
    inTurn(async () => {
      const print = JSON.stringify([language, group.map(({ text }) => text)]);
      const known = translations.get(print);
      if (known) return known;
      const asked = callSimple(web, {
        apiKey,
        model: MODELS['claude-haiku-4'].id,
        systemPrompt: instruction(language),
        userMessage: group.map((cue, index) => `${index + 1}. ${cue.text}`).join('\n'),
        maxTokens: 8000,
        signal,
      });
      const { text } = await asked.catch((error: unknown) => {
        signal?.throwIfAborted();
        console.warn('[subtitles]', messageOf(error));
        onFailure?.(error);
        return { text: '' };
      });
      const lines = numbered(text);
      const words = group.map((_, index) => lines.get(index + 1) || null);
      if (words.every((line) => line !== null)) translations.set(print, words);
      return words;
    }),
  );
  return (await Promise.all(translated)).flat();
}
