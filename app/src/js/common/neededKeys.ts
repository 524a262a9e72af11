import type { SettingsSnapshot } from '../../../settings/types.ts';
import { api } from './api.ts';
import { findOperation } from './operations.ts';
import { ask } from './questions.ts';
import { markWantedKey } from './wayBack.ts';

/** The services that users bring keys of their own for, as their cards in the settings are called. */
const SERVICES = {
  anthropic: 'Anthropic', openai: 'OpenAI', atlas: 'Atlas Cloud', fal: 'fal', freepik: 'Freepik', kie: 'kie', elevenlabs: 'ElevenLabs',
} as const;

export type Service = keyof typeof SERVICES;

export function isKeyStored({ apiKeySet, openaiKeySet, elevenlabsKeySet, providers }: SettingsSnapshot, service: Service): boolean {
  const others: Partial<Record<Service, boolean>> = { anthropic: apiKeySet, openai: openaiKeySet, elevenlabs: elevenlabsKeySet };
  return others[service] ?? providers[service] ?? false;
}

type Need = {
  /** One of them is enough. The settings begin with the first. */
  of: readonly Service[];
  about: string;
};

/** What asks an outside service. */
const FEATURES = {
  texts: { of: ['anthropic'], about: 'This is written by Claude' },
  gptTexts: { of: ['openai'], about: 'This is written by ChatGPT' },
  scripts: { of: ['anthropic', 'openai'], about: 'Scripts are read by Claude or ChatGPT' },
  drawings: { of: ['anthropic'], about: 'Drawn pages are read by Claude' },
  sheets: { of: ['anthropic'], about: 'Claude describes each view of a character sheet' },
  angles: { of: ['anthropic'], about: 'Claude plans the angles' },
  stills: { of: ['atlas', 'fal', 'freepik', 'kie'], about: 'Pictures are made by one of these services' },
  clips: { of: ['atlas', 'kie'], about: 'Clips are made by one of these services' },
  matte: { of: ['fal'], about: 'The subject is cut out by fal' },
  merge: { of: ['atlas'], about: 'The clip is made anew by Atlas Cloud' },
  voices: { of: ['elevenlabs'], about: 'Lines are spoken by ElevenLabs' },
} as const satisfies Record<string, Need>;

export type Feature = keyof typeof FEATURES;

type Words = Parameters<typeof ask>[0];

function wordsFor({ of: services, about }: Need): Words {
  const names = new Intl.ListFormat('en', { type: 'disjunction' }).format(services.map((service) => SERVICES[service]));
  return {
    title: `No ${names} API key`,
    message: `${about}, with your own key. You store it once, in Settings → API Keys.`,
    yes: 'Open Settings',
  };
}

/**
 * Whether there is a key for it; without one, the user is led to where it goes. Asked before anything is filled in or
 * agreed to, which would be in vain.
 */
export async function hasKeyFor(feature: Feature, words: Words = wordsFor(FEATURES[feature])): Promise<boolean> {
  const services: readonly Service[] = FEATURES[feature].of;
  const settings = await api.getSettings();
  if (services.some((service) => isKeyStored(settings, service))) return true;
  if (await ask(words)) {
    markWantedKey(services[0]!);
    await findOperation('toSettings')!();
  }
  return false;
}

/** Asks a service when its key is stored, and answers nothing without one: a button can show at once that it works. */
export const withKeyFor = async <T>(feature: Feature, request: () => Promise<T>): Promise<T | undefined> =>
  (await hasKeyFor(feature)) ? request() : undefined;
