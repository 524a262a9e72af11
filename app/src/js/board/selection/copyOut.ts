/*
 * Exports the pictures or videos of the marked shots. Both operations turn the selection into a
 * list of files with shot codes and hand it to copyOut, which sends it and words the outcome.
 */
import { CANCELLED, type Answer } from '../../../../core/answers.ts';
import type { CopiedMedia } from '../../../../render/types.ts';
import { api } from '../../common/api.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { selectedShots } from './marking.ts';

async function copyOut<Item>(kind: 'image' | 'video', items: Item[], send: (items: Item[]) => Promise<Answer<CopiedMedia>>): Promise<void> {
  // Also the answer when nothing is marked. Shots without the medium were dropped earlier: of five
  // marked with three images, three are sent.
  if (items.length === 0) return toast(`None of the selected shots have ${kind === 'image' ? 'an image' : 'a video'}`);
  toast(`Exporting ${items.length} ${kind}(s)…`, 4000);
  const answer = await send(items);
  const name = kind.toUpperCase();
  if (answer.ok) {
    // An export can succeed as a whole although single files failed, so both numbers are told.
    const failed = answer.failed.length ? ` · ${answer.failed.length} failed` : '';
    toast(`✓ ${answer.copied} ${name}(S) EXPORTED → ${answer.folder}${failed}`, 6000);
  } else if (answer.error !== CANCELLED) toast(`${name} EXPORT FAILED: ${answer.error}`);
}

const bulkExportImages = (): Promise<void> =>
  copyOut('image', selectedShots().flatMap(({ src, code }) => (src ? { image: src, shotCode: code } : [])), api.exportShotsImages);

const bulkExportVideos = (): Promise<void> =>
  copyOut('video', selectedShots().flatMap(({ video, code }) => (video ? { video, shotCode: code } : [])), api.exportShotsVideos);

publish({ bulkExportImages, bulkExportVideos });
