/*
 * Chooses, out of a film's ordered entries, those a cut request asks for, or answers with a
 * sentence on why it can't. Named shots outrank a scope, a scope outranks an act, and a request
 * with none of them gets the film without its background layers. Each helper only filters the
 * entries it is handed, so naming a shot twice doesn't repeat it. An empty result becomes an
 * error, so a caller that sees no `error` has at least one entry.
 */
import { readNumber } from '../../core/values.ts';
import { type FilmOrderEntry, isBackgrounds } from '../film-order.ts';
import type { Act } from '../records.ts';
import { shotFinder } from '../shotNames.ts';
import { actLabel, said, saidList, sameText, titleOf } from './texts.ts';

export type CutRequest = { shots?: unknown; scope?: unknown; act?: unknown };
export type CutPick =
  /** `missing`: the named shots that are not in the cut. */
  | { entries: FilmOrderEntry[]; scope: string; missing?: string[]; error?: undefined }
  | { error: string };

const WHOLE_FILM = 'the whole film';
export const SELECTION_WORDS: readonly string[] = ['selected', 'selection', 'marked', 'markiert'];

function pickNamed(entries: FilmOrderEntry[], names: string[], acts: readonly Act[]): CutPick {
  // Stays parallel to `names`, one list of matches for each, because `missing` looks its matches
  // up by index. The search covers the acts, not the entries, so a shot that exists but isn't in
  // the film ends up in `missing`.
  const meant = names.map(shotFinder({ acts: [...acts] }));
  const wanted = new Set(meant.flat());
  const picked = entries.filter(({ shot }) => wanted.has(shot));
  if (picked.length === 0) return { error: `None of those shots are in the film: ${names.join(', ')}.` };
  const found = new Set(picked.map(({ shot }) => shot));
  const missing = names.filter((_, index) => !meant[index]!.some((shot) => found.has(shot)));
  return { entries: picked, scope: `shots (${picked.length})`, missing };
}

function pickSelected(entries: FilmOrderEntry[], scope: string, selection: string[]): CutPick {
  if (!SELECTION_WORDS.includes(scope.toLowerCase())) {
    return {
      error: `Unknown scope "${scope}". Use scope:"selected" for the marked shots, \`act\` for one act, or \`shots\` for a list.`,
    };
  }
  if (selection.length === 0) {
    return { error: 'Nothing is selected on the board. Ask the user to mark the shots, or name them with `shots`.' };
  }
  const picked = entries.filter(({ shot }) => selection.includes(said(shot.id)));
  if (picked.length === 0) return { error: 'The selected shots have no picture or clip yet.' };
  return { entries: picked, scope: `the ${picked.length} selected shot(s)` };
}

function pickAct(entries: FilmOrderEntry[], name: string, acts: readonly Act[]): CutPick {
  // Once an act was deleted, the others keep the numbers in their titles.
  const called = acts.findIndex((act) => said(act.id) === name || sameText(titleOf(act), name));
  const counted = readNumber(name.replace(/^(act|akt)\s+/i, ''));
  if (called < 0 && counted > acts.length) return { error: `No act ${counted} in this film — it has ${acts.length}.` };
  // Written as a negation so that NaN is refused too; `counted < 1` would let it through.
  if (called < 0 && !(counted >= 1)) return { error: `No act "${name}" in this film.` };
  // A title or id outranks the count: with acts Opening, End and "Act 2", the name "ACT 2" gives
  // index 2, but a plain 2 gives index 1.
  const ai = called < 0 ? counted - 1 : called;
  const picked = entries.filter((entry) => entry.ai === ai);
  if (!picked[0]) return { error: `Act ${name} has no shot with a picture or clip yet.` };
  return { entries: picked, scope: actLabel(picked[0].act, ai) };
}

/**
 * Narrows the film to what a cut was asked for, keeping its order. A request that is not
 * understood is an error: falling back to the whole film would render for an hour unasked.
 */
export function pickCutEntries(entries: FilmOrderEntry[], request: CutRequest, selection: readonly string[], acts: readonly Act[]): CutPick {
  if (entries.length === 0) return { error: 'No shots to cut.' };
  const names = saidList(request.shots);
  if (names.length > 0) return pickNamed(entries, names, acts);
  const scope = said(request.scope);
  if (scope) return pickSelected(entries, scope, saidList(selection));
  // Comes after the named and selected branches, so a background shot can still be cut when it is
  // asked for directly.
  const film = entries.filter(({ layer }) => !isBackgrounds(layer));
  if (film.length === 0) return { error: 'No shots to cut.' };
  const act = said(request.act);
  return act ? pickAct(film, act, acts) : { entries: film, scope: WHOLE_FILM };
}
