/** An event between modules: who tells of it need not know who follows. */
export type Signal<Told> = { follow(work: (told: Told) => void): void; tell(told: Told): void };

export function signal<Told = void>(): Signal<Told> {
  const followers: ((told: Told) => void)[] = [];
  return {
    follow: (work) => void followers.push(work),
    tell: (told) => followers.forEach((work) => work(told)),
  };
}
