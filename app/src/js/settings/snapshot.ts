/*
 * Keeps the settings last read: readSettings fetches them anew each time, while storedSettings
 * fetches only if none are held yet.
 */
import type { SettingsSnapshot } from '../../../settings/types.ts';
import { api } from '../common/api.ts';

/** The settings as they are stored now. */
let stored: SettingsSnapshot | undefined;

export async function readSettings(): Promise<SettingsSnapshot> {
  stored = await api.getSettings();
  return stored;
}

export const storedSettings = async (): Promise<SettingsSnapshot> => stored ?? readSettings();
