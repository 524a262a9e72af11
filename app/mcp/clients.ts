/** What the user copies into each client so that it finds the studio. */

export type Endpoint = { url: string; token: string };
/** How the studio's server is started without the studio. */
export type Program = { command: string; args: readonly string[]; env?: Readonly<Record<string, string>> };

const json = (config: object): string => JSON.stringify(config, null, 2);
const listed = (zemro: object): string => json({ mcpServers: { zemro } });

export function configFor(kind: string, { url, token }: Endpoint): string {
  const bearer = `Bearer ${token}`;
  switch (kind.toLowerCase()) {
    case 'claude-code':
      return `claude mcp add --transport http zemro "${url}" --header "Authorization: ${bearer}"`;
    case 'cursor':
      return listed({ url, headers: { Authorization: bearer } });
    case 'codex':
      return `[mcp_servers.zemro]\nurl = "${url}"\nhttp_headers = { Authorization = "${bearer}" }\n`;
    case 'claude-desktop':
      // It starts programs only, and this one hands on to the studio what it is told.
      // Everybody on the machine can read a program's arguments, and the token only stands in its surroundings.
      return listed({ command: 'npx', args: ['-y', 'mcp-remote', url, '--header', 'Authorization:${ZEMRO_AUTH}'], env: { ZEMRO_AUTH: bearer } });
    default:
      return json({ url, headers: { Authorization: bearer } });
  }
}

/** For a client that starts the server by itself, also while the studio is closed. */
export const ALONE = 'alone';
export const configForAlone = (program: Program): string => listed(program);
