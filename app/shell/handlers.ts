/*
 * Answers the page's requests that concern the studio itself: changing pages, opening things
 * outside, crash logs and the clipboard. Each handler takes what it needs from the one `studio`
 * object at the moment of the call, so it sees the film that is open then. Arguments come from the
 * page and are checked here or in the function they go to; expected failures go back as refusals
 * that the page can show.
 */
import { answering, messageOf, refuse } from '../core/answers.ts';
import { NO_PROJECT, filmFolder } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { textOrEmpty } from '../core/values.ts';
import type { PageName } from '../platform/window.ts';
import type { Studio } from '../studio.ts';
import { crashLogDir, listCrashLogs, readCrashLog } from './crashLogs.ts';

/** Pages that pages may ask for; the splash page is shown at the start alone. */
const PAGES: readonly PageName[] = ['login', 'projects', 'storyboard', 'settings', 'create'];

type ShellMember =
  | 'navigate'
  | 'getAppVersion'
  | 'refocus'
  | 'dismissFileDialog'
  | 'openExternal'
  | 'openProjectFolder'
  | 'listCrashLogs'
  | 'openCrashFolder'
  | 'readCrashLog'
  | 'clipboardWrite'
  | 'clipboardRead';

export const shellHandlers = (studio: Studio): Handlers<ShellMember> => ({
  async navigate(name) {
    // What is passed on is the entry of the list, not the page's own value. A name that isn't
    // listed is ignored without an answer.
    const page = PAGES.find((known) => known === name);
    if (page) await studio.show(page);
  },

  getAppVersion: () => studio.version,

  refocus() {
    studio.focusPage();
    return true;
  },

  dismissFileDialog: () => studio.platform.dialogs.dismiss(),

  async openExternal(url) {
    // Has to come before the pattern, which would turn other values into text and test that.
    if (typeof url !== 'string') return refuse('Invalid URL');
    if (!/^(https?|mailto):/i.test(url)) return refuse('Scheme not allowed');
    try {
      await studio.platform.openExternal(url);
      return { ok: true };
    } catch (error) {
      return refuse(messageOf(error));
    }
  },

  async openProjectFolder() {
    const folder = filmFolder(studio.session);
    if (!folder) return refuse(NO_PROJECT);
    try {
      // Failure comes in two ways: a text that is not empty, or an exception. Both become a
      // refusal.
      const error = await studio.platform.openPath(folder);
      return error ? refuse(error) : { ok: true };
    } catch (error) {
      return refuse(messageOf(error));
    }
  },

  listCrashLogs: () => listCrashLogs(studio.userData),
  // `crashLogDir` creates the folder first, so there is something to open even before the first
  // crash.
  openCrashFolder: () => studio.platform.openPath(crashLogDir(studio.userData)),
  // The name needs no check here: the reader cuts it to its last part and refuses what isn't text.
  readCrashLog: (name) => readCrashLog(studio.userData, name),

  clipboardWrite: (text) =>
    answering(async () => {
      await studio.clipboard.write(textOrEmpty(text));
      return { ok: true };
    }),

  async clipboardRead() {
    const read = await answering(async () => ({ ok: true as const, text: await studio.clipboard.read() }));
    // A failed read carries an empty text beside its error, so `text` is there in both cases.
    return read.ok ? read : { ...read, text: '' };
  },
});
