import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { CancelledNotificationSchema } from '@modelcontextprotocol/sdk/types.js';
import { z, type ZodRawShape } from 'zod';
import type { Session } from './session.ts';
import type { Tool } from './tool.ts';
import { TOOLS } from './tools/index.ts';

const IDENTITY = Object.freeze({ name: 'zemro', version: '0.1.0' });

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/**
 * Some clients send every argument there is, and leave empty what nobody has asked for; others write numbers and lists as
 * texts, or one name in place of a list. What would be refused counts as what it can only mean.
 */
const forgiving = (schema: ZodRawShape): ZodRawShape =>
  Object.fromEntries(
    Object.entries(schema).map(([name, field]) => {
      const accepts = (value: unknown): boolean => z.safeParse(field, value).success;
      const asMeant = (value: unknown): unknown => {
        if (accepts(value)) return value;
        if (value === '' || value === null) return undefined;
        return typeof value === 'string' ? [parsed(value), [value]].find((meant) => meant !== undefined && accepts(meant)) ?? value : value;
      };
      const read = z.preprocess(asMeant, field);
      return [name, accepts(undefined) ? read.optional() : read];
    }),
  );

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
