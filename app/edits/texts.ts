/*
 * Writes texts into the shots of a film: image prompt, motion prompt, staging, heading and the
 * author's story. The first four share applyFieldEdits, which takes the description of a field and
 * returns an edit that checks the whole input, resolves codes to shots and then writes. Refusals
 * come before the first write, so a refused batch leaves the film as it was. Prompts and motions
 * wrap that edit to set film looks and to report directions that still go out with the shot.
 * Stories take a path of their own, with another input list and another answer.
 */
import { asText, cutText, listOrEmpty, isDict, oneLine, type Dict } from '../core/values.ts';
import { boardShots } from '../project/boardOrder.ts';
import { SHOT_LIMITS } from '../project/normalForm/shotLimits.ts';
import type { LoadedProject, Shot } from '../project/records.ts';
import { refuseNamesakes, shotFinder, shotNames, type ShotName } from '../project/shotNames.ts';
import { refuseGerman } from './german.ts';
import { addressed, anyKeyPresent, coalesceField, editsOf, noneMatched, wishesOf, wordsIn } from './reading.ts';
import type { Edit, Refused } from './types.ts';
import { directionsOf, type Directions } from './views/space.ts';

/** What is written about a shot: for the picture, for the clip, and for people. */

type Written = 'desc' | 'motionPrompt' | 'blocking' | 'title';

type Field = {
  field: Written;
  /** Under which names the text is understood, the usual one first. */
  names: readonly string[];
  /** What is said of a text that is missing; of an empty one, too, unless that clears the field. */
  blankHint: string;
  /**
   * An empty text then deletes the field, provided that one of the names is in the edit; without
   * any of them the edit is still refused.
   */
  canClear?: boolean;
  /** What the text is called where it has to be English. */
  english?: string;
  /**
   * Runs after trimming and before the checks for blank and too long, so those see the tidied
   * text.
   */
  tidy?: (text: string) => string;
  /** What is longer would be cut by the next load. */
  longest?: number;
};

export type TextsSet = {
  /** Codes, in the order of the board. */
  updated: string[];
  /**
   * Codes that matched no shot; the others are written all the same.
   */
  notFound: string[];
  /**
   * The wrappers below find the written shots again by these, since a code can belong to several
   * shots.
   */
  updatedIds: string[];
  /** Those of them whose text was taken away. */
  cleared?: string[];
  /** The shots that were given another film look, or the film's own. */
  cineUpdated?: string[];
  /** What goes out with new prompts and may be from before them. */
  stays?: (ShotName & Directions)[];
  note?: string;
};

/**
 * Turns the description of a field into an edit. Without longest the limit is Infinity, so no text
 * is too long.
 */
const applyFieldEdits =
  ({ field, names, blankHint, canClear, english, tidy = (text) => text, longest = Infinity }: Field): Edit<TextsSet> =>
  (project, input) => {
    const edits = editsOf(input);
    const inGerman = english && refuseGerman(input, edits, names, english);
    if (inGerman) return inGerman;

    // isGiven is kept beside the text because an edit with just a code and one with a blank text
    // both end up empty: the first forgot the text, the second asks to clear it.
    const wishes = wishesOf(edits, (edit) => ({ text: tidy(asText(coalesceField(edit, names)).trim()), isGiven: anyKeyPresent(edit, names) }));
    if (!wishes.length) return { error: 'Nothing to set: provide code+prompt, or a non-empty edits array.' };
    const blank = wishes.filter(({ text, isGiven }) => !text && !(canClear && isGiven));
    if (blank.length) return { error: `${canClear ? 'No text' : 'Empty prompt'} for: ${blank.map(({ code }) => code).join(', ')}. ${blankHint}` };

    const long = wishes.filter(({ text }) => text.length > longest).map(({ code }) => code);
    if (long.length) return { error: `Too long for: ${long.join(', ')}. At most ${longest} characters are kept, so nothing was changed.` };

    // Two wishes for one shot come back as one, the later: S05 with x and then y is written once,
    // as y.
    const meant = addressed(project, wishes);
    if (meant.error !== undefined) return meant;
    const { found, notFound } = meant;
    // Single unmatched codes are merely reported; if no code matches at all, the edit is a
    // refusal.
    if (!found.length) return noneMatched(notFound);
    for (const { shot, wish } of found) {
      // An empty text gets this far only where canClear is set, and then the key is removed
      // instead of holding an empty string.
      if (wish.text) shot[field] = wish.text;
      else delete (shot as Partial<Shot>)[field];
    }
    // A code that several shots share cannot name one of them, so the answer then carries the id.
    const nameOf = shotNames(project);
    const codesOf = (some: typeof found): string[] => some.map(({ shot }) => nameOf(shot).code);
    const cleared = codesOf(found.filter(({ wish }) => !wish.text));
    // Spreading the length 0 adds no key, so cleared is missing unless something was cleared.
    return { updated: codesOf(found), notFound, updatedIds: found.map(({ shot }) => shot.id).filter(Boolean), ...(cleared.length && { cleared }) };
  };

const setPrompts = applyFieldEdits({
  field: 'desc',
  names: ['prompt', 'desc', 'description', 'text'],
  english: 'image prompt',
  blankHint: 'A prompt must not be blank (it is the shot description that drives image generation).',
});

/** Gives shots a film look of their own; an empty one gives them back that of the film. */
function setLooks(project: LoadedProject, input: Dict): string[] {
  // An edit that does not mention cine must not be read as an empty look, which would delete the
  // shot's own.
  const withLook = editsOf(input).filter((edit) => anyKeyPresent(edit, ['cine']));
  const meant = addressed(project, wishesOf(withLook, (edit) => ({ cine: wordsIn(edit, 'cine') })));
  const found = meant.error === undefined ? meant.found : [];
  for (const { shot, wish } of found) {
    if (wish.cine) shot.cine = wish.cine;
    else delete shot.cine;
  }
  const nameOf = shotNames(project);
  return found.map(({ shot }) => nameOf(shot).code);
}

