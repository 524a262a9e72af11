import { isAbsolute, join, resolve } from 'node:path';
import { asText, valueAt } from '../../core/values.ts';
import { isFile, isFolder } from '../../files/exists.ts';
import { isReallyWithin } from '../../files/isWithin.ts';
import type { FileKind } from '../../platform/dialogs/dialogs.ts';
import type { Studio } from '../../studio.ts';
import { blocksOf, isFromUser } from '../loop/history.ts';
import type { Turn } from '../types.ts';

/**
 * Which files outside the film the assistant may open. A film from somebody else can put words into its mouth, and what
 * it opens is sent to a service; so a path counts only where the user has named or picked it.
 */

/** What may stand before a path and behind it, so that it is no part of a longer one. */
const BEFORE = /(^|[\s"'`“„‘‚»«([<=:])$/;
const AFTER = /^\/?($|[\s"'`”“’‘«»)\]>,;!?]|[.:](\s|$))/;
/** A path with spaces in it goes on behind them: "/films/My" is a part of "/films/My film/key.txt". */
const GOES_ON = /^[^\S\n][^\n"'`”“’‘«»]*/;
const isRestOfPath = (word: string): boolean => /^(?!\w+:|~)[^/]+\//.test(word);

/** Whether a text holds a path whole. People write it with either slash, in quotes, or from their home folder. */
export function namesPath(text: string, path: string, home: string): boolean {
  const [said, wanted] = [text, path].map((words) => words.replaceAll('\\', '/').replace(/(?<=^|[\s"'`“„(])~(?=\/)/g, () => home.replaceAll('\\', '/'))) as [string, string];
  // "Act 1 / act 2" names no folder.
  const isNamed = /[^/]/.test(wanted);
  for (let at = said.indexOf(wanted); isNamed && at >= 0; at = said.indexOf(wanted, at + 1)) {
    const rest = said.slice(at + wanted.length);
    const isWhole = BEFORE.test(said.slice(Math.max(0, at - 1), at)) && AFTER.test(rest);
    if (isWhole && !GOES_ON.exec(rest)?.[0].split(/\s+/).some(isRestOfPath)) return true;
  }
  return false;
}

/** Where a path leads that a model names: seen from the film, or from the user's home folder. */
function leadsTo({ ctx: { folder } }: Turn, named: unknown, home: string): string {
  const path = asText(named).trim();
  if (/^~[\\/]/.test(path)) return join(home, path.slice(2));
  return path && (folder || isAbsolute(path)) ? resolve(folder, path) : '';
}

async function mayOpen({ ctx: { folder }, conversation: { messages, picked } }: Turn, path: string, home: string): Promise<boolean> {
  if (picked.has(path) || (folder && (await isReallyWithin(folder, path).catch(() => false)))) return true;
  const said = messages.filter(isFromUser).flatMap(blocksOf).map((block) => asText(valueAt(block, 'text')));
  return said.some((text) => namesPath(text, path, home));
}

type Asking = Pick<Studio, 'platform'>;
type Ask = { title: string; kinds: readonly FileKind[] };

/** The file that a call names, when the assistant may open it; else the one that its user picks. */
export async function fileFor(turn: Turn, { platform: { dialogs, folders } }: Asking, named: unknown, ask: Ask): Promise<string | undefined> {
  const path = leadsTo(turn, named, folders.home);
  if (path && (await isFile(path)) && (await mayOpen(turn, path, folders.home))) return path;
  const [picked] = await dialogs.openFiles(ask);
  if (picked) turn.conversation.picked.add(picked);
  return picked;
}

/** The folder that a call names, when the assistant may look into it. */
export async function folderNamed(turn: Turn, { platform: { folders } }: Asking, named: unknown): Promise<string | undefined> {
  const path = leadsTo(turn, named, folders.home);
  return path && (await isFolder(path)) && (await mayOpen(turn, path, folders.home)) ? path : undefined;
}

/** The same, or the one that its user picks. */
export async function folderFor(turn: Turn, studio: Asking, named: unknown, title: string): Promise<string | undefined> {
  const path = await folderNamed(turn, studio, named);
  if (path) return path;
  const picked = await studio.platform.dialogs.openFolder({ title });
  if (picked) turn.conversation.picked.add(picked);
  return picked ?? undefined;
}
