import { isId, safeId, uid } from '../../core/ids.ts';
import { allAtOnce, type Steps } from '../../core/steps.ts';
import { isDict, nonEmptyTexts, textOrEmpty, type Dict } from '../../core/values.ts';
import { repairAnchors } from '../film-order.ts';
import { speakerCalled } from '../names/index.ts';
import type { Act, Character, Layer, Location, MoodBoardItem, Project, Shot } from '../records.ts';
import { USUAL_COLOUR } from '../records.ts';
import { separateTwins } from '../twins.ts';
import { clampGrade } from './grade.ts';
import { flag, namesAsRecords, recordsOf, repair, text, textIfAny, texts, words, type Rules } from './rules.ts';
import { aiSettings, brief, budget, workspace } from './settings.ts';
import { repairShot } from './shot.ts';
import { clampTimeline } from './timeline.ts';

export { clampGrade } from './grade.ts';
export { runMigrations, versionOf } from './migrations.ts';
export { clampTimeline } from './timeline.ts';

const LAYER: Rules<Layer> = {
  id: safeId,
  lt: text('A'),
  title: (value, { lt }) => text(`LAYER ${words(lt)}`)(value, {}),
  name: text(),
  note: text(),
  // Each is put in order on its own, in `normalizing`.
  shots: (value) => recordsOf(value, 'shots', (shot) => shot as Shot),
};

const ACT: Rules<Act> = {
  id: safeId,
  name: textIfAny,
  title: text(),
  subtitle: text(),
  collapsed: flag,
  layers: (value) => recordsOf(value, 'layers', (layer) => repair(layer, LAYER)),
};

function repairAct(act: Dict, position: number): Act {
  act.title ||= act.name || `ACT ${position + 1}`;
  return repair(act, ACT);
}

const newIdIfEmpty = (value: unknown): string => (value ? words(value) : uid());

const CHARACTER: Rules<Character> = {
  id: newIdIfEmpty,
  name: text('Character'),
  description: text(),
  color: text(USUAL_COLOUR),
  references: texts,
  lora: (value) => (value ? words(value) : null),
  voiceId: (value) => (value === null ? null : textIfAny(value, {})),
};

const LOCATION: Rules<Location> = {
  id: safeId,
  name: text('Location'),
  description: text(),
  references: nonEmptyTexts,
};

const MOOD_BOARD_ITEM: Rules<MoodBoardItem> = {
  id: newIdIfEmpty,
  src: text(),
  name: textIfAny,
  addedAt: textIfAny,
  tags: textOrEmpty,
  note: textOrEmpty,
};

/** Shots written along with a bare name refer to it by that name. */
const named = (name: string): Dict => ({ id: name, name });

const listOnly = (value: unknown): unknown => (Array.isArray(value) ? value : undefined);

const PROJECT: Rules<Omit<Project, 'schemaVersion'>> = {
  id: (value) => (isId(value) ? value : undefined),
  name: text('Untitled'),
  subtitle: text(),
  color: text(USUAL_COLOUR),
  description: text(),
  ai: aiSettings,
  cutGenre: (value) => textOrEmpty(value) || 'uniform',
  narrationVoiceId: textOrEmpty,
  workspace,
  budget,
  brief,
  moodBoard: (value) => {
    const items = namesAsRecords(listOnly(value), (src) => ({ src }));
    return recordsOf(items, 'moodBoard', (item) => repair(item, MOOD_BOARD_ITEM));
  },
  characters: (value) => recordsOf(namesAsRecords(value, named), 'characters', (who) => repair(who, CHARACTER)),
  locations: (value) =>
    recordsOf(namesAsRecords(listOnly(value), named), 'locations', (place) => repair(place, LOCATION)),
  acts: (value) => recordsOf(value, 'acts', repairAct),
  grade: clampGrade,
  timeline: (value) => clampTimeline(isDict(value) ? value : {})!,
};

/** Films that people and tools have written tag somebody by name, or by surname. Whoever is in no cast yet may still join it. */
const tagged = ({ characters }: Project, tags: readonly string[]): string[] => [
  ...new Set(tags.map((tag) => speakerCalled(characters, tag)?.id ?? tag)),
];

/** `normalizeProject` in steps, of which a long film has many. */
export function* normalizing(data: Dict): Steps<Project> {
  if (data.project && !data.name) {
    data.name = data.project;
    delete data.project;
  }
  const project = repair(data, PROJECT) as Project;
  yield;
  for (const { layers } of project.acts) {
    for (const { shots } of layers) {
      for (const shot of shots) {
        repairShot(shot);
        shot.characters = tagged(project, shot.characters);
        yield;
      }
    }
  }
  separateTwins(project.acts);
  // Only now does every shot have the id its inserts are to be anchored to.
  repairAnchors(project.acts);
  return project;
}

/**
 * Brings a project, whoever wrote it, into the one form the studio works with, in place. Bad values
 * are repaired; a storyboard that is no list of records raises an error, because the film is
 * then better taken from a backup than guessed.
 */
export const normalizeProject = (data: Dict): Project => allAtOnce(normalizing(data));
