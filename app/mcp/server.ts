import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { CancelledNotificationSchema } from '@modelcontextprotocol/sdk/types.js';
import { forgiving } from './forgiving.ts';
import type { Session } from './session.ts';
import type { Tool } from './tool.ts';
import { TOOLS } from './tools/index.ts';

const IDENTITY = Object.freeze({ name: 'zemro', version: '0.1.0' });

/** What one connection talks to. It holds nothing: all connections share the session. */
export function buildServer(session: Session, tools: readonly Tool[] = TOOLS): McpServer {
  const server = new McpServer(IDENTITY);
  for (const tool of tools) {
    const { name, title, description, schema } = tool;
    server.registerTool(name, { title, description, inputSchema: forgiving(schema) }, (args, { requestId, signal }) =>
      session.run(tool, args, { id: requestId, gone: signal }),
    );
  }
  // The kit looks for the call on this connection alone, and never answers one that it has cancelled itself.
  server.server.setNotificationHandler(CancelledNotificationSchema, ({ params }) => session.cancel(params.requestId));
  return server;
}
