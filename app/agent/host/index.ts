import { randomBytes } from 'node:crypto';
import { setImmediate as nextMoment } from 'node:timers/promises';
import { scriptReader } from '../../ai/storyboard/scriptReader.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, refuse } from '../../core/answers.ts';
import { asText } from '../../core/values.ts';
import { transcribeAudio } from '../../llm/openai.ts';
import { getDisplayInfo } from '../../project/projectFile/index.ts';
import { filmFolder, sessionMark } from '../../session.ts';
import { loadApiKey, loadOpenaiKey } from '../../settings/keyVault.ts';
import { readSetting } from '../../settings/settings.ts';
import type { Studio } from '../../studio.ts';
import { historyRows } from '../loop/history.ts';
import { providerForModel } from '../loop/index.ts';
import { pickedBefore } from '../tools/pickedBefore.ts';
import type { AgentProvider, Conversation } from '../types.ts';
import { createCards } from './cards.ts';
import { createConversations } from './conversations.ts';
import { RESET, takeTurn } from './turn.ts';

type AgentMember = 'agentSend' | 'agentStop' | 'agentReset' | 'agentHistory' | 'agentSpend' | 'agentConfirm' | 'agentTranscribe';

const NO_KEY: Readonly<Record<AgentProvider, string>> = Object.freeze({
  openai: 'No OpenAI API key set (Settings → API Keys) — the agent is set to a GPT model.',
  anthropic: 'No Claude API key set (Settings → API Keys).',
});

function conversationKey(studio: Studio): string {
  const known = readSetting(studio, 'conversationKey');
  if (known) return known;
  const made = randomBytes(32).toString('base64url');
  studio.database.setSetting('conversationKey', made);
  return made;
}

/** Whoever has a key for GPT alone talks to the model that reads their scripts. */
const usualModel = (studio: Studio): string => (!loadApiKey(studio) && loadOpenaiKey(studio) ? scriptReader(studio).model : 'claude-sonnet-5');

const JOB = 'assistant';
const STILL_WORKING = 'The agent is still working on the previous message — wait for it or press Stop.';

/** The assistant, as the pages know it. */
export function agentHandlers(studio: Studio): Handlers<AgentMember> {
  const conversations = createConversations(() => conversationKey(studio), () => studio.session.current);
  const cards = createCards();
  /** Ends the turn that runs, with the reason that its open work is answered with. */
  let end: ((reason: string) => void) | undefined;
  const desk = { conversations, cards };

  // Only now has its last turn ended and been written.
  studio.onLeaveProject.add(conversations.forget);

  const openFolder = (): string => filmFolder(studio.session) ?? '';
  const current = (): Promise<Conversation> => conversations.of(openFolder());

  function endTurn(reason: string): void {
    end?.(reason);
    pickedBefore(studio).script = '';
    // The next message may come at once, and waits for what is still being brought to its end.
    studio.jobs.abort(JOB);
  }

  return {
    async agentSend(wish) {
      const model = asText(wish.model) || usualModel(studio);
      const provider = providerForModel(model);
      const apiKey = provider === 'openai' ? loadOpenaiKey(studio) : loadApiKey(studio);
      if (!apiKey) return refuse(NO_KEY[provider]);
      const isElsewhere = sessionMark(studio.session);
      return studio.jobs.run(JOB, STILL_WORKING, async ({ signal }) => {
        // It may have waited for the turn before, and is meant for the film that was open then.
        const moved = isElsewhere();
        if (moved) return moved;
        const ending = new AbortController();
        const mine = (reason: string): void => ending.abort(reason);
        end = mine;
        signal.addEventListener('abort', () => mine('project closed'), { once: true });
        try {
          return await answering(() => takeTurn(studio, desk, { ...wish, model }, apiKey, ending.signal));
        } finally {
          if (end === mine) end = undefined;
        }
      });
    },

    agentStop() {
      endTurn('stopped by user');
      return { ok: true };
    },

    async agentReset() {
      endTurn(RESET);
      void conversations.drop(openFolder());
      studio.send('agent:event', { type: 'spend', spent: 0, cap: null });
      return { ok: true };
    },

    async agentHistory() {
      const { foreign, messages, spent } = await current();
      const before = historyRows(foreign);
      const rows = [...before, ...historyRows(messages)];
      const film = openFolder() && (await getDisplayInfo(openFolder())).name;
      // A turn that has just told its end is about to let go: a page would take it for running, and hear no second end.
      await nextMoment();
      const now = { isRunning: studio.jobs.isRunning(JOB), card: cards.open() };
      return { rows, foreign: before.length, spent, cap: null, ...now, film, usualModel: usualModel(studio) };
    },

    agentSpend: async () => ({ spent: (await current()).spent, cap: null }),

    agentConfirm: ({ reqId, approved }) => cards.decide(asText(reqId), approved === true),

    agentTranscribe({ buffer, mime }) {
      const apiKey = loadOpenaiKey(studio);
      if (!apiKey) return refuse('Set an OpenAI key for the microphone (Settings → API Keys) — dictation uses Whisper.');
      return transcribeAudio(studio.web, apiKey, new Uint8Array(buffer), asText(mime));
    },
  };
}
