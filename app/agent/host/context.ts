import { messageOf } from '../../core/answers.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { anchorFor } from '../../providers/modelAnchor.ts';
import type { Studio } from '../../studio.ts';
import { buildProjectBrief } from '../agentJournal/index.ts';
import { gatherKnown } from '../known.ts';
import type { TurnContext } from '../types.ts';
import { readJournal } from '../records.ts';

const unreadable = (reason: string): string =>
  `⚠ The project that is open could NOT be read: ${reason}. Tell the user the file is unreadable (network share asleep? file locked?) — ` +
  'do not treat this as "no project open" and do not offer create_project.';

/** All that a turn's tools know, gathered once. A film that can't be read counts as none, and the model is told why. */
export async function gatherContext(studio: Studio, openFolder: string, selectedShotIds: readonly string[]): Promise<TurnContext> {
  let loadError: string | undefined;
  const loading = openFolder
    ? loadProject(openFolder).catch((error: unknown) => {
        loadError = messageOf(error);
        return null;
      })
    : null;
  const [proj, known] = await Promise.all([loading, gatherKnown(studio, openFolder)]);
  const journal = readJournal(openFolder);
  const anchor = anchorFor(proj);
  const brief = proj && (journal.length || anchor.key) ? buildProjectBrief({ entries: journal, anchor }) : '';
  return {
    ...known,
    selectedShotIds,
    proj,
    folder: proj ? openFolder : '',
    journal,
    projectBrief: loadError === undefined ? brief : unreadable(loadError),
    ...(loadError !== undefined && { loadError }),
  };
}
