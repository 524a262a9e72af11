import { messageOf } from '../../core/answers.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { allModels, allVideoModels } from '../../providers/index.ts';
import { anchorFor } from '../../providers/modelAnchor.ts';
import type { Studio } from '../../studio.ts';
import { buildProjectBrief, type JournalEntry } from '../agentJournal/index.ts';
import { gatherKnown } from '../known.ts';
import type { TurnContext } from '../types.ts';
import { readJournal } from '../records.ts';

/** Without what an error quotes: it may be the film's own words. */
const unreadable = (reason: string): string =>
  `⚠ The project that is open could NOT be read: ${/^[^:("“]*/.exec(reason)![0].trim()}. Tell the user the file is unreadable (network share asleep? file locked?) — ` +
  'do not treat this as "no project open" and do not offer create_project.';

/** `S01` or `12A`: too little to say anything with. */
const SHORT_CODE = /^[a-z]{0,2}\d{1,4}[a-z]?$/i;

/**
 * The journal as the studio's own words can hold it. It comes with the film, from whoever made that: a sentence in it
 * would read like an order of the studio's. Whoever calls `get_work_journal` sees all of it, as a tool's answer.
 */
function withoutSentences(entries: readonly JournalEntry[], isModel: (name: string) => boolean): JournalEntry[] {
  return entries.map(({ err: _, model = '', shots = [], more = 0, ...deed }) => {
    const codes = shots.filter((code) => SHORT_CODE.test(code));
    const others = more + shots.length - codes.length;
    return { ...deed, ...(isModel(model) && { model }), ...(shots.length && { shots: codes }), ...(others && { more: others }) };
  });
}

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
  const catalogued = new Set([...allModels(), ...allVideoModels()].flatMap(({ key, label }) => [key, label]));
  const isModel = (name: string): boolean => catalogued.has(name);
  const { key, refKey } = anchorFor(proj);
  const anchor = { key: isModel(key) ? key : '', refKey: isModel(refKey) ? refKey : '' };
  const entries = withoutSentences(readJournal(openFolder), isModel);
  const brief = proj && (entries.length || anchor.key) ? buildProjectBrief({ entries, anchor }) : '';
  return {
    ...known,
    selectedShotIds,
    proj,
    folder: openFolder,
    projectBrief: loadError === undefined ? brief : unreadable(loadError),
    ...(loadError !== undefined && { loadError }),
  };
}
