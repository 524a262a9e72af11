/** Encryption that only this person's account on this machine can undo. */
export type SecretBox = {
  available: boolean;
  encrypt(text: string): Uint8Array;
  /** Fails when the bytes were not encrypted here, or were changed. */
  decrypt(bytes: Uint8Array): string;
};
