/*
 * Probes the paths in order with accessSync, whose throw means no; undefined when none passes.
 */
import { accessSync, constants } from 'node:fs';

export const firstExecutable = (paths: readonly string[]): string | undefined =>
  paths.find((path) => {
    try {
      accessSync(path, constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
