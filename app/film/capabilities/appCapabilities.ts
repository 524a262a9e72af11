import { asText } from '../../core/values.ts';
import { CAPABILITIES, type Capability } from './capabilityTable.ts';

export { CAPABILITIES, type Capability } from './capabilityTable.ts';

/**
 * What the studio can do with a film and how each thing is reached. The assistant has fewer tools than the application
 * has features; without this table it takes what it has no tool for as something that does not exist.
 */

export type CapabilitySummary = {
  total: number;
  iCanDo: { what: string; tool: string; note?: string }[];
  userMustDo: { what: string; where: string; note?: string }[];
  rule: string;
};

const RULE =
  'NEVER tell the user something is impossible in ZEMRO because you have no tool for it. If it is in userMustDo, ' +
  'the app CAN do it — say so and name the place. If it is in neither list, say you are not sure rather than that it ' +
  'does not exist. Where a row says "no button yet — ask me", the feature exists ONLY through me: offer to do it, ' +
  'do not send them looking.';

export const allCapabilities = (): Capability[] => [...CAPABILITIES];

/** One tool may serve several rows, so this is no list of tools. */
export const agentCapabilities = (): Capability[] => CAPABILITIES.filter((row) => row.agent !== '');

export const manualOnly = (): Capability[] => CAPABILITIES.filter((row) => row.agent === '');

/** The rows any word of a question occurs in. None found means only that the table has no entry for it. */
export function findCapability(query: unknown): Capability[] {
  const words = asText(query).toLowerCase().split(/[^a-z0-9]+/).filter((word) => word.length > 2);
  return CAPABILITIES.filter(({ key, label, note = '', area }) => {
    const text = `${key} ${label} ${note} ${area}`.toLowerCase();
    return words.some((word) => text.includes(word));
  });
}

const noteOf = ({ note }: Capability): { note?: string } => (note ? { note } : {});

export const capabilitySummary = (): CapabilitySummary => ({
  total: CAPABILITIES.length,
  iCanDo: agentCapabilities().map((row) => ({ what: row.label, tool: row.agent, ...noteOf(row) })),
  userMustDo: manualOnly().map((row) => ({ what: row.label, where: row.ui, ...noteOf(row) })),
  rule: RULE,
});
