import { filmFolder } from '../../session.ts';
import { mediaFile, type MediaKind } from '../../files/mediaFile.ts';
import type { Studio } from '../../studio.ts';

/** A clip or still as a film or the user names it; nothing when it isn't there. */
export const findMedia = ({ session }: Studio, given: unknown, ...kinds: readonly MediaKind[]): Promise<string | undefined> =>
  mediaFile(filmFolder(session) ?? '', given, ...kinds);
