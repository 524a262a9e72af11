import { filesToSend, picturesToSend } from '../../../../film/prompts/sending.ts';
import type { Moments } from '../../../../film/prompts/shotReferences.ts';
import type { Project, Shot } from '../../../../project/records.ts';
import { api } from '../../common/api.ts';

/** References whose files are not where the film says. They are not sent, whatever else a dialog would promise. */
const missing = new Set<string>();

export const missingFiles: ReadonlySet<string> = missing;

export const noteMissing = (path: string): void => void missing.add(path);

/** How many pictures there really are to show a model. */
export const usableRefs = (film: Project, shot: Shot, isLastFrame = false, moments?: Moments): number =>
  picturesToSend(film, shot, missing, moments, isLastFrame);

/** Looks for everything that these shots may send along. */
export async function lookForFiles(film: Project, shots: readonly Shot[]): Promise<void> {
  const gone = await api.missingFiles(filesToSend(film, shots)).catch(() => []);
  missing.clear();
  gone.forEach(noteMissing);
}
