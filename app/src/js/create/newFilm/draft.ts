import { isDict } from '../../../../core/values.ts';
import type { Parts } from '../../../../ai/storyboard/breakDown.ts';
import { api } from '../../common/api.ts';
import { keepRecord, readRecord } from '../../common/keptRecords.ts';
import { S } from '../state.ts';

/**
 * A script on its way into a film of its own. Its parts are paid for, so they are kept aside for their user until they
 * are in a film, whatever becomes of the page.
 */
export type Draft = Parts & {
  script: string;
  /** What a document says of all its films, of which this is one. */
  approach?: string;
  /** The length it is to have, in seconds; 0: any. */
  targetSec?: number;
  /** The language of the texts that come of it. */
  lang: string;
  presetId: string;
};

let name = '';
let isKept = false;
/** The user knows of the draft and goes on without it for now. */
let isPutOff = false;

const isDraft = (record: unknown): record is Draft => isDict(record) && Array.isArray(record.storyboards);

/** What an earlier visit has left. */
export async function findDraft(): Promise<void> {
  const session = await api.getSession();
  name = `zemro-desk-script ${session?.id}`;
  const record = await readRecord(name);
  if (!isDraft(record)) return;
  isKept = true;
  S.newFilmDraft = record;
}

/** Ends once a crash can't take it any more, or with the reason why it still can. */
export async function keepDraft(draft: Draft | undefined): Promise<void> {
  isKept = false;
  await keepRecord(name, draft);
  isKept = true;
}

export function holdDraft(draft: Draft | null): void {
  isPutOff = false;
  S.newFilmDraft = draft;
}

export const putOffDraft = (): void => void (isPutOff = true);

/** Whether the page may go without a word about the draft. */
export const mayForgetDraft = (): boolean => !S.newFilmDraft || (isPutOff && isKept);

export const isDraftSafe = (): boolean => !S.newFilmDraft || isKept;

export const partsMissing = ({ storyboards }: Draft): number[] => storyboards.flatMap((part, index) => (part ? [] : [index]));

/** For work on a script that ends when the page goes. */
export async function inHand<T>(work: () => Promise<T>): Promise<T> {
  S.scriptInFlight = true;
  try {
    return await work();
  } finally {
    S.scriptInFlight = false;
  }
}
