import { api } from '../../common/api.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { saveAll } from '../persistence/index.ts';

const READING_MS = 5000;
const LONG_NOTICE_MS = 12_000;

/** Saves a shot's still with its grade. The main process reads both from the file, so they have to be there. */
async function exportGradedImage(shotId: string): Promise<void> {
  const saved = await saveAll();
  if (!saved.ok) return toast(`Export failed: ${saved.error}`);
  toast('Baking graded PNG…');
  const made = await api.exportGradedImage({ shotId }).catch(() => null);
  if (!made) return toast('Export failed');
  if (!made.ok) return made.error === undefined ? undefined : toast(`Export failed: ${made.error}`);
  if (!made.notices.length) return toast(`✓ Exported: ${made.path}`, READING_MS);
  toast(`⚠ Exported ${made.graded ? 'with a part of its grade' : 'without its grade'}: ${made.path} — ${made.notices.join(' ')}`, LONG_NOTICE_MS);
}

publish({ exportGradedImage });
