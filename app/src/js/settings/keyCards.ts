import type { KeyTest } from '../../../providers/types.ts';
import type { SavedKey } from '../../../settings/types.ts';
import { api } from '../common/api.ts';
import type { Service } from '../common/neededKeys.ts';

/** One outside service whose key the user may bring. */
export type KeyCard = {
  id: Service;
  title: string;
  /** What the key is for. */
  about: string;
  /** Where the service hands out its keys. */
  page: string;
  /** How its keys look. */
  hint: string;
  words: string;
  /** An empty key clears the stored one. */
  store(key: string): Promise<SavedKey>;
  test(): Promise<KeyTest>;
};

const provider = (id: Service): Pick<KeyCard, 'id' | 'store' | 'test'> => ({
  id,
  store: (key) => api.saveProviderKey(id, key),
  test: () => api.testProviderKey(id),
});

export const KEY_CARDS: readonly KeyCard[] = [
  {
    id: 'anthropic',
    title: 'Anthropic (Claude)',
    about: 'Used for AI script analysis and director-prompt generation.',
    page: 'https://console.anthropic.com/settings/keys',
    hint: 'sk-ant-…',
    words: 'anthropic claude opus sonnet api key script',
    store: (key) => api.saveApiKey(key),
    test: () => api.testApiKey(),
  },
  {
    id: 'openai',
    title: 'OpenAI (ChatGPT)',
    about: 'Optional: breaks scripts down in place of Claude.',
    page: 'https://platform.openai.com/api-keys',
    hint: 'sk-…',
    words: 'openai chatgpt gpt-6.1 gpt-4o gpt-4.1 gpt api key script alternative',
    store: (key) => api.saveOpenaiKey(key),
    test: () => api.testOpenaiKey(),
  },
  {
    ...provider('atlas'),
    title: 'Atlas Cloud (Image Generation)',
    about:
      'One key for a whole catalogue of image models (Seedream, FLUX, Imagen, Nano Banana, GPT Image 2, Grok). ' +
      'The same key makes Seedance 2.0 clips and edits videos.',
    page: 'https://www.atlascloud.ai',
    hint: 'atlas-…',
    words: 'atlas cloud image generation seedream flux imagen nano banana gpt grok',
  },
  {
    ...provider('fal'),
    title: 'fal.ai (Image Generation)',
    about:
      'Optional: FLUX (Schnell, Dev, 1.1 Pro) and Recraft V3 with your own key. The models show in the image generator once it is saved. ' +
      'The same key cuts people out of footage (AI matte).',
    page: 'https://fal.ai/dashboard/keys',
    hint: 'fal.ai key',
    words: 'fal fal.ai image generation flux schnell dev pro recraft bring your own key provider',
  },
  {
    ...provider('freepik'),
    title: 'Freepik (Image Generation)',
    about: 'Optional: Mystic and FLUX with your own key. The models show in the image generator once it is saved.',
    page: 'https://www.freepik.com/api',
    hint: 'FPSX…',
    words: 'freepik magnific image generation mystic flux bring your own key provider',
  },
  {
    ...provider('kie'),
    title: 'kie.ai (Image Generation)',
    about:
      'Optional: one key for Nano Banana Pro, Nano Banana 2, GPT Image 2 and Z-Image, usually the cheapest way to them. ' +
      'The same key makes clips (Seedance, Kling). ' +
      'kie sells credits; TEST shows your balance without spending any.',
    page: 'https://kie.ai/api-key',
    hint: 'kie.ai key',
    words: 'kie kie.ai image generation nano banana pro gpt image 2 z-image cheap credits bring your own key provider',
  },
  {
    id: 'elevenlabs',
    title: 'ElevenLabs (AI Voices)',
    about: 'Speaks the narrator and the dialogue of your shots for the final cut.',
    page: 'https://elevenlabs.io/app/settings/api-keys',
    hint: 'ElevenLabs key',
    words: 'elevenlabs eleven labs tts text to speech voice narration dialogue ai voices studio audio',
    store: (key) => api.elevenlabsSaveKey(key),
    test: () => api.elevenlabsTestKey(),
  },
];
