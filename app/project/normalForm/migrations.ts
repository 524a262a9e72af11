import type { Dict } from '../../core/values.ts';
import { SCHEMA_VERSION } from '../records.ts';
import { workspace } from './settings.ts';

const stampOnly = (): void => undefined;

/**
 * What brings a file from the version before up to each version. The version rises whenever the
 * stored form gains a field an older reader would drop, so that such a reader refuses the file;
 * most steps therefore have nothing to change. Steps never delete what a user might still need.
 */
const MIGRATIONS: Readonly<Record<number, (project: Dict) => void>> = Object.freeze({
  1: stampOnly,
  2: (project: Dict) => {
    project.workspace ||= workspace(undefined);
  },
  3: stampOnly,
  4: stampOnly,
});

export const versionOf = (project: Dict): number =>
  typeof project.schemaVersion === 'number' ? project.schemaVersion : 0;

export function runMigrations(project: Dict): Dict {
  const version = versionOf(project);
  if (version >= SCHEMA_VERSION) return project;
  // By the table, not by counting up: a version written by hand may lie any distance below.
  if (Number.isInteger(version)) {
    for (const [next, migrate] of Object.entries(MIGRATIONS)) if (Number(next) > version) migrate(project);
  }
  project.schemaVersion = SCHEMA_VERSION;
  return project;
}
