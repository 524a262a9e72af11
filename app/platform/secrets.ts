import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { createRequire } from 'node:module';
import { setTimeout as pause } from 'node:timers/promises';
import { messageOf } from '../core/answers.ts';
import { run } from './commands.ts';

/** Encryption that only this person's account on this machine can undo. */
export type SecretBox = {
  /** Becomes true later when the person unlocks the key store only after the start. */
  available: boolean;
  encrypt(text: string): Uint8Array;
  /** Fails when the bytes were not encrypted here, or were changed. */
  decrypt(bytes: Uint8Array): string;
};

/** What encrypted bytes begin with, so that a later format can be told apart. */
const FORMAT = 1;
const CIPHER = 'aes-256-gcm';
const NONCE_END = 13;
const TAG_END = 29;

export const secretBoxWithKey = (key: Uint8Array): SecretBox => ({
  available: true,
  encrypt(text) {
    const nonce = randomBytes(NONCE_END - 1);
    const cipher = createCipheriv(CIPHER, key, nonce);
    const sealed = [cipher.update(text, 'utf8'), cipher.final()];
    return Buffer.concat([Buffer.of(FORMAT), nonce, cipher.getAuthTag(), ...sealed]);
  },
  decrypt(bytes) {
    try {
      if (bytes[0] !== FORMAT) throw new Error('Unknown format');
      const decipher = createDecipheriv(CIPHER, key, bytes.subarray(1, NONCE_END), { authTagLength: 16 });
      decipher.setAuthTag(bytes.subarray(NONCE_END, TAG_END));
      return Buffer.concat([decipher.update(bytes.subarray(TAG_END)), decipher.final()]).toString();
    } catch (cause) {
      throw new Error('This was encrypted by another account or computer, or it is damaged.', { cause });
    }
  },
});

const unavailable = (): never => {
  throw new Error("The system's key store is not available, so keys can be neither stored nor read.");
};

/** For whoever needs no key. */
export const CLOSED: SecretBox = { available: false, encrypt: unavailable, decrypt: unavailable };

/**
 * Opens the box with the master key from the system's key store. A store that asks the person
 * to unlock it first may take as long as it likes; the start does not wait for it.
 */
export async function openSecretBox(readKey = readMasterKey, patienceMs = 5000): Promise<SecretBox> {
  let box = CLOSED;
  const opened = readKey().then(
    (key) => void (box = secretBoxWithKey(key)),
    (error: unknown) => console.warn('[secrets] No key store:', messageOf(error)),
  );
  await Promise.race([opened, pause(patienceMs, undefined, { ref: false })]);
  return {
    get available() {
      return box.available;
    },
    encrypt: (text) => box.encrypt(text),
    decrypt: (bytes) => box.decrypt(bytes),
  };
}

/**
 * Runs in a process of its own: a call that waits for an unlock prompt cannot be called off, and
 * would keep the studio from ending. On Linux only the Secret Service will do, since the kernel's
 * keyring forgets at every reboot.
 *
 * A new key is made only when there is none, for it would make everything encrypted so far
 * unreadable. A locked store may seem empty; writing something else to it unlocks it, and what it
 * says after that is true.
 */
const KEY_READER = `
const { AsyncEntry } = require(process.argv[1]);
const entry = (name) => new AsyncEntry('ZEMRO', name, { linux: { store: 'secret-service' } });
const readKey = async () => {
  const master = entry('master key');
  const stored = await master.getSecret();
  if (stored) return stored;
  const probe = entry('unlocked');
  await probe.setSecret(Buffer.of(1));
  await probe.deleteCredential();
  if (!(await master.getSecret())) await master.setSecret(require('node:crypto').randomBytes(32));
  return master.getSecret();
};
readKey().then(
  (key) => process.stdout.write(Buffer.from(key).toString('hex')),
  (error) => { process.stderr.write(error.message); process.exitCode = 1; },
);
`;

export async function readMasterKey(
  keyring = createRequire(import.meta.url).resolve('@napi-rs/keyring'),
): Promise<Uint8Array> {
  const { code, output, errors } = await run({ program: process.execPath, args: ['-e', KEY_READER, keyring] });
  const key = Buffer.from(output, 'hex');
  if (code !== 0 || key.length !== 32) throw new Error(errors || 'The stored master key is damaged');
  return key;
}
