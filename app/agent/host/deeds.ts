/*
 * Boils a tool's result down to one flat journal entry, or to none. TOOL_TABLE decides whether the
 * tool counts as a deed at all; count and shot names are then picked from whichever fields that
 * tool happens to fill.
 */
import { asText, isDict, listOrEmpty, type Dict } from '../../core/values.ts';
import { isTool, TOOL_TABLE } from '../toolTable.ts';
import type { ToolResult } from '../types.ts';

/** How much was done, wherever a tool says so. */
function countIn({ generated, imported, shots, updated, assigned, added, edited, charactersCreated, locationsCreated }: ToolResult): number {
  const told = [
    generated,
    typeof imported === 'number' ? imported : undefined,
    typeof shots === 'number' ? shots : undefined,
    ...[updated, assigned, added].map((value) => (Array.isArray(value) ? value.length : value)),
    ...[edited, charactersCreated, locationsCreated],
  ];
  // The first value that isn't null or undefined wins, even 0, so the order above matters. For {
  // imported: true, shots: 22 } the boolean was dropped, and 22 is found.
  const count = told.find((value) => value != null);
  return typeof count === 'number' ? count : 0;
}

const nameOf = (entry: unknown): string => asText(isDict(entry) ? (entry.code ?? entry.shot ?? entry.id) : entry);

/**
 * The first array wins, even an empty one. A numeric shots is passed over, and [shot] is there as
 * the last resort, its empty name filtered out.
 */
const shotsIn = ({ shots, updated, generatedShots, shot }: ToolResult): string[] =>
  listOrEmpty([shots, updated, generatedShots, [shot]].find(Array.isArray)).map(nameOf).filter(Boolean);

/** What the journal is told of a tool's result; nothing when no deed was done. */
export function journalFromResult(tool: string, result: ToolResult): Dict | undefined {
  const deed = isTool(tool) && TOOL_TABLE[tool].deed;
  if (!deed || result.needsIntake || result.blocked || result.skipped === true) return undefined;
  const { error, model, anchored, file, partial } = result;
  return {
    t: deed,
    ok: !error,
    n: countIn(result),
    ...(partial === true && { part: true }),
    shots: shotsIn(result),
    ...(Boolean(error) && { err: asText(error) }),
    ...(Boolean(model) && { model: asText(model) }),
    ...(typeof anchored === 'boolean' && { anchor: anchored }),
    ...(Boolean(file) && { note: asText(file) }),
  };
}
