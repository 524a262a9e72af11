/*
 * Takes pictures, clips and folders from a file dialog or a drop and hands them to importMedia as
 * sources for one layer. Each way in first gathers its files, then asks about large numbers where
 * folders or drops are concerned, and checks that the layer exists before anything is imported.
 * The layer may come as a function, which is called late so that a cancelled import never reaches
 * it. The drag handlers mark the area under the pointer, and the published operations tie all this
 * to the page.
 */
import { lastPathPart } from '../../../../core/fileNames.ts';
import type { PickedMedia } from '../../../../intake/types.ts';
import { api } from '../../common/api.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { findLayer } from '../lookups.ts';
import { layerForFiles } from '../structure/structure.ts';
import { highlight, isLeaving } from './highlight.ts';
import { importMedia } from './importer.ts';
import { telling } from './progress.ts';
import { carriesFiles, droppedFiles, droppedSource, pickedSource } from './sources.ts';
import './soundDrop.ts';

/** Pictures, clips and whole folders become shots of a layer. */

export { createShotFromImagePath } from './importedShots.ts';

/** More files than these are worth a question. */
const MANY = 30;

/** All pictures and clips in these folders and below them. */
async function scan(folders: readonly string[], message: (folder: string) => string): Promise<PickedMedia[]> {
  const found: PickedMedia[] = [];
  // One folder after the other, so the files keep the order of the folders and the notice can name
  // the one being read.
  for (const folder of folders) found.push(...(await telling(api.scanFolder(folder, true), message(lastPathPart(folder)))));
  return found;
}

/**
 * 30 files go through unasked, and 31 bring up the question.
 */
const isWanted = async (count: number, message?: string): Promise<boolean> =>
  count <= MANY || ask({ title: `Import all ${count} media files?`, message, yes: 'Import' });

/**
 * The layer is asked for only after something was picked, so closing the dialog empty-handed does
 * not call layerForFiles.
 */
async function importPicked(layer: () => string): Promise<void> {
  const picked = await telling(api.pickImages());
  const layerId = picked.length ? layer() : '';
  if (!findLayer(layerId)) return;
  await importMedia(layerId, picked.map(pickedSource), `Import ${picked.length} file(s)`, 'IMPORTED');
}

export const bulkImportToLayer = (layerId: string): Promise<void> => importPicked(() => layerId);

export async function importFolderToLayer(layerId: string): Promise<void> {
  const folders = await api.pickFolder();
  // The dialog may stay open for long, so the layer is looked up after it and not before.
  if (!folders.length || !findLayer(layerId)) return;
  const found = await scan(folders, () => `Scanning ${folders.length} folders recursively...`);
  if (!found.length) return toast('No images/videos found in the folder(s)');
  const names = folders.map((folder) => `· ${lastPathPart(folder)}`).join('\n');
  if (!(await isWanted(found.length, `They were found in ${folders.length} folder(s):\n${names}`))) return;
  await importMedia(layerId, found.map(pickedSource), `Import ${found.length} file(s)`, 'IMPORTED');
}

function handleBulkDragOver(event: DragEvent, area: Element): void {
  // Leaving early without cancelling the event keeps drags of anything but files as they were.
  if (!carriesFiles(event)) return;
  // A browser allows a drop only where the drag over it was cancelled.
  event.preventDefault();
  highlight(area, 'drag-active');
}

function handleBulkDragLeave(event: DragEvent, area: Element): void {
  // The event also fires when the pointer moves on to a child of the area, and the mark has to
  // stay then.
  if (isLeaving(event, area)) highlight();
}

async function importDropped(event: DragEvent, layer: () => string): Promise<void> {
  if (!carriesFiles(event)) return;
  // This and reading the dropped files have to come before the first await: after it the event can
  // no longer be cancelled and its data is gone.
  event.preventDefault();
  highlight();
  const dropped = droppedFiles(event);
  const folders = await Promise.all(dropped.filter(({ isFolder }) => isFolder).map(({ file }) => api.getFilePath(file)));
  // A folder whose path could not be found is left out, and the rest of the drop still counts.
  const found = await scan(folders.filter(Boolean), (folder) => `Scanning folder ${folder}...`);
  // Files dropped directly come first, then those found in folders. Folders give no source of
  // their own in droppedSource, so nothing is counted twice.
  const sources = [...dropped.flatMap(droppedSource), ...found.map(pickedSource)];
  if (!sources.length) return toast('No images/videos');
  if (!(await isWanted(sources.length))) return;
  // Called only once there are files and any question was answered with yes, since layerForFiles
  // should not run for a drop that ends in nothing.
  const layerId = layer();
  if (findLayer(layerId)) await importMedia(layerId, sources, `Drop ${sources.length} file(s)`, 'PER DROP IMPORTED');
}

publish({
  importIntoNewLayer: (actId: string) => importPicked(() => layerForFiles(actId)),
  dropIntoNewLayer: (event: DragEvent, actId: string) => importDropped(event, () => layerForFiles(actId)),
  handleBulkDrop: (event: DragEvent, layerId: string) => importDropped(event, () => layerId),
  bulkImportToLayer, importFolderToLayer,
  handleBulkDragEnter: handleBulkDragOver, handleBulkDragOver, handleBulkDragLeave,
});
