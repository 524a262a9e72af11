import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import type { TestContext } from 'node:test';
import type { Services } from '../../app/core/services.ts';
import { isDict, listOrEmpty, textOrEmpty, valueAt, type Dict } from '../../app/core/values.ts';

/** What a model says, the same for both services; each tells it in its own form. */
export type Reply = {
  text?: string;
  /** Thought before the first word, with a ping for each part. */
  thinking?: readonly string[];
  /** Blocks of Claude after the text, such as the call of a tool. */
  blocks?: readonly Dict[];
  /** The answer reached its limit. */
  cutOff?: boolean;
  /** The model declines. */
  refused?: boolean;
  usage?: { input: number; output: number };
  /** Its last event waits for this, or all of an answer that comes in one piece. */
  until?: Promise<unknown>;
  /** Says nothing more after its first event. */
  hangs?: boolean;
  /** The connection breaks in the middle of the text. */
  breaksOff?: boolean;
  /** In place of an answer; without a status the answer has begun by then. */
  error?: { status?: number; type?: string; code?: string; message: string; retryAfter?: number };
};

export type Asked = {
  service: 'anthropic' | 'openai';
  path: string;
  headers: IncomingHttpHeaders;
  body: Dict;
  model: string;
  system: string;
  /** The words of the last message. */
  user: string;
  /** What is no JSON, such as a form with a recording. */
  raw: string;
};

type Script = Reply | ((asked: Asked) => Reply);

const wordsOf = (content: unknown): string =>
  typeof content === 'string' ? content : listOrEmpty(content as unknown[]).flatMap((block) => textOrEmpty(valueAt(block, 'text')) || []).join('\n');

function read(url: string, headers: IncomingHttpHeaders, raw: string): Asked {
  const [, service, ...path] = url.split('/');
  const parsed: unknown = headers['content-type'] === 'application/json' ? JSON.parse(raw) : {};
  const body = isDict(parsed) ? parsed : {};
  const messages = listOrEmpty(body.messages as unknown[]);
  const system = service === 'anthropic' ? body.system : valueAt(messages.find((message) => valueAt(message, 'role') === 'system'), 'content');
  return {
    service: service as Asked['service'],
    path: `/${path.join('/')}`,
    headers,
    body,
    model: textOrEmpty(body.model),
    system: wordsOf(system),
    user: wordsOf(valueAt(messages.at(-1), 'content')),
    raw,
  };
}

/** A stream never comes in the pieces one would cut by hand. */
const pieces = (text: string): string[] => text.match(/[^]{1,400}/g) ?? [''];

function claudeMessage({ model }: Asked, { text, thinking, blocks = [], cutOff, refused, usage }: Reply) {
  const toolUse = blocks.some(({ type }) => type === 'tool_use');
  const said = [
    ...(thinking ? [{ type: 'thinking', thinking: thinking.join(''), signature: 'EqoBCkgIAR' }] : []),
    ...(text === undefined ? [] : [{ type: 'text', text, citations: null }]),
    ...blocks,
  ];
  return {
    id: 'msg_01A',
    type: 'message',
    role: 'assistant',
    model,
    content: refused ? [] : said,
    stop_reason: refused ? 'refusal' : cutOff ? 'max_tokens' : toolUse ? 'tool_use' : 'end_turn',
    stop_sequence: null,
    stop_details: refused ? { type: 'refusal', category: 'general_harms', explanation: null } : null,
    usage: { input_tokens: usage?.input ?? 25, cache_creation_input_tokens: 0, cache_read_input_tokens: 0, output_tokens: usage?.output ?? 212 },
  };
}

/** A block begins empty and is filled piece by piece. */
function claudeBlock(block: Dict, index: number, reply: Reply): Dict[] {
  const delta = (given: Dict): Dict => ({ type: 'content_block_delta', index, delta: given });
  const [empty, deltas] =
    block.type === 'text'
      ? [{ ...block, text: '' }, pieces(textOrEmpty(block.text)).map((text) => delta({ type: 'text_delta', text }))]
      : block.type === 'thinking'
        ? [
            { ...block, thinking: '', signature: '' },
            [
              ...reply.thinking!.flatMap((thinking) => [{ type: 'ping' }, delta({ type: 'thinking_delta', thinking })]),
              delta({ type: 'signature_delta', signature: block.signature }),
            ],
          ]
        : block.type === 'tool_use'
          ? [
              { ...block, input: {} },
              ['', ...pieces(JSON.stringify(block.input))].map((json) => delta({ type: 'input_json_delta', partial_json: json })),
            ]
          : [block, []];
  return [{ type: 'content_block_start', index, content_block: empty }, ...deltas, { type: 'content_block_stop', index }];
}

