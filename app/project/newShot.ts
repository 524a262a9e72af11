import { repairShot } from './normalForm/shot.ts';
import type { Shot } from './records.ts';

/** A shot with an id of its own, in the form a load gives every shot. */
export const newShot = (fields: Partial<Shot> = {}): Shot => repairShot({ ...fields });
