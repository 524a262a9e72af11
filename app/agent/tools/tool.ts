import type { Dict } from '../../core/values.ts';
import type { Studio } from '../../studio.ts';
import type { FreeToolName, PaidToolName } from '../toolTable.ts';
import type { PaidAction, ToolResult, Turn } from '../types.ts';

/** A tool that works at once. */
export type FreeTool = (input: Dict, turn: Turn, studio: Studio) => ToolResult | Promise<ToolResult>;

/**
 * A tool that spends: it prepares without spending, and answers the work to be confirmed, or why there is none. The host
 * shows the card, runs the work after the click and keeps the books.
 */
export type PaidTool = (input: Dict, turn: Turn, studio: Studio) => Promise<{ confirm: PaidAction } | { answer: ToolResult }>;

export type FreeTools = Readonly<Record<FreeToolName, FreeTool>>;
export type PaidTools = Readonly<Record<PaidToolName, PaidTool>>;
