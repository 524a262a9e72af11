import { createMessage } from '../../llm/claude.ts';
import type { Dict } from '../../core/values.ts';
import type { AgentMessage, ContentBlock } from '../types.ts';
import { blocksOf } from './history.ts';
import { MAX_TOKENS, type OpenTalk } from './service.ts';

/** The end of the conversation moves with every call. */
const CACHE_MARKE = Object.freeze({ type: 'ephemeral' });
/** Tools and standing instructions outlast the pauses between a user's messages. */
const CACHE_MARKE_VORSPANN = Object.freeze({ type: 'ephemeral', ttl: '1h' });

export const cacheableSystem = (base: string, brief: string): Dict[] => [
  { type: 'text', text: base, cache_control: CACHE_MARKE_VORSPANN },
  ...(brief.trim() ? [{ type: 'text', text: brief.trim() }] : []),
];

/** Messages with marks on some of their blocks, which stay as they are. */
export const withCachePoints = (messages: readonly AgentMessage[], points: readonly (ContentBlock | undefined)[]): AgentMessage[] =>
  messages.map((message) => ({
    role: message.role,
    content: blocksOf(message).map((block) => (points.includes(block) ? { ...block, cache_control: CACHE_MARKE } : block)),
  }));

/** Where a mark may stand at the end of a conversation: the service takes none on a model's thoughts. */
const endOf = (messages: readonly AgentMessage[]): ContentBlock | undefined =>
  blocksOf(messages.at(-1)!).findLast(({ type }) => !type.endsWith('thinking'));

/** The service takes no empty text, not even its own. */
const isSayable = (block: ContentBlock): boolean => block.type !== 'text' || Boolean((block.text as string).trim());

export const talkToClaude: OpenTalk = (web, apiKey, { model, base, brief, tools, before, asked }, signal) => {
  const messages = [...before, asked].map((message): { role: AgentMessage['role']; content: ContentBlock[] } => ({ role: message.role, content: blocksOf(message) }));
  const system = cacheableSystem(base, brief);
  /** Where the call before ended: marked again, since the cache is searched only a few blocks back from a mark. */
  let read: ContentBlock | undefined;
  return {
    async ask(mayCall) {
      const end = endOf(messages);
      const request = {
        model,
        system,
        messages: withCachePoints(messages, [read, end]),
        max_tokens: MAX_TOKENS,
        tools,
        ...(!mayCall && { tool_choice: { type: 'none' } }),
      };
      const reply = await createMessage(web, apiKey, request, signal);
      read = end;
      const content = reply.content as ContentBlock[];
      const said = content.filter(isSayable);
      const last = messages.at(-1)!;
      // After a pause a reply goes on in the same message.
      if (last.role === 'assistant') last.content.push(...said);
      else if (said.length) messages.push({ role: 'assistant', content: said });
      return { content, stop_reason: reply.stop_reason ?? 'end_turn', usage: reply.usage };
    },
    answer: (results) => void messages.push({ role: 'user', content: [...results] }),
  };
};
