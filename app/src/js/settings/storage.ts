/*
 * Shows where new projects and the 3D library are kept and lets the user change or reset either
 * place. loadStoragePaths reads the paths from the app, holds them in paths and fills the fields.
 * Each of the four operations gets the user's choice or consent first and then goes through
 * change, which loads the paths again on success. So the page shows what the app has stored, not
 * what was picked.
 */
import { html, type Markup } from '../../../core/escape.ts';
import type { Answer } from '../../../core/answers.ts';
import type { StoragePaths } from '../../../project/types.ts';
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { oneAtATime } from '../common/oneAtATime.ts';
import { publish } from '../common/operations.ts';
import { ask } from '../common/questions.ts';
import { toast } from '../common/toast.ts';
import { card, line, type Section } from './section.ts';

/**
 * The id serves twice: for the field itself and, with "-default" added, for the line below it.
 * "project-dir" gives "project-dir-default", and loadStoragePaths fills both. The other two are
 * names of published operations.
 */
const folder = (id: string, change: string, reset: string): Markup => html`
  <div class="field">
    <label class="label" for="${id}">Current path</label>
    <div class="with-button">
      <input class="input" id="${id}" readonly>
      <button class="button" data-click="${change}">CHANGE…</button>
      <button class="button quiet" data-click="${reset}">RESET</button>
    </div>
    <p class="hint" id="${id}-default"></p>
  </div>`;

export const storage: Section = {
  id: 'storage',
  label: 'Storage Paths',
  icon: 'save',
  words: 'storage paths drive disk folder location project library 3d glb migrate',
  title: 'Storage Paths',
  line: 'Where new projects and the 3D library are stored, for example on a larger drive than the system disk.',
  content: html`
    ${card(
      { title: 'Default Project Location', icon: 'folder', words: 'default project location new folder documents' },
      line('+ NEW PROJECT creates its folders here. Existing projects stay where they are.'),
      folder('project-dir', 'pickProjectDir', 'resetProjectDir'),
    )}
    ${card(
      { title: '3D Library Location', icon: 'box', words: '3d library glb gltf models pack import location' },
      line('Imported GLB/GLTF models live here; the built-in shapes are not affected. A change offers to copy the existing models.'),
      folder('library-dir', 'pickLib3DDir', 'resetLib3DDir'),
    )}
    ${card(
      { title: 'What lives where' },
      html`<dl class="table">
        <dt>Projects</dt>
        <dd>A folder for each: zolt-project.json, images, audio, scenes, drawings and .zemro-backups/. The default location only affects new ones.</dd>
        <dt>3D Library</dt>
        <dd>Imported GLB/GLTF files and their thumbnails, in the folder chosen above.</dd>
        <dt>App Data</dt>
        <dd>Users and project links, the encrypted API keys and the logs: about 1 MB, always in <span id="app-data"></span>.</dd>
      </dl>`,
    )}`,
};

/**
 * Undefined until the first load has finished, which is why the pickers read it with a fallback.
 */
let paths: StoragePaths | undefined;

export async function loadStoragePaths(): Promise<void> {
  paths = await api.getStoragePaths();
  byId<HTMLInputElement>('project-dir').value = paths.defaultProjectDir;
  byId<HTMLInputElement>('library-dir').value = paths.lib3DDir;
  byId('project-dir-default').textContent = `Default: ${paths.defaultProjectDirDefault}`;
  byId('library-dir-default').textContent = `Default: ${paths.lib3DDirDefault}`;
  byId('app-data').textContent = paths.userData;
}

/**
 * On failure it stops after the toast: the paths aren't read again and the fields keep their
 * values.
 */
async function change(request: Promise<Answer>, done: string): Promise<void> {
  const answer = await request;
  if (!answer.ok) return toast(`FAILED: ${answer.error}`);
  await loadStoragePaths();
  toast(done);
}

const mayReset = (): Promise<boolean> =>
  ask({ title: 'Reset to the default location?', message: 'Nothing on disk is moved or deleted.', yes: 'Reset' });

publish({
  pickProjectDir: oneAtATime(async () => {
    // The dialog is given the present folder, or an empty text while the paths aren't loaded yet.
    const chosen = await api.pickStorageFolder(paths?.defaultProjectDir ?? '');
    // Nothing is changed when the user picks no folder.
    if (chosen) await change(api.setDefaultProjectDir(chosen), '✓ DEFAULT PROJECT LOCATION SET');
  }),

  async resetProjectDir() {
    // The empty path is how a return to the default is asked for; the app knows the default
    // itself.
    if (await mayReset()) await change(api.setDefaultProjectDir(''), '✓ RESET TO DEFAULT');
  },

  pickLib3DDir: oneAtATime(async () => {
    const chosen = await api.pickStorageFolder(paths?.lib3DDir ?? '');
    if (!chosen) return;
    // Saves the user the question about copying when nothing would change. The two paths are
    // compared as plain text.
    if (chosen === paths?.lib3DDir) return toast('Same as current path');
    // This question doesn't offer a way back: both answers go on to change the folder, and "Start
    // empty" only means that copies is false.
    const copies = await ask({
      title: 'Copy the existing models too?',
      message: 'Copied models stay in both places; delete the old folder yourself if you want. Without a copy the new folder starts empty.',
      yes: 'Copy models',
      no: 'Start empty',
    });
    await change(api.setLib3DDir(chosen, copies), copies ? '✓ 3D LIBRARY MOVED' : '✓ 3D LIBRARY PATH SET');
  }),

  async resetLib3DDir() {
    // False means no copying, in keeping with the promise in mayReset that nothing on disk is
    // moved.
    if (await mayReset()) await change(api.setLib3DDir('', false), '✓ RESET TO DEFAULT');
  },
});
