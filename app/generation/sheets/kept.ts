import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { withoutExtension } from '../../core/fileNames.ts';
import { isDict, nonEmptyTexts, textOrEmpty } from '../../core/values.ts';
import { atomicWrite } from '../../files/atomicWrite.ts';
import { isReallyWithin } from '../../files/isWithin.ts';
import { readRegular } from '../../files/regularFile.ts';
import type { KeptSheet } from './types.ts';

/**
 * A finished sheet is paid for, and whoever ordered it may be gone, or the film refuse to be saved. Until somebody of
 * the cast has it, a note beside its pictures tells what belongs together.
 */

export const FOLDER = 'ai-generated';

const NOTE = /^charsheet-[a-z0-9-]+\.json$/;

/** The note of the sheet that a picture belongs to; nothing for other pictures. */
const noteOf = (path: string): string | undefined => /^ai-generated\/(charsheet-[a-z0-9-]+)_[^/]+$/.exec(path)?.[1];

const notesOf = (references: unknown): string[] => [...new Set(nonEmptyTexts(references).flatMap((path) => noteOf(path) ?? []))];

/** Sheets that still get further views. Nobody can have them yet, but a power cut must not lose what is done. */
const unfinished = new Set<string>();

export async function keepSheet(film: string, { name, description, references }: KeptSheet, isFinished: boolean): Promise<void> {
  const [note] = notesOf(references);
  if (!note) return;
  unfinished.add(note);
  try {
    const words = JSON.stringify({ name, description, references } satisfies KeptSheet, null, 2);
    await atomicWrite(join(film, FOLDER, `${note}.json`), words);
  } finally {
    if (isFinished) unfinished.delete(note);
  }
}

function read(note: string): KeptSheet[] {
  try {
    const sheet: unknown = JSON.parse(note);
    if (!isDict(sheet)) return [];
    return [{ name: textOrEmpty(sheet.name), description: textOrEmpty(sheet.description), references: nonEmptyTexts(sheet.references) }];
  } catch {
    return [];
  }
}

export async function keptSheets(film: string): Promise<KeptSheet[]> {
  const files = await readdir(join(film, FOLDER)).catch(() => []);
  const names = files.filter((name) => NOTE.test(name) && !unfinished.has(withoutExtension(name)));
  const notes = await Promise.all(names.map((name) => readRegular(join(film, FOLDER, name)).then(String, () => '')));
  return notes.flatMap(read);
}

/** Called once somebody has these pictures, or nobody wants them; the pictures stay where they are. */
export async function forgetSheets(film: string, references: unknown): Promise<void> {
  for (const path of notesOf(references).map((note) => join(film, FOLDER, `${note}.json`))) {
    // Where a link leads out of the film, the notes there may be those of another.
    if (await isReallyWithin(film, path).catch(() => false)) await rm(path, { force: true });
  }
}
