import { isUtf8, transcode } from 'node:buffer';
import { hash } from 'node:crypto';
import { setImmediate as otherRequests } from 'node:timers/promises';
import { messageOf } from '../../core/answers.ts';
import { isId } from '../../core/ids.ts';
import { isDict, listOrEmpty, valueAt, type Dict } from '../../core/values.ts';
import { normalizing, runMigrations, versionOf } from '../normalForm/index.ts';
import { SCHEMA_VERSION, type Project } from '../records.ts';
import { inSlices } from './inSlices.ts';

/** Between the bytes of a project file and the project in memory. */

const NEWER = 'NEWER_FORMAT';

export const isNewerFormat = (error: unknown): boolean => (error as NodeJS.ErrnoException).code === NEWER;

/** Tells contents apart; the revision a page hands back with its save. */
export const digestOf = (content: Uint8Array): string => hash('sha1', content);

/** The text of a long film comes several times faster by way of the form that it has in memory. */
const decoded = (content: Buffer): string =>
  content.length && isUtf8(content) ? transcode(content, 'utf8', 'utf16le').toString('utf16le') : content.toString('utf8');

export const textOf = (content: Buffer): string => decoded(content).replace(/^\uFEFF/, '');

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    const message = `Project file is corrupted and no valid backup was found (${messageOf(error)}).`;
    throw new Error(message, { cause: error });
  }
}

function hasAllIds(film: Dict): boolean {
  const within = (records: unknown[], key: string): unknown[] => records.flatMap((record) => listOrEmpty(valueAt(record, key)));
  const acts = listOrEmpty(film.acts);
  const layers = within(acts, 'layers');
  const named = (records: unknown): unknown[] => listOrEmpty(records as unknown[]).map((record) => (isDict(record) ? record.id : record));
  return (
    isId(film.id) &&
    [...acts, ...layers, ...within(layers, 'shots')].every((record) => isId(valueAt(record, 'id'))) &&
    // A bare name in place of a record is its id from then on; a bare picture has none.
    named(film.locations).every(isId) &&
    named(film.characters).every(Boolean) &&
    listOrEmpty(film.moodBoard).every((item) => valueAt(item, 'id'))
  );
}

/** Films with ids that were made while they were read: the next reading makes others. */
export const newlyNamed = new WeakSet<Project>();

/** The project in a file's content, in order for this build, or an error that tells the user why not. */
export async function projectIn(content: Buffer): Promise<Project> {
  // Each of these steps takes a long film tens of milliseconds.
  const text = textOf(content);
  await otherRequests();
  const data = parsed(text);
  if (!isDict(data)) throw new Error('Project file is not a valid project object and no valid backup was found.');
  if (versionOf(data) > SCHEMA_VERSION) {
    const message =
      `This project was made with a newer version of ZEMRO (project format ${versionOf(data)}, this build reads ` +
      `${SCHEMA_VERSION}). Update ZEMRO to open it — opening it here would delete the newer parts of your edit.`;
    throw Object.assign(new Error(message), { code: NEWER });
  }
  await otherRequests();
  const film = runMigrations(data);
  const isWhole = hasAllIds(film);
  const project = await inSlices(normalizing(film));
  if (!isWhole) newlyNamed.add(project);
  return project;
}
