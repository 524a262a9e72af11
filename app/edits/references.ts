import { hasExtension, IMAGE_EXTS } from '../core/mediaExtensions.ts';
import { isSafeRelPath, type Dict } from '../core/values.ts';
import type { Project } from '../project/records.ts';
import { refuseNamesakes, shotFinder } from '../project/shotNames.ts';
import { namesIn } from './reading.ts';
import type { Refused } from './types.ts';

/** Whether a path, seen from the film's folder, leads to a picture; `mediaFile` knows. */
export type IsPicture = (path: string) => Promise<boolean>;

type Rejected = { path: string; why: string };
type Checked = { path: string; why?: undefined } | Rejected;

const isFileName = (name: string): boolean => name.includes('/') || hasExtension(name, IMAGE_EXTS);

/**
 * The picture in the film that somebody means by a path, or by a shot that shows it. What lies outside is no reference:
 * it would be sent to a provider, whatever it is, and be lost as soon as the film is moved.
 */
export async function pictureCalled(project: Project, named: string, isPicture: IsPicture): Promise<Checked> {
  const written = named.trim().replaceAll('\\', '/');
  const [shot] = isFileName(written) ? [] : shotFinder(project)(written);
  if (shot && !shot.src) return { path: written, why: 'this shot has no image yet that could serve as a reference' };
  const path = shot ? shot.src.trim().replaceAll('\\', '/') : written;
  if (!isSafeRelPath(path)) return { path: written, why: 'lies outside the project folder' };
  return (await isPicture(path)) ? { path } : { path: written, why: 'does not exist, or is no image' };
}

/** What each door does before `set_shot_references`: answers the call with only those paths that are fit for it. */
export async function checkReferences(
  project: Project,
  input: Dict,
  isPicture: IsPicture,
): Promise<{ input: Dict; rejected: Rejected[]; error?: undefined } | Refused> {
  const { reference: _, references: given, ...rest } = input;
  const entries = namesIn(input, 'references', 'reference');
  // An empty list clears them; of a list of blanks nobody knows what it means, and the edit refuses what names nothing.
  if (!entries.length) return { input: Array.isArray(given) && !given.length ? { ...rest, references: [] } : rest, rejected: [] };
  const unclear = refuseNamesakes(project, [input.code, ...entries.filter((entry) => !isFileName(entry))]);
  if (unclear) return { error: unclear };
  const checked = await Promise.all(entries.map((entry) => pictureCalled(project, entry, isPicture)));
  const rejected = checked.filter((entry) => entry.why !== undefined);
  if (rejected.length === checked.length) {
    return {
      error: 'None of these paths can be used. Name them as they lie in the project folder (such as "storyboard/3.png"); list_shot_sketches shows what is there.',
      rejected,
    };
  }
  const references = checked.filter(({ why }) => why === undefined).map(({ path }) => path);
  return { input: { ...rest, references }, rejected };
}
