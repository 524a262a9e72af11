import type { TestContext } from 'node:test';

type Timer = { at: number; refresh(): Timer; unref(): Timer };

/** Stands still until a test moves it on; then what `setTimeout` was told happens, however busy the machine is. */
export function stillClock(t: Pick<TestContext, 'mock' | 'after'>): { moveOn(ms: number): void } {
  // Who waits for a time keeps the process going.
  const going = setInterval(() => undefined, 60_000);
  t.after(() => clearInterval(going));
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
  t.mock.method(globalThis, 'setTimeout', set as unknown as typeof setTimeout);
  t.mock.method(globalThis, 'clearTimeout', (timer: unknown) => void waiting.delete(timer as Timer));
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
