import type { Act, Shot } from '../../../project/records.ts';
import { labelOf, nameOf, numberOf } from './shotNames.ts';
import { S, shotIdx } from './state.ts';
import { T } from './texts/index.ts';

/** The caption of a shot of the open film, by its place there. */
export const shotLabel = (index: number): string => (S.shots[index] ? labelOf(S.shots[index], index) : '');

/** A short name for titles and lists. */
export const shotName = (shot: Shot | undefined): string => (shot && nameOf(shot)) || T('OHNE NAMEN');

export const shotNo = (index: number, longest?: number): string => (S.shots[index] ? numberOf(S.shots[index], index, longest) : '');

/** How lists and notices name a shot: by its whole code. Nothing once it is gone. */
export const codeOf = (shotId: string): string => shotNo(shotIdx(shotId), Infinity);

/** Acts without a title are counted. */
export const actTitle = ({ title }: Act, index: number): string => title || T(`AKT ${index + 1}`);
