/*
 * Shows the state of the MCP server, switches it on and off, and hands out client configurations.
 * The page starts with dashes, which mcpRefresh replaces with what the app reports. Switching and
 * issuing a token both go through change, which reads the state again whatever came of the
 * request. Copying a configuration changes nothing on the server and therefore skips that path.
 */
import { messageOf } from '../../../core/answers.ts';
import { html, type Markup } from '../../../core/escape.ts';
import type { McpStatus } from '../../../settings/types.ts';
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { publish } from '../common/operations.ts';
import { ask } from '../common/questions.ts';
import { toast } from '../common/toast.ts';
import { card, line, type Section } from './section.ts';

/**
 * The kind chooses the configuration in mcpCopy; the name is only what the user reads, on the
 * button and in the toast.
 */
const client = (kind: string, name: string): Markup =>
  html`<button class="button" data-click="mcpCopy" data-a0="s:${kind}" data-a1="s:${name}">${name}</button>`;

export const mcp: Section = {
  id: 'mcp',
  label: 'AI Agents (MCP)',
  icon: 'sparkles',
  words: 'mcp agent agents claude code cursor codex model context protocol automation api',
  title: 'AI Agents (MCP)',
  line:
    'Let Claude Code, Cursor, the Codex CLI or any other MCP client operate ZEMRO — through the app’s own engine, behind a dry run and a spend cap. ' +
    'Nothing to install: while ZEMRO runs, it is the server.',
  content: html`
    ${card(
      { title: 'Status' },
      html`
        <label class="tick"><input type="checkbox" id="mcp-on" data-change="mcpToggle" data-a0="@tc"> Serve MCP while ZEMRO is open</label>
        <p id="mcp-state" role="status">—</p>
        <div class="buttons start">
          <span class="hint">Endpoint <code id="mcp-url">—</code> · reachable from this computer only · token <code id="mcp-token">—</code></span>
          <button class="button" data-click="mcpRotate">New token</button>
        </div>`,
    )}
    ${card(
      { title: 'Connect a client' },
      line(
        'Pick your client, then paste where it keeps its MCP servers: Claude Code takes the line in a terminal, Cursor and Claude Desktop take the JSON ' +
          'in their settings file, the Codex CLI takes the block in its config.toml. Claude Desktop also needs Node.js, for a small bridge that it starts.',
      ),
      line(
        '“Stand-alone” is for clients that start programs by themselves: the agent then works on any film that is not open here, also while ' +
          'ZEMRO is closed.',
      ),
      html`
        <div class="buttons start">
          ${client('claude-code', 'Claude Code')} ${client('cursor', 'Cursor')} ${client('codex', 'Codex CLI')}
          ${client('claude-desktop', 'Claude Desktop')} ${client('alone', 'Stand-alone')}
        </div>
        <pre class="log" id="mcp-config" hidden></pre>`,
    )}
    ${card(
      { title: 'What the agent can do — and what stops it' },
      line(
        'Free: reading the open film, writing prompts, tagging the cast, setting look and cut, adding or reordering shots, importing material. ' +
          'Paid: images and clips, reading a script or a drawn storyboard, editing a picture, building sheets. Every paid tool only shows its plan ' +
          'unless the client explicitly confirms, and a spend cap holds for the whole session.',
      ),
      line('Your API keys never reach the agent: the app calls the providers itself and hands back results. The film on screen reloads when the agent changes it.'),
    )}`,
};

/**
 * Running wins over the other two values. An enabled server that isn't running shows its error if
 * there is one: "port in use" gives "Not running: port in use", no error gives "Not running."
 */
const stateOf = ({ enabled, running, error }: McpStatus): string => {
  if (running) return 'Running — clients on this computer can connect now.';
  return enabled ? `Not running${error ? `: ${error}` : '.'}` : 'Off — nothing listens until you switch it on.';
};

export async function mcpRefresh(): Promise<void> {
  const status = await api.mcpStatus();
  const { enabled, url, port, token } = status;
  byId<HTMLInputElement>('mcp-on').checked = enabled;
  byId('mcp-state').textContent = stateOf(status);
  // Without a url the address is put together from the port and marked as valid only when running.
  byId('mcp-url').textContent = url || `http://127.0.0.1:${port}/mcp (when running)`;
  // Only the two ends of the token are shown: "abcd5678wxyz" becomes "abcd…wxyz". No token gives a
  // dash.
  byId('mcp-token').textContent = token ? `${token.slice(0, 4)}…${token.slice(-4)}` : '—';
}

/** Does what is asked and shows how things are then; answers whether it went well. */
async function change(request: Promise<McpStatus>): Promise<boolean> {
  // Success becomes an empty text and a rejection becomes its message, so the one value tells both
  // whether it failed and why.
  const trouble = await request.then(() => '', messageOf);
  if (trouble) toast(`✕ MCP: ${trouble}`);
  // Needed after a failure as well: the checkbox already shows what the user clicked, and this
  // puts it back to what really holds.
  await mcpRefresh();
  return !trouble;
}

publish({
  mcpToggle: (on: boolean) => change(api.mcpSetEnabled(on)),

  async mcpRotate() {
    const message = 'Every client you connected has to be given the new one.';
    // The old token stays in use unless the user agrees, because the request is made only after
    // this question.
    if (!(await ask({ title: 'Issue a new token?', message, yes: 'New token' }))) return;
    if (await change(api.mcpRotateToken())) toast('New MCP token issued — copy a fresh client config.');
  },

  async mcpCopy(kind: string, name: string) {
    const config = await api.mcpConfig(kind);
    // A configuration arrives as plain text. Anything else is an answer object, which gives its
    // error, or a general message if it claims to be ok without any text.
    if (typeof config !== 'string') return toast(`✕ MCP: ${config.ok ? 'there is no configuration' : config.error}`);
    const block = byId('mcp-config');
    // The text is on the page before the clipboard is tried, so that the user can still copy it by
    // hand when the browser refuses.
    block.textContent = config;
    block.hidden = false;
    block.scrollIntoView({ block: 'nearest' });
    await navigator.clipboard.writeText(config).then(
      () => toast(`✓ ${name} config copied to clipboard`),
      () => toast('Config shown below — copy it by hand'),
    );
  },
});
