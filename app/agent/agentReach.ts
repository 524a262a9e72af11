import { listOrEmpty } from '../core/values.ts';
import { REACH, type ReachRow } from './reachTable.ts';

export { GRUND, REACH, type ReachRow } from './reachTable.ts';

/** Keeps the assistant's reach in step with the studio: nothing that a page can do comes into being unseen by it. */

/** Requests that run the program rather than make a film. */
export const BETRIEB = /^(app|auth|users|admin|crash|settings|storage|nav|ui|shell):/;

export const istBetrieb = (kanal?: string | null): boolean => BETRIEB.test(kanal ?? '');

type OpenRow = Extract<ReachRow, { offen: string }>;

export type ReachReport = {
  gesamt: number;
  /** Requests without a row: what this table is there to find. */
  nichtEingetragen: string[];
  /** Rows whose request is gone. */
  verwaist: string[];
  /** Rows that name a tool there is no more. */
  totesWerkzeug: string[];
  /** Rows that say nothing. */
  unbegruendet: string[];
  offen: OpenRow[];
  offenZahl: number;
  erreichtZahl: number;
  begruendetZahl: number;
};

const says = (row: ReachRow, key: string): boolean => Boolean((row as Record<string, string>)[key]);

export function pruefe(kanaele: readonly string[], werkzeuge: readonly string[]): ReachReport {
  const channels = listOrEmpty(kanaele as string[]).filter((kanal) => !istBetrieb(kanal));
  const tools = new Set(listOrEmpty(werkzeuge as string[]));
  const rows = new Set(REACH.map(({ kanal }) => kanal));
  const offen = REACH.filter((row): row is OpenRow => says(row, 'offen'));
  return {
    gesamt: channels.length,
    nichtEingetragen: channels.filter((kanal) => !rows.has(kanal)),
    verwaist: REACH.map(({ kanal }) => kanal).filter((kanal) => !channels.includes(kanal)),
    totesWerkzeug: REACH.flatMap((row) => ('tool' in row && !tools.has(row.tool) ? `${row.kanal} → ${row.tool}` : [])),
    unbegruendet: REACH.filter((row) => !['tool', 'grund', 'offen'].some((key) => says(row, key))).map(({ kanal }) => kanal),
    offen,
    offenZahl: offen.length,
    erreichtZahl: REACH.filter((row) => says(row, 'tool')).length,
    begruendetZahl: REACH.filter((row) => says(row, 'grund')).length,
  };
}

/** What the assistant cannot reach yet and should. */
export const offeneListe = (): { kanal: string; warum: string }[] => pruefe([], []).offen.map(({ kanal, offen: warum }) => ({ kanal, warum }));
