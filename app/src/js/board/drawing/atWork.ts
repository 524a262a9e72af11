import type { Listed } from '../../../../jobs/jobs.ts';
import { underWay, workChanged } from '../../common/underWay.ts';
import { cardKey } from './card.ts';
import { elementOf } from './pieces.ts';

/** What is being made for a shot shows on its card, on the button that makes it. */

const BUTTONS = { still: '.cbtn-ai', clip: '.cbtn-vid' } as const;

export type Making = keyof typeof BUTTONS;

/** What makes the still or the clip of a shot at this moment. */
export const workOn = (making: Making, shotId: string): Listed | undefined =>
  underWay().find((job) => job.what === making && job.shotId === shotId);

/** The shots whose cards show it. */
let marked: readonly string[] = [];

export function showWork(): void {
  const now = underWay().flatMap(({ shotId }) => shotId ?? []);
  for (const shotId of new Set([...marked, ...now])) {
    const card = elementOf(cardKey(shotId));
    for (const making of ['still', 'clip'] as const) {
      card?.querySelector(BUTTONS[making])?.classList.toggle('generating', workOn(making, shotId) !== undefined);
    }
  }
  marked = now;
}

workChanged.follow(showWork);
