import { basename } from 'node:path';
import type { Handlers } from '../../bridge/requests/index.ts';
import { messageOf } from '../../core/answers.ts';
import type { Studio } from '../../studio.ts';
import { getStats, parseScript } from './scriptParser.ts';

const KINDS = [
  { name: 'Script', extensions: ['txt', 'md', 'fountain', 'spmd', 'pdf', 'docx'] },
  { name: 'All files', extensions: ['*'] },
];

export const scriptPickHandlers = ({ platform }: Studio): Handlers<'pickScript'> => ({
  async pickScript() {
    const [path] = await platform.dialogs.openFiles({ title: 'Choose script file', kinds: KINDS });
    if (!path) return { ok: false, cancelled: true };
    const name = basename(path);
    try {
      const text = await parseScript(path);
      return { ok: true, path, text, stats: getStats(text), name };
    } catch (error) {
      return { ok: false, error: messageOf(error), path, name };
    }
  },
});
