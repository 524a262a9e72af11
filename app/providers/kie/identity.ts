export const identity = { id: 'kie', label: 'kie.ai', keyStorageFile: 'kie-key.bin' };

/** Every model of the provider says where it is bought. */
export const labelled = (name: string): string => `${name} (${identity.label})`;
