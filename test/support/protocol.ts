import type { BuildSettings } from '../../app/buildSettings.ts';
import type { Services } from '../../app/core/services.ts';

/** What the application under test is started with. */
export type Setting = {
  /** Holds the user-data folder `ZEMRO`. */
  appData: string;
  documents: string;
  /** Hexadecimal; the key store of the machine, which outlives the application. */
  masterKey: string;
  services: Partial<Services>;
  pace: number;
  build: Partial<BuildSettings>;
  args: readonly string[];
};

export type DialogCall = { dialog: 'openFiles' | 'openFolder' | 'openFolders' | 'saveFile' | 'message'; question: Record<string, unknown> };

/** From the application to the test. */
export type FromApp = { ask: number; call: DialogCall } | { dismiss: true } | { opened: string } | { relaunch: true };

/** From the test to the application. */
export type ToApp = { ask: number; answer: unknown } | { isWatching: true };
