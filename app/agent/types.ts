import type { Dict } from '../core/values.ts';
import type { Given } from '../edits/types.ts';
import type { LoadedProject } from '../project/records.ts';
import type { Refusals } from './refusals.ts';

/** What the assistant has cost since the studio was started, and what it may cost; null: nothing limits it. */
export type AgentSpend = { spent: number; cap: number | null };

export type AgentHistory = AgentSpend & {
  rows: { role: 'user' | 'assistant'; text: string }[];
  /** How many of the first rows the assistant doesn't know. */
  foreign: number;
  /** A page that comes in the middle of a turn finds it running, with the card that waits for a click. */
  isRunning: boolean;
  card: ConfirmEvent | null;
  /** The name of the film that the assistant works on, also where the page shows others; empty without one. */
  film: string;
  /** The key of the model that answers while nobody has chosen one. */
  usualModel: string;
};

/** What the user says to the assistant. */
export type AgentWish = {
  text: string;
  /** The key of the chosen model; the usual one answers without. */
  model?: string;
  /** Pictures as data URLs. */
  attachments?: string[];
  /** The shots marked on the board. */
  selection?: string[];
};

/** A conversation is kept in one form, whichever service answers: texts, pictures, calls of tools and their results. */
export type TextBlock = { type: 'text'; text: string };
export type ImageBlock = { type: 'image'; source: { type: 'base64'; media_type: string; data: string } };
export type ToolUseBlock = { type: 'tool_use'; id: string; name: string; input: Dict };
export type ToolResultBlock = { type: 'tool_result'; tool_use_id: string; content: string | (TextBlock | ImageBlock)[] };
/** Whatever else a service puts into its reply: it goes back as it came, while its turn runs. */
export type ForeignBlock = { type: string } & Dict;
export type ContentBlock = TextBlock | ImageBlock | ToolUseBlock | ToolResultBlock | ForeignBlock;

export type AgentMessage = { role: 'user' | 'assistant'; content: string | ContentBlock[] };

export type AgentProvider = 'anthropic' | 'openai';

/** A tool as a language model reads it. */
export type ToolDeclaration<Name extends string = string> = { name: Name; description: string; input_schema: Dict };

/** Asks the user before anything is spent. */
export type ConfirmEvent = { type: 'confirm'; reqId: string; tool: string } & Dict;

/** What the panel hears of a turn, by `type`. */
export type AgentEvent =
  | { type: 'text'; text: string }
  | { type: 'tool'; name: string; input?: Dict }
  | { type: 'retry'; attempt: number; attempts: number; delay: number }
  | { type: 'usage'; text: string; tokens: Dict }
  | ConfirmEvent
  | ({ type: 'progress'; done: number; total: number } & Dict)
  | { type: 'agent-progress'; note: string }
  | ({ type: 'spend' } & AgentSpend)
  | { type: 'assets-changed'; kind: string; shotIds?: string[] }
  | { type: 'project-changed' }
  | { type: 'done' }
  /** With what was made for money by then. */
  | { type: 'stopped'; made?: number }
  | { type: 'error'; error: string };

/** What a turn's tools know: the film as it was last loaded or saved, and what its doors hand to every operation. */
export type TurnContext = Given & {
  /** None when no film is open or its file can't be read; `loadError` then says why. */
  proj: LoadedProject | null;
  /** The film's folder, also when its file can't be read; empty when none is open. */
  folder: string;
  loadError?: string;
  /** What was done to the film before, in the words of the standing instructions. */
  projectBrief: string;
};

/**
 * One turn from its start to its end. It holds all that it works with, so that one that ends late writes into its own
 * film and its own conversation, whatever has been opened since.
 */
export type Turn = {
  ctx: TurnContext;
  conversation: Conversation;
  provider: AgentProvider;
  /** Fires at Stop. Nothing further begins; what a service has in hand is paid for and comes to its end. */
  signal: AbortSignal;
  emit(event: AgentEvent): void;
  /** The folder of a film made in this turn: from then on only reading goes on, since the turn still works in the old one. */
  created?: string;
  /** How many results it has paid for. */
  made: number;
};

/** What is said about one film, and what that has led to. */
export type Conversation = {
  folder: string;
  messages: AgentMessage[];
  /** What came with the film and was not said here: it is shown and kept, and no model ever gets to read it. */
  foreign: AgentMessage[];
  /** What the paid work of this conversation came to, in the catalogues' own measure. Shown nowhere. */
  spent: number;
  /** How often a service has refused a shot for what it shows. */
  refusals: Refusals;
  /** All pictures that the user's messages brought, as files; a tool names one by its place in the list. */
  attachments: string[];
  /** What the user has picked in dialogs of this conversation: files and folders. */
  picked: Set<string>;
};

/** What a tool tells the model. `error` is a sentence for it; `__imageBlocks` are pictures to look at. */
export type ToolResult = Dict;

/** Paid work that waits for the user's click. Its card shows what `run` will order, and nothing else is ordered. */
export type PaidAction = {
  kind: 'images' | 'videos' | 'voiceovers' | 'script' | 'storyboardpdf' | 'charsheet' | 'locsheet';
  shotIds: string[];
  /** What the card shows, beside the tool's name. */
  card: Dict;
  /** `cost` in its result is what it came to inside; the conversation's tally takes it from there. */
  run(): Promise<ToolResult>;
};
