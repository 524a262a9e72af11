import { moveWith } from '../../../../core/cameraVocab.ts';
import { asPattern, asText, folded } from '../../../../core/values.ts';
import { shotPlaces, type ShotPlace } from '../../../../project/boardOrder.ts';
import type { Project, Shot } from '../../../../project/records.ts';

type TextField = 'code' | 'title' | 'desc' | 'notes';

const SEARCHED: readonly TextField[] = ['code', 'desc', 'notes'];
/** A title repeats what the description says, so it changes along with it. */
const REWRITTEN: readonly TextField[] = [...SEARCHED, 'title'];
/** Where a match is shown from: the words on the card first. */
const SHOWN: readonly TextField[] = ['title', 'desc', 'notes', 'code'];

const BEFORE = 20;
const AFTER = 60;

/** Whoever shouts writes ß as SS, and some systems take umlauts apart. */
function spelling(part: string): string {
  if (folded(part) === 'ss') return '(?:ß|ss)';
  const apart = part.normalize('NFD');
  return apart === part ? part : `(?:${part}|${apart})`;
}

/** Finds a text just as it was typed, in any letter case and spelling. */
const patternOf = (query: string): RegExp =>
  new RegExp(asPattern(query.normalize('NFC')).replace(/ss|[^\0-\x7f]/giu, spelling), 'giu');

/** The shots whose code, description or notes hold a text, in the order of the board. */
export function findInShots(film: Pick<Project, 'acts'>, query: string): ShotPlace[] {
  const pattern = patternOf(query);
  return query ? shotPlaces(film).filter(({ shot }) => SEARCHED.some((field) => asText(shot[field]).search(pattern) >= 0)) : [];
}

type Excerpt = { before: string; match: string; after: string };

/** The words around the first match in a shot that was found. */
export function excerptOf(shot: Shot, query: string): Excerpt {
  const pattern = patternOf(query);
  for (const text of SHOWN.map((field) => asText(shot[field]))) {
    const found = pattern.exec(text);
    if (!found) continue;
    const [match] = found;
    const start = found.index - BEFORE;
    const end = found.index + match.length;
    return {
      before: (start > 0 ? '…' : '') + text.slice(Math.max(0, start), found.index),
      match,
      after: text.slice(end, end + AFTER) + (end + AFTER < text.length ? '…' : ''),
    };
  }
  return { before: '', match: '', after: '' };
}

type Changes = Partial<Pick<Shot, TextField | 'cameraMove'>>;

type Replacing = {
  /** How often the text occurs. */
  count: number;
  changed: { shot: Shot; changes: Changes }[];
};

/** What a replacement makes of the shots that were found. `$&` in it stands for the text as it was written there. */
export function replaceInShots(shots: readonly Shot[], query: string, replacement: string): Replacing {
  const pattern = patternOf(query);
  let count = 0;
  const changed = shots.flatMap((shot) => {
    const changes: Changes = {};
    for (const field of REWRITTEN) {
      const text = asText(shot[field]);
      count += text.match(pattern)?.length ?? 0;
      const rewritten = text.replace(pattern, replacement);
      if (rewritten !== text) changes[field] = rewritten;
    }
    return Object.keys(changes).length ? [{ shot, changes: { ...changes, ...moveWith(shot, changes) } }] : [];
  });
  return { count, changed };
}
