import { messageOf } from '../core/answers.ts';
import { isDict, listOrEmpty, type Dict } from '../core/values.ts';
import { boardShots } from '../project/boardOrder.ts';
import { personCalled, speakerCalled } from '../project/names/index.ts';
import type { LoadedProject } from '../project/records.ts';
import {
  applyAddShots, applyDeleteShots, applyPruneEmptyActs, applyReorderShots, keepingInserts, type Added, type Deleted, type Moved, type Pruned, type Reordered,
} from '../project/shotSlots/index.ts';
import { refuseTakenCodes } from './codes.ts';
import { looksGerman, wantsGerman } from './german.ts';
import { keptCut } from './ownCut.ts';
import { anyKeyPresent, namesIn } from './reading.ts';
import type { Asked, Edit, Given } from './types.ts';

/** How many inserts play behind another shot now. */
type Anchored = { reAnchored?: number };

/**
 * Whatever adds, moves or deletes shots. Inserts hang on shots of the main line: those whose shot leaves it get its
 * neighbour, and a film in which that fails must not be saved, for they would be lost for good.
 */
export const slotMutate =
  <Done extends object>(doing: string, edit: Edit<Done>): Edit<Done & Anchored> =>
  (project, input, given) => {
    try {
      const { answer, repaired, adopted } = keepingInserts(project, () => edit(project, input, given));
      const reAnchored = repaired + adopted;
      return reAnchored && answer.error === undefined ? { ...answer, reAnchored } : answer;
    } catch (error) {
      return {
        error: `Refused to save: the insert anchors could not be repaired after ${doing} (${messageOf(error)}). Nothing was changed on disk.`,
      };
    }
  };

export type ShotsAdded = { ok: true; codes: string[]; unknownCharacters?: string[] } & Added;

function addThem(project: LoadedProject, input: Dict, { newId }: Given): Asked<ShotsAdded> {
  const answer = applyAddShots(project, input, newId);
  if (!answer.ok) return answer;
  const tags = listOrEmpty(input.shots).filter(isDict).flatMap(({ characters }) => namesIn({ characters }, 'characters'));
  const unknown = [...new Set(tags)].filter((tag) => !personCalled(project.characters, tag));
  // The next load would tag whoever has that surname.
  const surnames = unknown.filter((tag) => speakerCalled(project.characters, tag));
  const added = new Set(answer.added.map(({ id }) => id));
  for (const shot of boardShots(project)) if (added.has(shot.id)) shot.characters = shot.characters.filter((tag) => !surnames.includes(tag.trim()));
  return { ...answer, codes: answer.added.map(({ code }) => code), ...(unknown.length && { unknownCharacters: unknown }) };
}

const addGuarded = slotMutate('adding shots', addThem);

/** Adds empty shots, which get other codes where theirs are taken. */
export const addShots: Edit<ShotsAdded & Anchored> = (project, input, given) => {
  const isGerman = (spec: unknown): boolean =>
    isDict(spec) && !wantsGerman(spec) && looksGerman(anyKeyPresent(spec, ['desc']) ? spec.desc : spec.prompt);
  const german = wantsGerman(input) ? 0 : listOrEmpty(input.shots).filter(isGerman).length;
  if (german) {
    return {
      error:
        `Not added: ${german} shot description(s) are written in German. Image prompts must be ENGLISH — translate the desc into rich ` +
        'English and call again (dialogue/VO may stay German via set_shot_vo). Only if the user explicitly asked for German prompts, pass lang:"de".',
    };
  }
  return addGuarded(project, input, given);
};

/** Adds empty shots for somebody who goes on to use exactly the codes they asked for. */
export const addCodedShots: Edit<ShotsAdded & Anchored> = (project, input, given) =>
  refuseTakenCodes(project, input.shots) ?? addGuarded(project, input, given);

type Done<T> = { ok: true } & T;

export const deleteShots = slotMutate<Done<Deleted>>('deleting shots', applyDeleteShots);
export const reorderShots = slotMutate<Done<(Moved | Reordered) & { note?: string }>>('reordering shots', (project, input) => {
  const answer = applyReorderShots(project, input);
  const note = keptCut(project);
  return answer.ok && note ? { ...answer, note } : answer;
});
export const pruneEmptyActs = slotMutate<Done<Pruned>>('pruning empty acts', applyPruneEmptyActs);
