/**
 * Names the service once for its image side, its video side and its key test.
 */
export const identity = { id: 'atlas', label: 'Atlas Cloud', keyStorageFile: 'atlas-key.bin' };
