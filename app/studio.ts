import type { SessionState } from './session.ts';
import type { Database } from './accounts/database.ts';
import type { EventChannel, EventPayloads } from './bridge/events.ts';
import type { BuildSettings } from './buildSettings.ts';
import type { Services } from './core/services.ts';
import type { Jobs } from './jobs/jobs.ts';
import type { Web } from './net/web.ts';
import type { Platform } from './platform/platform.ts';
import type { Clipboard, Page, PageName } from './platform/window.ts';
import type { Films } from './project/films.ts';
import type { SaveWatch } from './project/saveWatch.ts';

/** What the handlers of every feature work with: made once at start, handed to each of them. */
export type Studio = {
  platform: Platform;
  /** This program's own folder among the user's application data. */
  userData: string;
  version: string;
  build: BuildSettings;
  services: Services;
  /** Where FFmpeg lies; without it the studio renders nothing, and every request that needs it says so. */
  ffmpeg: string | null;
  /** The road to them, for whatever is ordered there. */
  web: Web;
  database: Database;
  session: SessionState;
  /** Saves of the open film go through `watchSave`, so that closing waits for them. */
  saves: SaveWatch;
  /** The page shown now: the one that asked, when called before a handler's first wait. */
  page(): Page | null;
  /** Pushes an event to the page in the window; nothing happens when there is none. */
  send<C extends EventChannel>(channel: C, payload: EventPayloads[C]): void;
  show(page: PageName): Promise<void>;
  focusPage(): void;
  clipboard: Clipboard;
  /** Ends this process and starts the studio anew, without asking the page. */
  restart(): void;
  /** The films that somebody works on: the window, or an agent from outside. */
  films: Films;
  /** The window's work that takes minutes, so that nothing of it outlives the film it is for. */
  jobs: Jobs;
  /** Such work that no open film needs, and that goes on when one is left. It ends with the studio alone. */
  ownJobs: Jobs;
  /**
   * Called with the folder of the film that is left, once its jobs have ended: at sign-out, when another film is
   * opened, and when the studio ends.
   */
  onLeaveProject: Set<(folder: string) => void | Promise<void>>;
};

/**
 * What work on films needs when there is neither a window nor a person: the studio has it, and so has the server that an
 * outside agent starts by itself.
 */
export type Machine = Pick<Studio, 'userData' | 'version' | 'services' | 'ffmpeg' | 'web'> & {
  platform: Pick<Platform, 'system' | 'folders' | 'secrets'>;
  database: Pick<Database, 'getSetting' | 'listProjectLinks'>;
};
