/*
 * Brings the parts of the cast together and handles deleting people, adding or removing their
 * photos, and exporting their sheets. The bare imports matter: loading those modules is what
 * publishes their operations. Changes to the cast go through changeCast, which reports its own
 * failures, so the handlers here speak only of success and of single files that failed.
 */
import { lastPathPart } from '../../../../core/fileNames.ts';
import type { Character } from '../../../../project/records.ts';
import { api } from '../../common/api.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { openProject } from '../state.ts';
import { changeCast } from './changing.ts';
import './editor.ts';
import './importing.ts';
import { openCharactersLibrary } from './library.ts';
import './preview.ts';
import './sheets/index.ts';

/** The film's cast: who is in it, and by which pictures every still knows them. */

const EXPORTED_MS = 6000;

const getCharById = (id: string): Character | undefined => openProject().characters.find((one) => one.id === id);

async function deleteChar(id: string): Promise<void> {
  const character = getCharById(id);
  if (!character) return;
  const isWanted = await ask({ title: `Delete "${character.name}"?`, message: '(Tags on shots will also be removed)', yes: 'Delete', danger: true });
  // The order counts: a "no" never reaches changeCast, and the message comes only when the change
  // has gone through.
  if (isWanted && (await changeCast(() => api.deleteCharacter(id), { action: 'Delete character', failed: 'delete failed' }))) toast('CHARACTER DELETED');
}

async function addCharRef(id: string): Promise<void> {
  const answer = await changeCast(() => api.pickCharacterRef(id), { action: 'Add character photo', failed: 'add reference failed' });
  // A failure has been told already, and a cancelled choice of files needs no words.
  if (!answer || answer.cancelled) return;
  toast(`${answer.addedPaths.length} REFERENCE(S) ADDED`);
  // Files can fail one by one beside others that were added: two added paths and one failure give
  // "2 REFERENCE(S) ADDED" and one warning.
  for (const { error } of answer.failed) toast(`⚠ ${error}`);
}

async function removeCharRef(id: string, path: string): Promise<void> {
  const isWanted = await ask({ title: 'Remove reference?', message: '(The file stays in the folder — only the link is removed)', yes: 'Remove', danger: true });
  if (isWanted) await changeCast(() => api.removeCharacterRef(id, path), { action: 'Remove character photo', failed: 'could not remove the reference' });
}

/**
 * Goes straight to the api, without changeCast's saving and way back, as the cast itself stays the
 * same.
 */
async function exportCharSheet(charId: string): Promise<void> {
  const answer = await api.exportCharacterSheet({ charId });
  if (answer.ok) {
    toast(`✓ ${answer.files} image(s) from ${answer.characters} character(s) → ${answer.targetDir}`, EXPORTED_MS);
    const left = answer.failures?.map(({ file, why }) => `${lastPathPart(file)} (${why})`);
    if (left) toast(`⚠ Not copied: ${left.join(', ')}`);
  } else if (!answer.cancelled) toast(`ERROR: ${answer.error || 'Export failed'}`);
}

publish({ openCharactersLibrary, deleteChar, addCharRef, removeCharRef, exportCharSheet });
