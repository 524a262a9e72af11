import { takeBought } from '../../../generation/shotGen/history.ts';
import type { Bought } from '../../../generation/types.ts';
import { render } from './drawing/index.ts';
import { bringIntoSteps, endStep, lastSeen } from './history.ts';
import { findShot } from './lookups.ts';
import { save } from './persistence/index.ts';

/**
 * For what was paid for and found its shot deleted. The step that brings the shot back brings it too; where the shot
 * is back already, it goes there, and the answer is yes.
 */
export function bringHome(shotId: string, bought: Bought): boolean {
  const shot = findShot(shotId);
  const was = shot ? structuredClone(shot) : lastSeen(shotId);
  if (!was) return false;
  if (shot) endStep();
  const now = structuredClone(was);
  takeBought(now, bought);
  bringIntoSteps(new Map([[shotId, { was, now }]]));
  if (!shot) return false;
  Object.assign(shot, now);
  render();
  void save();
  return true;
}
