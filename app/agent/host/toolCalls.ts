import { messageOf } from '../../core/answers.ts';
import type { Dict } from '../../core/values.ts';
import { intakeGate } from '../../edits/views/readiness.ts';
import type { Studio } from '../../studio.ts';
import { PAID_TOOLS as PAID_DECLARED, READ_TOOLS, WRITE_TOOLS } from '../declarations/index.ts';
import { voicesTold } from '../known.ts';
import { execReadTool } from '../readTools.ts';
import { catchUp } from '../tools/changing.ts';
import { FREE_TOOLS, PAID_TOOLS } from '../tools/index.ts';
import type { FreeToolName, PaidToolName } from '../toolTable.ts';
import type { ToolDeclaration, ToolResult, Turn } from '../types.ts';
import { skipped, type Cards } from './cards.ts';
import { journalFromResult } from './deeds.ts';
import { readJournal, writeJournal } from '../records.ts';

const isReadTool = (name: string): boolean => READ_TOOLS.some((tool) => tool.name === name);

export const OFFERED_TOOLS: readonly ToolDeclaration[] = Object.freeze([...READ_TOOLS, ...WRITE_TOOLS, ...PAID_DECLARED]);

const isFree = (name: string): name is FreeToolName => Object.hasOwn(FREE_TOOLS, name);
const isPaid = (name: string): name is PaidToolName => Object.hasOwn(PAID_TOOLS, name);

const NEW_FILM_WAITS =
  'Der neue Film ist angelegt, aber noch NICHT geöffnet — dieser Zug arbeitet weiter im alten Film. Ich führe hier nichts mehr ' +
  'aus. Sag dem Nutzer, er soll den neuen Film in der Filmliste öffnen; danach machen wir dort weiter.';

/** A service that answered too late for the turn may have done so by now. */
const ABOUT_VOICES = ['list_voices', 'assign_voice'];

type ToolCall = (name: string, input: Dict, toolUseId: string) => ToolResult | Promise<ToolResult>;

/** The one way from a model's call to what is done: whatever it did stands in the journal before the model hears of it. */
export function toolCalls(studio: Studio, turn: Turn, cards: Cards): ToolCall {
  async function carryOut(name: string, input: Dict, toolUseId: string): Promise<ToolResult> {
    if (isFree(name)) return FREE_TOOLS[name](input, turn, studio);
    if (!isPaid(name)) return { error: `Tool not available: ${name}` };
    const prepared = await PAID_TOOLS[name](input, turn, studio);
    return 'confirm' in prepared ? cards.park(turn, name, toolUseId, prepared.confirm) : prepared.answer;
  }

  return async (name, input, toolUseId) => {
    const { ctx, signal } = turn;
    await catchUp(turn);
    if (ctx.areVoicesUnknown && ABOUT_VOICES.includes(name)) Object.assign(ctx, await voicesTold(studio));
    if (isReadTool(name)) return { ...execReadTool(name, input, { ...ctx, journal: () => readJournal(ctx.folder) }) };
    if (signal.aborted) return skipped(signal);
    if (turn.created && name !== 'create_project') return { blocked: true, note: NEW_FILM_WAITS };
    const hold = intakeGate(ctx.proj, name);
    if (hold) return hold;
    try {
      const result = await carryOut(name, input, toolUseId);
      const deed = journalFromResult(name, result);
      if (deed) writeJournal(ctx.folder, deed);
      return result;
    } catch (error) {
      // What the same reply has paid for by then must not be lost with this call.
      return { error: messageOf(error) };
    }
  };
}
