import type { TestContext } from 'node:test';

type Timer = { at: number; refresh(): Timer; unref(): Timer };

/** Stands still until a test moves it on; then what `setTimeout` was told happens, however busy the machine is. */
export function stillClock({ mock }: Pick<TestContext, 'mock'>): { moveOn(ms: number): void } {
  const waiting = new Map<Timer, () => void>();
  let now = 0;
  const set = (call: () => void, ms = 0): Timer => {
    const timer: Timer = {
      at: now + ms,
      refresh: () => Object.assign(timer, { at: now + ms }),
      unref: () => timer,
    };
    waiting.set(timer, call);
    return timer;
  };
  mock.method(globalThis, 'setTimeout', set as unknown as typeof setTimeout);
  mock.method(globalThis, 'clearTimeout', (timer: unknown) => void waiting.delete(timer as Timer));
  return {
    moveOn(ms) {
      now += ms;
      for (const [timer, call] of [...waiting]) {
        if (timer.at > now) continue;
        waiting.delete(timer);
        call();
      }
    },
  };
}
