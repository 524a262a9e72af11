/** Films and settings older than the second provider name its models without a provider. */
const FIRST_PROVIDER = 'atlas';

export const modelKeyOf = (providerId: string, localKey: string): string =>
  providerId === FIRST_PROVIDER ? localKey : `${providerId}:${localKey}`;

export function splitModelKey(modelKey = ''): { providerId: string; localKey: string } {
  const colon = modelKey.indexOf(':');
  return colon < 0
    ? { providerId: FIRST_PROVIDER, localKey: modelKey }
    : { providerId: modelKey.slice(0, colon), localKey: modelKey.slice(colon + 1) };
}
