import { isSafeRelPath } from '../../../core/values.ts';
import type { Shot } from '../../../project/records.ts';

/** What a new first frame changes in its shot: the still it replaces becomes the end frame, if there is none. */
export function withFirstFrame({ src, srcLast, status, versions }: Shot, path: string): Partial<Shot> {
  // Pruning a history deletes its files, so one of the user's own must not get into it.
  const isNewVersion = isSafeRelPath(path) && !versions.some((version) => version.path === path);
  return {
    src: path,
    ...(!srcLast && src && src !== path && { srcLast: src }),
    ...(status === 'missing' && { status: 'wip' }),
    ...(isNewVersion && { versions: [...versions, { path, ts: Date.now(), kind: 'import', model: '' }] }),
  };
}
