import { boardShots } from '../../../../../project/boardOrder.ts';
import type { BoardProject, BoardShot } from '../../state.ts';

export type BoardPicture = {
  path: string;
  /** The card's small picture, of a still that has one. */
  thumb?: string;
  code: string;
  kind: 'sketch' | 'ref' | 'still';
};

/** Every picture of the film that a shot could take as a reference, each once: references before stills. */
export function boardPictures(film: Pick<BoardProject, 'acts'>, shotId: string): BoardPicture[] {
  const shots: BoardShot[] = boardShots(film);
  const taken = new Set(shots.find(({ id }) => id === shotId)?.references);
  const references = shots.flatMap(({ references, code }) =>
    references.map((path): BoardPicture => ({ path, code, kind: /_sketch_/i.test(path) ? 'sketch' : 'ref' })),
  );
  const stills = shots
    .filter(({ id, src }) => src && id !== shotId)
    .map(({ src, _thumb, code }): BoardPicture => ({ path: src, thumb: _thumb, code, kind: 'still' }));
  return [...references, ...stills].filter(({ path }) => !taken.has(path) && taken.add(path));
}
