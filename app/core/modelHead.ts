/** How many bytes tell what a file is. */
export const HEAD = 512;

/** Whether a file may be a 3D model, by its first bytes as characters of one byte each. */
export const isModelHead = (head: string): boolean => /^(glTF|(\xef\xbb\xbf)?\s*\{)/.test(head);
