import { answering, type Refusal } from '../../../core/answers.ts';
import type { FilmEnd } from '../../../render/types.ts';
import { api } from './api.ts';
import { toast } from './toast.ts';

/** A film goes on being rendered when its page is left. Whichever page is there when it ends tells about it. */

const READING_MS = 12_000;

let awaited = 0;

/** For the page that asks for a film, and tells itself how it came out. */
export async function awaitFilm<Answer extends object>(work: () => Promise<Answer>): Promise<Answer | Refusal> {
  awaited += 1;
  const answer = await answering<Answer | Refusal>(work);
  awaited -= 1;
  return answer;
}

function wordsOn(end: FilmEnd): string {
  if (end.ok) return [`✓ FILM FINISHED\n${end.outPath}`, ...end.notices].join('\n');
  return end.cancelled ? '■ EXPORT STOPPED' : `EXPORT ERROR: ${end.error}`;
}

api.onFinalCutEnd((end) => {
  // Without a reason nobody wanted the film after all.
  if (!awaited && (end.ok || end.error)) toast(wordsOn(end), READING_MS);
});
