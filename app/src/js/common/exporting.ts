import { answering, CANCELLED, type Answer } from '../../../core/answers.ts';
import { toast } from './toast.ts';

/** How a page asks for a file to be saved, and tells where it went. */

export type Kind = 'JSON' | 'PDF' | 'XML';

const READING_MS = 6000;

/** What the main process answers; nothing after a failure, which the user has been told of by then. */
export async function asked<T extends object>(kind: Kind, ask: () => Promise<Answer<T>>): Promise<T | undefined> {
  const answer = await answering<Answer<T>>(ask);
  if (answer.ok) return answer;
  if (answer.error !== CANCELLED) toast(`${kind} ERROR: ${answer.error || 'No response'}`);
  return undefined;
}

export const tellSaved = (kind: Kind, path: string, more = ''): void => toast(`✓ ${kind} SAVED — ${path}${more}`, READING_MS);
