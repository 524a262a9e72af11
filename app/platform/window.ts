import type { EventChannel, EventPayloads } from '../bridge/events.ts';
import type { Flushed } from '../bridge/wire.ts';

/** One loaded page; it ends when another page takes its place. */
export type Page = {
  /** Pushes an event; nothing happens once the page is gone. */
  send<C extends EventChannel>(channel: C, payload: EventPayloads[C]): void;
};

export type PageName = 'splash' | 'login' | 'create' | 'projects' | 'settings' | 'storyboard';

export type ConsoleLine = { level: string; text: string; source?: string; line?: number };

/** What the window asks of the application, and tells it. */
export type WindowHost = {
  /** Answers a page's request; a failure reaches the page as a failed promise. */
  request(member: string, args: unknown[], page: Page): unknown;
  /** Serves an address below `/asset/` or `/app/`. */
  serve(request: AssetRequest): Promise<AssetAnswer>;
  /** The user dropped a file or folder onto the page, which asks where it lies. */
  dropped(path: string): void;
  /** The colour design that pages come in. */
  theme(): string;
  /** The page's answer to `app:flushSave`. */
  flushed(answer: Flushed): void;
  /** The user wants the window closed; the window stays until `destroy`. */
  closeRequested(): void;
  /** The user wants the whole studio ended. */
  quitRequested(): void;
  /** The window is gone, whoever closed it. */
  closed(): void;
  pageGone(lost: LostPage): void;
  pageUnresponsive(): void;
  consoleLine(line: ConsoleLine): void;
  /** A page tried to go, or to reach, where it may not. */
  blocked(url: string): void;
  /** A page wants an outside address shown. */
  openOutside(url: string): void;
};

/** How a page ended, in the window's own words. */
export type LostPage = { reason: string; exitCode: number };

export type AssetRequest = { path: string; range?: string };
export type AssetAnswer = {
  status: number;
  headers: Record<string, string | number>;
  body?: NodeJS.ReadableStream | string;
};

/** A window that shows its first page once it has been told who looks after it. */
export type OpenedWindow = {
  lookAfter(host: WindowHost): StudioWindow;
  close(): Promise<void>;
};

/** The system's clipboard, as far as it holds text. */
export type Clipboard = {
  write(text: string): Promise<void>;
  read(): Promise<string>;
};

export type StudioWindow = {
  load(page: PageName): Promise<void>;
  reload(): Promise<void>;
  /** The page shown now, or none while there is no window. */
  page(): Page | null;
  /** Brings the window to the front and gives its page the keyboard. */
  focus(): void;
  clipboard: Clipboard;
  /** Closes the window without asking the page. */
  destroy(): Promise<void>;
};
