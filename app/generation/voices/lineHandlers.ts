/*
 * Puts words into the shots of the open film, either by having a model write them or by matching a
 * pasted screenplay to the shots. Both requests settle the key and the folder first, then load the
 * project inside a job and choose their shots. The folder is checked before each paid call, and
 * the session after it, so that an answer which comes too late is dropped. What remains goes
 * through one shared save that works on the project as it is by then, not on the copy the model
 * was shown.
 */
import { NO_PROJECT, filmFolder, sessionMark } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, messageOf, refuse, type Refusal } from '../../core/answers.ts';
import { cutText } from '../../core/values.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Spoken } from '../../film/speech/dialogue.ts';
import { sayInstead, withKnownSpeakers } from '../../film/speech/recordings.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { Shot } from '../../project/records.ts';
import { loadApiKey } from '../../settings/keyVault.ts';
import type { Studio } from '../../studio.ts';
import { refuseNowhere } from '../saveResult.ts';
import { saveGenPatch, type PersistResult } from '../shotGen/persist.ts';
import { scopeShots } from './lines.ts';
import { narrationFor } from './syncNarration.ts';
import { writeLines } from './writtenLines.ts';

const NO_KEY = 'No Anthropic (Claude) API key. Set one in Settings.';
/**
 * With 600 shots the groups hold 250, 250 and 100. Each is saved before the next is asked for, so
 * a later failure leaves the earlier ones in the film.
 */
const MOST_AT_ONCE = 250;

/** What the shots of a film say, written by a model or taken from the screenplay. */
export function lineHandlers(studio: Studio): Handlers<'generateSubtitles' | 'syncNarration'> {
  const { jobs, session, web } = studio;

  // The session is marked here, before the job starts, so that hasLeft measures against the moment
  // of the request and not against the end of the model's work.
  function desk(): { ok: true; apiKey: string; folder: string; hasLeft: () => Refusal | null } | Refusal {
    const apiKey = loadApiKey(studio);
    if (!apiKey) return refuse(NO_KEY);
    const folder = filmFolder(session);
    return folder ? { ok: true, apiKey, folder, hasLeft: sessionMark(session) } : refuse(NO_PROJECT);
  }

  /** A shot that was given other words while the model wrote keeps those. */
  const keep = (folder: string, shots: readonly Shot[], words: ReadonlyMap<string, Spoken>): Promise<PersistResult> => {
    // If a shot was loaded with an empty vo and holds "Wait" by the time of the save, the two
    // differ and "Wait" stays. Shots deleted meanwhile are not met in the loop at all.
    const before = new Map(shots.map(({ id, vo }) => [id, vo]));
    return saveGenPatch(folder, (project) => {
      for (const shot of boardShots(project)) {
        const own = words.get(shot.id);
        if (own && shot.vo === before.get(shot.id)) sayInstead(shot, withKnownSpeakers(shot, own, project.characters));
      }
    });
  };
  // An entry whose vo is empty is no line, so the count can be lower than the number of shots
  // asked about.
  const withWords = (words: ReadonlyMap<string, Spoken>): number => [...words.values()].filter(({ vo }) => vo).length;

  return {
    async generateSubtitles({ onlyMissing, shotIds }) {
      const at = desk();
      if (!at.ok) return at;
      const { apiKey, folder, hasLeft } = at;
      return jobs.runBeside(({ signal }) =>
        answering(async () => {
          const proj = await loadProject(folder);
          // Only an explicit false rewrites shots that have words; leaving onlyMissing out means
          // the silent ones, and a vo of mere spaces is silent too.
          const silent = boardShots(proj).filter(({ vo }) => onlyMissing === false || !vo.trim());
          const shots = scopeShots(silent, shotIds);
          if (!shots.length) return { ok: true as const, generated: 0, message: 'All shots already have VO.' };
          let generated = 0;
          for (let read = 0; read < shots.length; read += MOST_AT_ONCE) {
            const group = shots.slice(read, read + MOST_AT_ONCE);
            // A failure becomes a value here instead of leaving the loop, so the answer can still
            // tell how many lines the earlier groups brought.
            const words = await refuseNowhere({ projectFolder: folder })
              .then(() => writeLines(web, proj, group, { apiKey, signal }))
              .catch((error: unknown) => refuse(messageOf(error)));
            // A Map has no "error" property, which tells a refusal from words. The total is what
            // was read before this group: 500 when the third group of 600 shots fails.
            if ('error' in words) return { ...words, generated, total: read };
            const left = hasLeft();
            if (left) return left;
            const saved = await keep(folder, group, words);
            // Added before the save is looked at, because the refusal below also reports lines
            // that were written and paid for.
            generated += withWords(words);
            if (saved.ok) continue;
            return {
              ...refuse(`The lines were written (a paid Claude call) but the project could not be saved: ${saved.error}`),
              generated,
            };
          }
          return { ok: true as const, generated, total: shots.length };
        }),
      );
    },

    async syncNarration({ scriptText }) {
      const at = desk();
      if (!at.ok) return at;
      const { apiKey, folder, hasLeft } = at;
      const script = cutText(scriptText);
      if (!script) return refuse('Paste your screenplay first');
      return jobs.runBeside(({ signal }) =>
        answering(async () => {
          const film = await loadProject(folder);
          const all = boardShots(film);
          if (!all.length) return refuse('No shots in this project');
          // Only what is seen appears in the film, and a line given to anything else would be lost.
          const seen = all.filter(({ src, video }) => src || video);
          // Where no shot has a picture or video yet, all of them take part, or an early film
          // would get no narration.
          const shots = seen.length ? seen : all;
          await refuseNowhere({ projectFolder: folder });
          const said = await narrationFor(web, { apiKey, signal }, script, shots, film.characters);
          // Words are paired with shots by position, so narrationFor has to answer one entry for
          // each shot, in this order.
          const words = new Map(shots.map(({ id }, index) => [id, said[index]!]));
          const left = hasLeft();
          if (left) return left;
          const saved = await keep(folder, shots, words);
          const assigned = withWords(words);
          if (saved.ok) return { ok: true as const, assigned, total: shots.length };
          return {
            ...refuse(`The narration was matched (a paid Claude call) but the project could not be saved: ${saved.error}`),
            assigned,
          };
        }),
      );
    },
  };
}
