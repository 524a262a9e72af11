import { extname, join, resolve } from 'node:path';
import { answering, messageOf, refuse } from '../../core/answers.ts';
import { forwardSlashes, withoutExtension } from '../../core/fileNames.ts';
import { isFile } from '../../files/exists.ts';
import { isWithin } from '../../files/isWithin.ts';
import { mediaFile } from '../../files/mediaFile.ts';
import { copyOf, ensureFolder, newFile } from '../../files/wholeFile.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { Character } from '../../project/records.ts';
import type { ExportedCast } from './types.ts';

/** Hands the pictures of the cast to other programs, as copies. */

const FAILURES_TOLD = 12;
const REASON_LENGTH = 120;

const folderName = (name: string): string => name.replace(/[^\p{L}\p{N}_-]+/gu, '_').slice(0, 60) || 'character';
/** As its name is written, as far as every system can hold it. */
const plainFolderName = (name: string): string => name.replace(/[<>:"|?*\\/\p{Cc}]+/gu, '_').slice(0, 40).replace(/[. ]+$/, '').trim() || 'character';

/** Copies a picture, under its own name unless it gets another, and answers why not when that fails. */
async function copyOut(film: string, reference: string, target: string, name = withoutExtension(reference)): Promise<string | undefined> {
  const path = resolve(film, forwardSlashes(reference));
  if (!isWithin(film, path)) return 'lies outside the project';
  if (!(await isFile(path))) return 'no longer exists';
  if (!(await mediaFile(film, path, 'picture'))) return 'is no image';
  try {
    await newFile(target, name, extname(path), copyOf(path));
    return undefined;
  } catch (error) {
    return messageOf(error).slice(0, REASON_LENGTH);
  }
}

async function picturesOf(film: string, charId: string): Promise<{ ok: true; people: Character[] } | { ok: false; error: string }> {
  const { characters } = await loadProject(film);
  const people = charId ? characters.filter(({ id }) => id === charId) : characters;
  if (!people.length) return refuse(charId ? 'There is no such character.' : 'This film has no characters yet.');
  const pictured = people.filter(({ references }) => references.length);
  if (!pictured.length) return refuse('None of those characters have reference images to export.');
  return { ok: true, people: pictured };
}

type Wish = {
  /** Nobody's: the whole cast, with a folder for each. */
  charId?: string;
  /** Everybody gets a folder, also one alone, and the pictures are called after it and counted. */
  isSorted?: boolean;
  /** Where to; it is asked once there is something to copy, and answers nothing when that is called off. */
  whereTo(): Promise<string | null>;
};

export const exportCast = (film: string, { charId = '', isSorted = false, whereTo }: Wish): Promise<ExportedCast> =>
  answering<ExportedCast>(async () => {
    const found = await answering(() => picturesOf(film, charId), 'The project could not be read: ');
    if (!found.ok) return found;
    const target = await whereTo();
    if (!target) return { ok: false, cancelled: true };

    let files = 0;
    const failures: { file: string; why: string }[] = [];
    for (const { name, references } of found.people) {
      const own = (isSorted ? plainFolderName : folderName)(name);
      const folder = isSorted || found.people.length > 1 ? await ensureFolder(join(target, own)) : target;
      for (const [index, file] of references.entries()) {
        const why = await copyOut(film, file, folder, isSorted ? `${own}_${index}` : undefined);
        if (why) failures.push({ file, why });
        else files += 1;
      }
    }
    const told = failures.length ? { failures: failures.slice(0, FAILURES_TOLD) } : {};
    if (!files) return { ...refuse('Not a single image could be copied.'), ...told };
    return { ok: true, targetDir: target, files, characters: found.people.length, names: found.people.map(({ name }) => name), ...told };
  });
