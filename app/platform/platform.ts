import type { Dialogs } from './dialogs/dialogs.ts';
import type { Folders } from './folders.ts';
import type { Paper } from './paper.ts';
import type { SecretBox } from './secrets.ts';

/**
 * Everything the studio needs of the desktop it runs on. One implementation drives a real
 * desktop, a scripted one answers for tests; nothing outside this folder knows which.
 */
export type Platform = {
  system: NodeJS.Platform;
  folders: Folders;
  secrets: SecretBox;
  dialogs: Dialogs;
  /** Opens a folder or file with the system; answers the system's error text, empty when it opened. */
  openPath(path: string): Promise<string>;
  /** Opens a web or mail address with the system's own program; fails with the system's message. */
  openExternal(url: string): Promise<void>;
  /**
   * Prints an HTML document, which has to hold everything it shows: it runs no scripts and reaches no file and no
   * address.
   */
  printPdf(document: string | Uint8Array, paper: Paper, signal: AbortSignal): Promise<Uint8Array>;
  /** Starts the studio anew, beside this process, which ends. */
  relaunch(): void;
};
