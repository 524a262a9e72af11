import { NO_PROJECT, filmFolder } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { refuse } from '../../core/answers.ts';
import { textOrEmpty } from '../../core/values.ts';
import type { Studio } from '../../studio.ts';
import { saveGenPatch } from '../shotGen/persist.ts';

/** What must look the same in every shot, as the user typed it. */
export const bibleHandlers = ({ session }: Studio): Handlers<'saveContextBible'> => ({
  async saveContextBible(text) {
    const folder = filmFolder(session);
    if (!folder) return refuse(NO_PROJECT);
    return saveGenPatch(folder, ({ ai }) => {
      ai.image = { ...ai.image, characterContext: textOrEmpty(text) };
    });
  },
});
