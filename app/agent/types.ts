/** What the assistant has cost since the studio was started, and what it may cost; null: nothing limits it. */
export type AgentSpend = { spent: number; cap: number | null };

export type AgentHistory = AgentSpend & { rows: { role: 'user' | 'assistant'; text: string }[] };
