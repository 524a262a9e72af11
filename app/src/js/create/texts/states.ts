/** Each service has English words of its own for how far a job is. */
const STATES: readonly (readonly [sign: RegExp, german: string])[] = [
  [/retry/i, 'neuer Versuch'],
  [/queu|start|creat|wait|pend/i, 'wartet'],
  [/process|progress|generat|running/i, 'entsteht'],
  [/complet|succe/i, 'fertig'],
];

export const stateInGerman = (status: string): string => STATES.find(([sign]) => sign.test(status))?.[1] ?? status;
