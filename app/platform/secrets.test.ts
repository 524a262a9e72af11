import assert from 'node:assert/strict';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { gate, when } from '../../test/support/gate.ts';
import { openSecretBox, readMasterKey, secretBoxWithKey } from './secrets.ts';

test('what was encrypted comes back, and changed or foreign bytes are refused', () => {
  const box = secretBoxWithKey(new Uint8Array(32).fill(7));
  for (const text of ['', 'sk-ant-ß', 'x'.repeat(10_000)]) assert.equal(box.decrypt(box.encrypt(text)), text);
  const bytes = box.encrypt('secret');
  assert.notDeepEqual(bytes, box.encrypt('secret'));
  for (const position of [0, 1, 13, 29]) {
    const changed = Uint8Array.from(bytes);
    changed[position]! ^= 1;
    assert.throws(() => box.decrypt(changed), /damaged/, `byte ${position}`);
  }
  assert.throws(() => box.decrypt(bytes.subarray(0, 20)), /damaged/);
  assert.throws(() => secretBoxWithKey(new Uint8Array(32)).decrypt(bytes), /another account/);
});

test('a key store loses no master key', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-keys-'));
  t.after(() => rm(folder, { recursive: true }));
  const [keyring, store] = [join(folder, 'keyring.cjs'), join(folder, 'store.json')];
  const given = (state: object): Promise<void> => writeFile(store, JSON.stringify(state));
  const stored = async (): Promise<unknown> => JSON.parse(await readFile(store, 'utf8'));
  await writeFile(keyring, `
    const fs = require('node:fs');
    const read = () => JSON.parse(fs.readFileSync(${JSON.stringify(store)}));
    const write = (change) => fs.writeFileSync(${JSON.stringify(store)}, JSON.stringify({ ...read(), ...change }));
    exports.AsyncEntry = function (service, name) {
      const locked = () => { if (read().locked) throw new Error('locked'); };
      this.getSecret = async () => { locked(); return read().seemsEmpty ? null : read()[name] ?? null; };
      this.setSecret = async (secret) => { locked(); write({ seemsEmpty: undefined, [name]: [...secret] }); };
      this.deleteCredential = async () => write({ [name]: undefined });
    };`);

  await given({});
  const made = await readMasterKey(keyring);
  assert.deepEqual(await readMasterKey(keyring), made);
  assert.deepEqual(await stored(), { 'master key': [...made] });

  await given({ 'master key': [...made], seemsEmpty: true });
  assert.deepEqual(await readMasterKey(keyring), made);

  const damaged = { 'master key': [1, 2] };
  await given(damaged);
  await assert.rejects(readMasterKey(keyring), /damaged/);
  assert.deepEqual(await stored(), damaged);

  const locked = { 'master key': [...made], locked: true };
  await given(locked);
  await assert.rejects(readMasterKey(keyring), /locked/);
  assert.deepEqual(await stored(), locked);
});

test('the start does not wait for a store to be unlocked, which may happen later', async (t) => {
  const unlocking = gate();
  // A studio has other things to do; here nothing else would keep the process from ending first.
  const studio = setInterval(() => undefined, 1000);
  t.after(() => clearInterval(studio));
  const box = await openSecretBox(() => unlocking.opened.then(() => new Uint8Array(32)), 1);
  assert.equal(box.available, false);
  assert.throws(() => box.encrypt('x'), /not available/);
  unlocking.open();
  await when(() => box.available);
  assert.equal(box.decrypt(box.encrypt('x')), 'x');
});
