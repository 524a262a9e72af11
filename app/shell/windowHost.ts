/*
 * Connects the events of the window to the studio: requests and assets are answered, wishes to
 * close or quit go to `closing`, and crashes are logged and met with a reload or a message. Its
 * only state of its own is the count of reloads. Promises started here have nobody waiting for
 * them, so those that open an address, reload or show the message log their own failure.
 */
import { themeNamed } from '../core/themes.ts';
import type { WindowHost } from '../platform/window.ts';
import { readSetting } from '../settings/settings.ts';
import { rememberShares } from '../settings/shares.ts';
import type { Studio } from '../studio.ts';
import { serveAsset } from './assets.ts';
import type { createClosing } from './closing.ts';
import { consoleText, writeCrashLog } from './crashLogs.ts';

/** A page that keeps crashing is shown again this often. */
const RELOADS = 3;

type Parts = {
  studio: Studio;
  closing: ReturnType<typeof createClosing>;
  answer(member: string, args: unknown[]): unknown;
  reload(): Promise<void>;
  /** The window is gone without having asked. */
  closed(): void;
};

/** What the studio does about everything that happens to its window. */
export function createWindowHost({ studio, closing, answer, reload, closed }: Parts): WindowHost {
  const { platform, userData, version } = studio;
  // Never set back, so the limit holds for the life of this host and not for each crash.
  let reloads = 0;

  const openOutside = (url: string): void => {
    platform.openExternal(url).catch((error: unknown) => console.error('[security]', error));
  };

  return {
    request: answer,
    serve: (request) => serveAsset(request, { program: platform.folders.program, system: platform.system }),
    dropped: (path) => rememberShares(studio, [path]),
    // Read on each call, so a changed setting counts from the next time the window asks.
    theme: () => themeNamed(readSetting(studio, 'theme')),
    flushed: closing.flushed,
    closeRequested: () => void closing.leave('close'),
    quitRequested: () => void closing.leave('quit'),
    closed,
    openOutside,
    blocked: (url) => console.warn(`[security] Blocked outbound request to: ${url}`),

    pageGone(lost) {
      // Logged before anything else, so that a crash is on record even if the reload fails. The
      // details are put into the error's message as JSON.
      writeCrashLog(userData, version, 'render-process-gone', new Error(JSON.stringify(lost)));
      if (reloads < RELOADS) {
        reloads += 1;
        reload().catch((error: unknown) => console.error('[CRASH]', error));
        return;
      }
      // Reached from the fourth crash on, after three reloads. The text is also logged if the
      // dialog itself can't be shown.
      const text = 'The editor view crashed repeatedly. Your project is saved on disk; please restart ZEMRO.';
      platform.dialogs
        .message({ kind: 'error', title: 'ZEMRO — display crashed', message: text, buttons: ['OK'] })
        .catch((error: unknown) => console.error('[CRASH]', text, error));
    },

    pageUnresponsive() {
      writeCrashLog(userData, version, 'renderer-unresponsive', new Error('renderer became unresponsive'));
    },

    consoleLine(line) {
      const text = consoleText(line);
      if (text) console.log(text);
    },
  };
}
