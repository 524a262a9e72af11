import { api } from '../../common/api.ts';
import { ask } from '../../common/questions.ts';
import { markWantedKey } from '../../common/wayBack.ts';
import { toSettings } from '../persistence/index.ts';

/** The keys that language models are asked with. */
const KEYS = {
  claude: { id: 'anthropic', isSet: 'apiKeySet', name: 'Anthropic', writer: 'Claude' },
  openai: { id: 'openai', isSet: 'openaiKeySet', name: 'OpenAI', writer: 'ChatGPT' },
} as const;

/** Whether the key for a service is stored; without it, the user is told where it goes. */
export async function hasKey(service: keyof typeof KEYS): Promise<boolean> {
  const { id, isSet, name, writer } = KEYS[service];
  const settings = await api.getSettings();
  if (settings[isSet]) return true;
  const isWanted = await ask({
    title: `No ${name} API key`,
    message: `This is written by ${writer}, with your own ${name} key. You store it once, in Settings → API Keys.`,
    yes: 'Open Settings',
  });
  if (isWanted) {
    markWantedKey(id);
    await toSettings();
  }
  return false;
}

/** Asks a service when its key is stored, and answers nothing without one: a button can show at once that it works. */
export const withKey = async <T>(service: keyof typeof KEYS, request: () => Promise<T>): Promise<T | undefined> =>
  (await hasKey(service)) ? request() : undefined;
