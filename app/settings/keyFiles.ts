import { adapterIds, keyStorageFile } from '../providers/index.ts';

export const ANTHROPIC_KEY_FILE = 'api-key.bin';
export const OPENAI_KEY_FILE = 'openai-key.bin';

/** The files in the user-data folder that hold a provider's encrypted key. */
export const keyFiles = (): string[] => [
  ANTHROPIC_KEY_FILE,
  OPENAI_KEY_FILE,
  ...[...adapterIds(), 'elevenlabs'].map(keyStorageFile),
];
