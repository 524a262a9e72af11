import { isDict, readNumber, valueAt } from '../../core/values.ts';

/** What a turn has used, in tokens. It is the only measure of whether the cache serves. */
export type TokenTally = {
  /** Read anew. */
  ein: number;
  aus: number;
  /** Read from the cache. */
  gelesen: number;
  /** Written to it. */
  geschrieben: number;
  /** Calls of a model. */
  runden: number;
};

export const LEER: TokenTally = Object.freeze({ ein: 0, aus: 0, gelesen: 0, geschrieben: 0, runden: 0 });

/** Absent and odd counts are none. */
export function zahl(value: unknown): number {
  const number = value == null ? 0 : readNumber(value);
  return number > 0 ? Math.round(number) : 0;
}

type Counts = Omit<TokenTally, 'runden'>;

/** OpenAI counts what came from the cache or went into it among the tokens asked; Claude counts them apart. */
function withinAsked(asked: unknown, told: unknown, details: unknown): Counts {
  const gelesen = zahl(valueAt(details, 'cached_tokens'));
  const geschrieben = zahl(valueAt(details, 'cache_write_tokens'));
  return { ein: Math.max(0, zahl(asked) - gelesen - geschrieben), aus: zahl(told), gelesen, geschrieben };
}

function countsOf(usage: unknown): Counts {
  if (!isDict(usage)) return LEER;
  const { input_tokens: asked, output_tokens: told, cache_read_input_tokens: gelesen, prompt_tokens: prompt, completion_tokens: said } = usage;
  if (isDict(usage.input_tokens_details)) return withinAsked(asked, told, usage.input_tokens_details);
  if (asked != null || gelesen != null) {
    return { ein: zahl(asked), aus: zahl(told), gelesen: zahl(gelesen), geschrieben: zahl(usage.cache_creation_input_tokens) };
  }
  return withinAsked(prompt, said, usage.prompt_tokens_details);
}

export const leseUsage = (reply: unknown): TokenTally => ({ ...countsOf(valueAt(reply, 'usage')), runden: 1 });

export const addiere = (a: Partial<TokenTally> = LEER, b: Partial<TokenTally> = LEER): TokenTally => {
  const sum = (key: keyof TokenTally): number => zahl(a[key]) + zahl(b[key]);
  return { ein: sum('ein'), aus: sum('aus'), gelesen: sum('gelesen'), geschrieben: sum('geschrieben'), runden: sum('runden') };
};

const inputOf = ({ ein, gelesen, geschrieben }: TokenTally): number => ein + gelesen + geschrieben;

/** How much of what was asked came from the cache, in percent; null when nothing was counted. */
export const trefferQuote = (tally: TokenTally): number | null => {
  const input = inputOf(tally);
  return input ? Math.round((100 * tally.gelesen) / input) : null;
};

/** The tally as the panel shows it; empty when there is nothing to tell. */
export function zusammenfassung(tally: TokenTally): string {
  const total = inputOf(tally) + tally.aus;
  if (!total) return '';
  const counted = (count: number): string => count.toLocaleString('en-US');
  const rate = trefferQuote(tally);
  return [
    `${counted(total)} tokens`,
    rate === null ? 'cache: not reported' : rate ? `${counted(tally.gelesen)} from cache (${rate} %)` : 'nothing from cache',
    ...(tally.geschrieben ? [`${counted(tally.geschrieben)} newly cached`] : []),
    `${tally.runden} call${tally.runden === 1 ? '' : 's'}`,
  ].join(' · ');
}
