/*
 * Brings up the board: without a session or a film that loads it goes to another page, otherwise
 * it takes the film into the page's state, restores how it was looked at and draws it. `nameFilm`
 * and `restoreWorkspace` read the open project, so `takeFromDisk` has to come before them.
 */
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { bringKeptAlong } from '../common/keptForFilm.ts';
import { tell } from '../common/questions.ts';
import { toast } from '../common/toast.ts';
import { afterRender, renderOpened, showAspect, showView } from './drawing/index.ts';
import { bringBackUnsaved, takeFromDisk } from './persistence/disk.ts';
import { save } from './persistence/index.ts';
import { reopenEditor } from './shotEditor/index.ts';
import { board, openProject } from './state.ts';
import { offerTour } from './tour/index.ts';

const LONG_NOTICE_MS = 8000;

function nameFilm(): void {
  const { name, subtitle } = openProject();
  byId('hdr-title').textContent = name.toUpperCase() || 'PROJECT';
  byId('hdr-sub').textContent = subtitle;
  byId('foot-folder').textContent = board.projectFolder;
}

function restoreWorkspace(): void {
  const { workspace, acts } = openProject();
  const { view, aspect, collapsedActs } = workspace;
  for (const act of acts) if (collapsedActs.includes(act.id)) act.collapsed = true;
  // The board starts with the grid and '169', so only other values need showing.
  if (view && view !== 'grid') showView(view);
  if (aspect && aspect !== '169') showAspect(aspect);
}

/** Shows the open film, or the page where the user can sign in or open one. */
export async function init(): Promise<void> {
  if (!(await api.getSession())) return void (await api.navigate('login'));
  const loaded = await api.loadProject();
  if ('error' in loaded) {
    await tell({ title: 'ERROR while loading', message: loaded.error || 'unknown' });
    return void (await api.navigate('projects'));
  }
  await bringKeptAlong({ id: loaded.id, folder: loaded._folder });
  takeFromDisk(loaded);
  const isBack = bringBackUnsaved();
  afterRender(nameFilm);
  restoreWorkspace();
  await renderOpened();
  if (isBack) {
    toast('✓ Your last changes had not been saved. They are back on the board.', LONG_NOTICE_MS);
    void save();
  }

  // Not waited for: the version holds nothing up, and a failure leaves the footer as it was.
  api.getAppVersion().then(
    (version) => version && (byId('foot-version').textContent = `ZEMRO · v${version}`),
    () => undefined,
  );
  // A failure gives null, which means unknown and differs from an empty list. The editor is
  // reopened only after this is settled.
  board.customShotTypes = await api.getCustomShotTypes().catch(() => null);
  reopenEditor();
  offerTour();
}
