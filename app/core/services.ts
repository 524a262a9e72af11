/**
 * The outside services the studio speaks to, each by the address its requests begin with.
 * Tests put local stand-ins in their place.
 */
export const SERVICES = Object.freeze({
  anthropic: 'https://api.anthropic.com',
  openai: 'https://api.openai.com',
  atlas: 'https://api.atlascloud.ai',
  fal: 'https://queue.fal.run',
  freepik: 'https://api.freepik.com',
  kie: 'https://api.kie.ai',
  kieUploads: 'https://kieai.redpandaai.co',
  elevenlabs: 'https://api.elevenlabs.io',
});

export type Services = Readonly<Record<keyof typeof SERVICES, string>>;
