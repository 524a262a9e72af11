import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beginSession, openProjectIn } from '../../app/session.ts';
import { createJobs } from '../../app/jobs/jobs.ts';
import { LOCK_FILE } from '../../app/project/projectFile/lock.ts';
import type { TestStudio } from './studio.ts';

/** Puts a film into the window, without its lock. */
export const showFilm = ({ session }: TestStudio, folder: string, link = 1): void =>
  openProjectIn(session, { folder, jobs: createJobs() }, link);

/** Another copy of the studio takes the film over; answers where its lock lies. */
export async function takeOverFilm(folder: string): Promise<string> {
  const lock = join(folder, LOCK_FILE);
  await writeFile(lock, JSON.stringify({ pid: 1, host: 'another computer', ts: new Date().toISOString() }));
  return lock;
}

/** Signs somebody in and opens a new, empty project folder, which goes with the studio's own. */
export async function openFilm(studio: TestStudio, name = 'film'): Promise<string> {
  const folder = join(studio.userData, '..', name);
  await mkdir(folder);
  if (!studio.session.current) beginSession(studio.session, { id: 1, username: 'ann', role: 'admin', mustChangePw: false });
  showFilm(studio, folder);
  return folder;
}