const STAYS =
  'These shots have directions of their own (`stays`): stills follow the camera and the staging where the prompt says otherwise, and clips the motion. Change what ' +
  'no longer fits before anything is made: set_shot_camera, set_shot_blocking, set_shot_motion; an empty text clears it, but a camera move of the storyboard gives way only to a motion text.';

export const applyPromptEdits: Edit<TextsSet> = (project, input, given) => {
  const set = setPrompts(project, input, given);
  // Leaving here keeps a refused prompt from changing a look.
  if (set.error !== undefined) return set;
  const cineUpdated = setLooks(project, input);
  const nameOf = shotNames(project);
  // Going through the board gives stays its order. Shots without camera, staging and motion are
  // dropped; if none is left, the note is missing too.
  const stays = boardShots(project)
    .filter(({ id }) => set.updatedIds.includes(id))
    .map((shot) => ({ ...nameOf(shot), ...directionsOf(shot, 80) }))
    .filter(({ camera, staging, motion }) => camera || staging || motion);
  return { ...set, ...(cineUpdated.length && { cineUpdated }), ...(stays.length && { stays, note: STAYS }) };
};

const setMotions = applyFieldEdits({
  field: 'motionPrompt',
  names: ['prompt', 'motion', 'motionPrompt', 'text'],
  english: 'motion prompt',
  canClear: true,
  blankHint: 'Describe the MOTION and the camera move for the clip, or pass an empty text to clear them.',
});

export const applyMotionEdits: Edit<TextsSet> = (project, input, given) => {
  const set = setMotions(project, input, given);
  if (set.error !== undefined) return set;
  const nameOf = shotNames(project);
  // Runs after the write, so an absent motionPrompt on these shots means that it was just cleared.
  // A shot S05 with the move push in is then named as S05 (push in).
  const moved = boardShots(project)
    .filter(({ id, motionPrompt, cameraMove }) => set.updatedIds.includes(id) && !motionPrompt && cameraMove)
    .map((shot) => `${nameOf(shot).code} (${shot.cameraMove})`);
  return moved.length ? { ...set, note: `Clips now follow the camera move of the storyboard, until a motion text takes its place: ${moved.join(', ')}.` } : set;
};

/**
 * Without english any language passes, and a text over the limit is refused so that the user can
 * shorten it.
 */
export const applyBlockingEdits = applyFieldEdits({
  field: 'blocking',
  longest: SHOT_LIMITS.blocking,
  names: ['prompt', 'blocking', 'staging', 'arrangement', 'positions', 'layout', 'text'],
  canClear: true,
  blankHint:
    'Say where each person and object sits in the frame, e.g. "Mara left in the foreground, the guard on the right, the bag lying centre on the floor", or ' +
    'pass an empty text to clear that.',
});

export const applyTitleEdits = applyFieldEdits({
  field: 'title',
  names: ['prompt', 'title', 'heading', 'text'],
  blankHint: 'A heading must not be blank (write 3–8 words naming the subject and what happens).',
  // Joins the lines and cuts to the limit, which is why a heading needs no longest.
  tidy: (text) => oneLine(text, SHOT_LIMITS.title),
});

/**
 * Here updated is a number and the codes stand in shots, unlike in TextsSet.
 */
export type StorySet = { ok: true; updated: number; shots: string[]; notFound?: string[] };

/** The author's own words for shots, which a finished picture is compared with. */
export const applyShotStory: Edit<StorySet> = (project, input) => {
  const listed = listOrEmpty(input.shots).filter(isDict);
  // A filled shots list wins over a code beside it; an empty one falls back to that code.
  const entries = listed.length ? listed : anyKeyPresent(input, ['code']) ? [input] : [];
  if (!entries.length) return { error: 'Which shot? Pass `code` + `story`, or a `shots` array.' };
  const codeOf = (entry: Dict): string => wordsIn(entry, 'code') || '?';
  // Asks for the key and not for words: an empty story is a wish to clear, a missing one stops the
  // whole batch.
  const forgotten = entries.filter((entry) => !anyKeyPresent(entry, ['story']));
  if (forgotten.length) {
    return { error: `No \`story\` given for: ${forgotten.map(codeOf).join(', ')}. Pass the author's text, or an empty one to clear it.` };
  }

  // Shared codes have to be refused first, because the search below takes the first match.
  const unclear = refuseNamesakes(project, entries.map((entry) => wordsIn(entry, 'code')));
  if (unclear) return { error: unclear };
  const find = shotFinder(project);
  const named = entries.map((entry) => ({ entry, shot: find(wordsIn(entry, 'code'))[0] }));
  const notFound = named.filter(({ shot }) => !shot).map(({ entry }) => codeOf(entry));
  // Drops the entries without a shot and lets the type checker know that shot is present in the
  // rest.
  const set = named.flatMap(({ entry, shot }) => (shot ? [{ entry, shot }] : []));
  if (!set.length) return { error: 'None of these shot codes exists. Call list_shots for the exact ones.', notFound } satisfies Refused;
  for (const { entry, shot } of set) {
    // Windows line ends become plain line feeds, and what is over the limit is cut, not refused.
    const story = cutText(asText(entry.story).replaceAll('\r', ''), SHOT_LIMITS.story);
    if (story) shot.story = story;
    else delete shot.story;
  }
  const nameOf = shotNames(project);
  return { ok: true, updated: set.length, shots: set.map(({ shot }) => nameOf(shot).code), ...(notFound.length && { notFound }) };
};