function claudeEvents(asked: Asked, reply: Reply): Dict[] {
  const { content, stop_reason, stop_sequence, stop_details, usage, ...message } = claudeMessage(asked, reply);
  const start = { ...message, content: [], stop_reason: null, stop_sequence: null, usage: { ...usage, output_tokens: 1 } };
  return [
    { type: 'message_start', message: start },
    ...content.flatMap((block, index) => claudeBlock(block, index, reply)),
    { type: 'message_delta', delta: { stop_reason, stop_sequence, stop_details }, usage },
    { type: 'message_stop' },
  ];
}

function chatEvents({ model }: Asked, { text = '', cutOff, refused, usage }: Reply): Dict[] {
  const chunk = (delta: Dict, finish: string | null = null): Dict => ({
    id: 'chatcmpl-1',
    object: 'chat.completion.chunk',
    model,
    choices: [{ index: 0, delta, finish_reason: finish }],
    usage: null,
  });
  const { input = 900, output = 1200 } = usage ?? {};
  const said = refused ? [chunk({ refusal: 'I can’t help with that.' })] : pieces(text).map((content) => chunk({ content }));
  return [
    chunk({ role: 'assistant', content: '' }),
    ...said,
    chunk({}, cutOff ? 'length' : 'stop'),
    { ...chunk({}), choices: [], usage: { prompt_tokens: input, completion_tokens: output, total_tokens: input + output } },
  ];
}

/** Reasoning models take no tools here, which their callers must know. */
const TOOLS_REFUSED: Reply = {
  error: {
    status: 400,
    type: 'invalid_request_error',
    message:
      'Function tools with reasoning_effort are not supported for gpt-6.1-sol in /v1/chat/completions. ' +
      "To use function tools, use /v1/responses or set reasoning_effort to 'none'.",
  },
};

async function stream(response: ServerResponse, asked: Asked, reply: Reply): Promise<void> {
  const isClaude = asked.service === 'anthropic';
  const send = (data: Dict): boolean =>
    response.write(`${isClaude ? `event: ${textOrEmpty(data.type)}\n` : ''}data: ${JSON.stringify(data)}\n\n`);
  response.writeHead(200, { 'Content-Type': 'text/event-stream; charset=utf-8' });
  const events = isClaude ? claudeEvents(asked, reply) : chatEvents(asked, reply);
  const end = reply.breaksOff ? Math.ceil(events.length / 2) : reply.hangs || reply.error ? 1 : events.length;
  for (const event of events.slice(0, end)) {
    if (event === events.at(-1)) await reply.until;
    send(event);
  }
  if (reply.hangs) return;
  if (reply.breaksOff) return void response.socket!.end();
  if (reply.error) send({ ...(isClaude && { type: 'error' }), error: reply.error });
  else if (!isClaude) response.write('data: [DONE]\n\n');
  response.end();
}

/**
 * Anthropic and OpenAI in one local server, which answer what a test scripts. `services` go to the application under
 * test, `asked` keeps its requests.
 */
export async function languageModels(t: Pick<TestContext, 'after'>) {
  const asked: Asked[] = [];
  const scripts: { words: RegExp; replies: Script[] }[] = [];

  function replyTo(question: Asked): Reply {
    if (question.service === 'openai' && question.body.tools && question.model.startsWith('gpt-6')) return TOOLS_REFUSED;
    const script = scripts.findLast(({ words }) => words.test(`${question.system}\n${question.user}`));
    const next = script && (script.replies.length > 1 ? script.replies.shift() : script.replies[0]);
    if (typeof next === 'function') return next(question);
    return next ?? { error: { status: 400, type: 'invalid_request_error', message: `No answer is scripted for: ${question.user.slice(0, 200)}` } };
  }

  function tell(response: ServerResponse, question: Asked): void {
    if (question.path === '/v1/models') return void response.end(JSON.stringify({ object: 'list', data: [{ id: 'gpt-4o' }] }));
    const reply = replyTo(question);
    if (reply.error?.status) {
      const { status, retryAfter, ...error } = reply.error;
      if (retryAfter !== undefined) response.setHeader('retry-after', retryAfter);
      response.writeHead(status, { 'Content-Type': 'application/json' });
      return void response.end(JSON.stringify({ type: 'error', error, request_id: 'req_01' }));
    }
    if (question.body.stream) return void stream(response, question, reply);
    const whole = question.path === '/v1/audio/transcriptions' ? { text: reply.text } : claudeMessage(question, reply);
    void Promise.resolve(reply.until).then(() => response.end(JSON.stringify(whole)));
  }

  const server = createServer((request, response) => {
    void text(request).then((body) => {
      const question = read(request.url!, request.headers, body);
      asked.push(question);
      tell(response, question);
    });
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  t.after(() => {
    server.closeAllConnections();
    server.close();
  });
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const services = { anthropic: `${address}/anthropic`, openai: `${address}/openai` } satisfies Partial<Services>;

  return {
    services,
    asked,
    /**
     * Answers requests whose instructions or last message match, one reply after the other; the last one stays. What
     * was scripted later counts first.
     */
    reply(words: RegExp, ...replies: [Script, ...Script[]]): void {
      scripts.push({ words, replies });
    },
  };
}
