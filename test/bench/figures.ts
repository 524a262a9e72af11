import { performance } from 'node:perf_hooks';

export const median = (values: readonly number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1]!;

/** The median time of several runs, in milliseconds, after one that warms up. */
export async function timed(runs: number, work: () => unknown): Promise<number> {
  const times: number[] = [];
  for (let run = -1; run < runs; run++) {
    const begun = performance.now();
    await work();
    if (run >= 0) times.push(performance.now() - begun);
  }
  return median(times);
}

export const figure = (name: string, value: number, unit = 'ms'): void =>
  console.log(`  ${name.padEnd(56)} ${value.toFixed(value < 10 ? 2 : 0).padStart(8)} ${unit}`);

/** A figure beside the one it is held against. */
export function compared(name: string, value: number, bareName: string, bare: number): void {
  figure(name, value);
  figure(bareName, bare);
  figure('  ratio', value / bare, '×');
}
