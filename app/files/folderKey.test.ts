import assert from 'node:assert/strict';
import { test } from 'node:test';
import { folderKey } from './folderKey.ts';

test('a folder is the same however its path is written', () => {
  assert.equal(folderKey('C:\\Films\\Metro\\', 'win32'), folderKey('c:/films/x/../metro', 'win32'));
  assert.equal(folderKey('/films/metro/', 'linux'), folderKey('/films/./metro', 'linux'));
  assert.notEqual(folderKey('/films/Metro', 'linux'), folderKey('/films/metro', 'linux'));
});
