import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { isDict, textOrEmpty } from '../core/values.ts';
import { atomicWriteSync } from '../files/atomicWrite.ts';
import { BUILTIN_PRESETS, builtinPreset } from '../film/directorPrompts/index.ts';
import type { DirectorPreset, DirectorPresetDraft } from '../film/directorPrompts/presetTypes.ts';

/**
 * The user’s own director styles, one file each, shared by every film on the machine. The caller names the folder; the
 * stand-alone server has none and sees the built-in styles only.
 */

/** An id is a file name, and two spellings of it would be one file on some disks. */
const ID = /^[a-z0-9_-]+$/;
const ID_LENGTH = 60;
const ENDING = '.json';
const DEFAULT_COLOR = '#888888';

const fileOf = (folder: string, id: string): string => join(folder, id + ENDING);

function readPreset(folder: string, id: string): DirectorPreset | undefined {
  try {
    const stored: unknown = JSON.parse(readFileSync(fileOf(folder, id), 'utf8'));
    if (!isDict(stored)) return undefined;
    return {
      id,
      name: textOrEmpty(stored.name) || id,
      description: textOrEmpty(stored.description),
      color: textOrEmpty(stored.color) || DEFAULT_COLOR,
      systemPrompt: textOrEmpty(stored.systemPrompt),
      custom: true,
    };
  } catch {
    // One broken file must not take the other styles away.
    return undefined;
  }
}

export function listCustomPrompts(folder: string | null): DirectorPreset[] {
  if (!folder) return [];
  mkdirSync(folder, { recursive: true });
  return readdirSync(folder)
    .filter((name) => name.endsWith(ENDING))
    .map((name) => name.slice(0, -ENDING.length))
    .filter((id) => ID.test(id))
    .flatMap((id) => readPreset(folder, id) ?? []);
}

export const getAllPresets = (folder: string | null): DirectorPreset[] => [
  ...Object.entries(BUILTIN_PRESETS).map(([id, preset]) => ({ id, ...preset, custom: false })),
  ...listCustomPrompts(folder),
];

export function getPreset(folder: string | null, id: string): DirectorPreset | undefined {
  const builtin = builtinPreset(id);
  if (builtin) return { id, ...builtin, custom: false };
  return folder && ID.test(id) ? readPreset(folder, id) : undefined;
}

/** Writes a style under an id the caller has worked out, over whatever has it. */
export function saveCustomPrompt(folder: string, id: string, draft: DirectorPresetDraft): string {
  if (!ID.test(id)) throw new Error(`A style cannot be stored as "${id}".`);
  const { name, description, color, systemPrompt } = draft;
  mkdirSync(folder, { recursive: true });
  const stored = { name, description: description || '', color: color || DEFAULT_COLOR, systemPrompt };
  atomicWriteSync(fileOf(folder, id), JSON.stringify(stored, null, 2));
  return id;
}

/** False for a built-in style; true otherwise, also when there was nothing to delete. */
export function deleteCustomPrompt(folder: string, id: string): boolean {
  if (builtinPreset(id)) return false;
  if (ID.test(id)) rmSync(fileOf(folder, id), { force: true });
  return true;
}

const idFrom = (text: string): string => text.toLowerCase().replace(/[^a-z0-9_-]/g, '-').slice(0, ID_LENGTH);

/** The id for a new style: that of the style it replaces by having its name, else one that no file has yet. */
function idForNew(folder: string, name: string): string {
  const namesake = listCustomPrompts(folder).find((preset) => preset.name.trim() === name && !builtinPreset(preset.id));
  if (namesake) return namesake.id;
  const wanted = idFrom(name);
  let id = wanted;
  for (let number = 2; existsSync(fileOf(folder, id)); number++) {
    const ending = `-${number}`;
    id = wanted.slice(0, ID_LENGTH - ending.length) + ending;
  }
  return id;
}

/**
 * Saves a style from its editor and answers its id. An edit passes the id it has; a new style passes none and replaces
 * the one of the same name, while another name that spells the same id gets a number.
 */
export function savePreset(folder: string, givenId: string, draft: DirectorPresetDraft): string {
  const name = textOrEmpty(draft.name).trim();
  const wanted = idFrom(givenId || name);
  if (wanted === '') throw new Error('That name produces no usable id — give it a name with letters or digits.');
  const builtin = builtinPreset(wanted);
  if (builtin) {
    throw new Error(
      `There is already a built-in style called "${builtin.name}". ` +
        'Give yours a different name — a style cannot replace a built-in one.',
    );
  }
  return saveCustomPrompt(folder, givenId ? wanted : idForNew(folder, name), draft);
}
