/** Whoever started this process reads its standard output to the letter, so all that is logged goes elsewhere. */
export function keepOutputClean(): void {
  const log = (...words: unknown[]): void => console.error('[zemro-mcp]', ...words);
  Object.assign(console, { log, info: log, warn: log, debug: log });
}
