import { answering, CANCELLED, type Answer } from '../../../core/answers.ts';
import type { Shot } from '../../../project/records.ts';
import { namedShots } from '../../../render/cutItems.ts';
import { api } from './api.ts';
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

/** The shots whose pictures an export lacks, since their files are not where the film says. */
export async function missingPictures(shots: readonly Shot[]): Promise<string> {
  const gone = new Set(await api.missingFiles(shots.map(({ src }) => src)));
  return namedShots(shots.filter(({ src }) => gone.has(src)));
}

/** Whoever has waited for an export may look elsewhere when it comes. */
const WARNING_MS = 60_000;

export async function tellMissing(shots: readonly Shot[]): Promise<void> {
  const missing = await missingPictures(shots);
  if (missing) toast(`⚠ These pictures are missing in it, since their files are not where the film says: ${missing}`, WARNING_MS);
}

export const tellSaved = (kind: Kind, path: string, more = ''): void => toast(`✓ ${kind} SAVED — ${path}${more}`, READING_MS);
