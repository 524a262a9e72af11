import { answering } from '../../../core/answers.ts';
import type { Opening, OpenOptions } from '../../../project/types.ts';
import { api } from './api.ts';

const isHeldElsewhere = ({ stale, error }: Extract<Opening, { ok: false }>): boolean =>
  stale === true || error.includes('already open in another window');

/** Opens a film, also one that another copy may still hold if the user is sure; nothing when the user is not. */
export async function openFilm(
  id: number,
  isSure: (reason: string) => Promise<boolean>,
  options?: OpenOptions,
): Promise<Opening | undefined> {
  const answer = await answering<Opening>(() => api.openProject(id, options));
  if (answer.ok || !isHeldElsewhere(answer)) return answer;
  return (await isSure(answer.error)) ? answering<Opening>(() => api.openProjectForce(id, options)) : undefined;
}
