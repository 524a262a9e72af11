import { asText, folded } from '../core/values.ts';
import type { Character, Location, Loose } from './records.ts';

/** Who, or what, is meant by a name that a person, a model or a screenplay has written. */

/** Word processors curl the apostrophe of "O'Neil". */
const plain = (name: string): string => folded(name).replaceAll('’', "'");

/** How names are compared wherever people and models write them. */
export const nameKey = (name: unknown): string => plain(asText(name).trim());

/** The same where a film's texts may speak of the driver of the cast as "The driver". */
export const bareName = (name: unknown): string => nameKey(name).replace(/^(?:the|der|die|das)\s+/, '');

/** Screenplays write one person in many ways: "THE WARDEN (CONT'D)", "Warden (V.O.)". */
export const normalizeSpeaker = (label: string): string =>
  plain(
    label
      .replace(/\([^)]*(\)?)/g, (bracketed, end: string) => (end ? ' ' : bracketed))
      .replace(/(?<!\w)(v\.?\s*o|o\.?\s*[sc])\b\.?|(?<!\w)cont['’]?d(?!\w)/gi, ' ')
      .replace(/^\s*the\s+/i, '')
      .replace(/[._\s]+/g, ' ')
      .trim(),
  );

type Named = Loose<Pick<Location, 'id' | 'name'>>;

const withKey = <One extends Named>(records: readonly One[], key: string, keyOf: (name: string) => string): One | undefined =>
  key ? records.findLast(({ name }) => keyOf(asText(name)) === key) : undefined;

/** The one with this id, else the newest with this very name: "Mara" and "Mara (2)" are two people. */
export function exactlyCalled<One extends Named>(records: readonly One[], wanted: unknown): One | undefined {
  const id = asText(wanted).trim();
  return (id ? records.findLast((one) => asText(one.id) === id) : undefined) ?? withKey(records, nameKey(id), nameKey);
}

function called<One extends Named>(records: readonly One[], wanted: unknown): One | undefined {
  const exact = exactlyCalled(records, wanted);
  if (exact) return exact;
  const label = normalizeSpeaker(asText(wanted));
  // "MARA (V.O.)" is Mara rather than "Mara (2)".
  return withKey(records, label, nameKey) ?? withKey(records, label, normalizeSpeaker);
}

/** What many are called: "Old man", "Woman in red", "Mrs Vell", "Mara’s mother". */
const NO_FIRST_NAME = new RegExp(
  `['’]s$|^(?:${[
    'an?|new|old|young|little|big|small|tall|other|another|first|second',
    'man|woman|boy|girl|(?:m(?:rs?|s)|dr|prof)\\.?|miss',
    '(?:neue|alte|junge|kleine|grosse)[rs]?|mann|frau|mädchen|herr',
  ].join('|')})$`,
);

/** What somebody with several names is called for short; empty where there is nothing of the kind. */
export function firstNameOf(name: unknown): string {
  const [first = '', ...more] = bareName(name).split(/\s+/);
  return more.length && !NO_FIRST_NAME.test(first) ? first : '';
}

/** How a film may call somebody: by the whole name, and by the first one where nobody else of the cast has it. */
export function callsOf(name: unknown, everybody: readonly unknown[]): string[] {
  const whole = bareName(name);
  const first = firstNameOf(name);
  const isShared = everybody.some((other) => bareName(other) !== whole && [bareName(other), firstNameOf(other)].includes(first));
  return first && !isShared ? [whole, first] : [whole];
}

/** Who of the cast is meant. Whoever makes or renames somebody asks `exactlyCalled`. */
export function personCalled<One extends Loose<Character>>(cast: readonly One[], wanted: unknown): One | undefined {
  const whole = called(cast, wanted);
  const key = bareName(normalizeSpeaker(asText(wanted)));
  if (whole || !key) return whole;
  const everybody = cast.map(({ name }) => name);
  return cast.findLast(({ name }) => firstNameOf(name) === key && callsOf(name, everybody).includes(key));
}

/** Which place is meant. */
export const placeCalled = <One extends Loose<Location>>(places: readonly One[], wanted: unknown): One | undefined => called(places, wanted);

/** Whose name it is that somebody new might have as well: "Mara (as a child)" is not Mara. */
const unlessApart = <One>(wanted: unknown, exact: One | undefined, other: () => One | undefined): One | undefined =>
  exact ?? (asText(wanted).includes('(') ? undefined : other());

export const personMeant = <One extends Loose<Character>>(cast: readonly One[], wanted: unknown): One | undefined =>
  unlessApart(wanted, exactlyCalled(cast, wanted), () => personCalled(cast, wanted));

export const placeMeant = <One extends Loose<Location>>(places: readonly One[], wanted: unknown): One | undefined =>
  unlessApart(wanted, exactlyCalled(places, wanted), () => placeCalled(places, wanted));

/**
 * For whatever can't be taken back or costs money: why nothing is done for a name that several have, of whom nobody can
 * tell which one is meant. People may also be called by their first names.
 */
export function refuseSharedNames(records: readonly Named[], names: readonly unknown[], isByFirstName = false): string | undefined {
  const sharers = names.flatMap((name) => {
    const wanted = asText(name).trim();
    if (!wanted || records.some(({ id }) => asText(id) === wanted)) return [];
    const same = records.filter((one) => nameKey(one.name) === nameKey(wanted));
    const all = same.length || !isByFirstName ? same : records.filter((one) => firstNameOf(one.name) === bareName(wanted));
    return all.length > 1 ? all : [];
  });
  if (!sharers.length) return undefined;
  const told = [...new Set(sharers)].map(({ id, name }) => `${asText(name)} (${asText(id)})`);
  return `Several have this name, so nothing was done. Pass the id of the one that is meant: ${told.join(', ')}.`;
}
