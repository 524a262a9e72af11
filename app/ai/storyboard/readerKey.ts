import { loadApiKey, loadOpenaiKey } from '../../settings/keyVault.ts';
import type { Machine } from '../../studio.ts';
import { isForOpenai } from './index.ts';

/** The key for the service whose model reads a script; empty when there is none. */
export const readerKey = (machine: Machine, model: string): string => (isForOpenai(model) ? loadOpenaiKey(machine) : loadApiKey(machine));
