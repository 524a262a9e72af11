import { boardShots } from '../../../project/boardOrder.ts';
import { openProject, type BoardShot } from './state.ts';

/** What viewers step through: the shots as the board lists them, without those of acts that are folded away. */
export const shownShots = (): BoardShot[] => boardShots({ acts: openProject().acts.filter(({ collapsed }) => !collapsed) });
