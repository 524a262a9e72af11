import { api } from '../../common/api.ts';
import { progressToast } from '../../common/toast.ts';

const TELL_EVERY = 10;

const notice = progressToast();

api.onReadingFiles(({ count }) => notice.tell(count > 1 ? `Reading ${count} files…` : 'Reading the file…'));

export function tellProgress(done: number, total: number): void {
  if (done % TELL_EVERY === 0) notice.tell(`${done} / ${total} processed...`);
}

/** Keeps telling how far an import is until this much of it is done. */
export async function telling<T>(work: Promise<T>, message = ''): Promise<T> {
  if (message) notice.tell(message);
  try {
    return await work;
  } finally {
    notice.end();
  }
}
