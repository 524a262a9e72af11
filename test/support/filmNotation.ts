import type { BoardProject, BoardShot } from '../../app/src/js/board/state.ts';

/**
 * "A 1 2:text 3::still | B 4>2 || C" is a film of two acts: the first has two layers, with the words and the still
 * of their shots and the main-line shot an insert plays after.
 */
export function film(text: string): BoardProject {
  const acts = text.split('||').map((act, index) => ({
    id: `act${index || ''}`,
    layers: act.split('|').map((layer) => {
      const [id, ...shots] = layer.trim().split(' ');
      return {
        id,
        shots: shots.map((shot) => {
          const [name = '', desc = '', src = ''] = shot.split(':');
          const [id, insertAfter] = name.split('>');
          return { id, desc, src, references: [], ...(insertAfter && { insertAfter }) };
        }),
      };
    }),
  }));
  return { acts } as unknown as BoardProject;
}

const shotWritten = ({ id, insertAfter, desc, src }: BoardShot): string =>
  [id + (insertAfter ? `>${insertAfter}` : ''), desc, src].join(':').replace(/:+$/, '');

export const written = ({ acts }: BoardProject): string =>
  acts
    .map(({ layers }) => layers.map(({ id, shots }) => [id, ...shots.map(shotWritten)].join(' ')).join(' | '))
    .join(' || ');
