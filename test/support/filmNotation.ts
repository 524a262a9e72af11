import type { BoardProject } from '../../app/src/js/board/state.ts';

/** "A 1 2:text 3::still | B 4" is a film of one act: two layers, with the words and the still of their shots. */
export function film(text: string): BoardProject {
  const layers = text.split('|').map((layer) => {
    const [id, ...shots] = layer.trim().split(' ');
    return {
      id,
      shots: shots.map((shot) => {
        const [name, desc = '', src = ''] = shot.split(':');
        return { id: name, desc, src };
      }),
    };
  });
  return { acts: [{ id: 'act', layers }] } as unknown as BoardProject;
}

export const written = ({ acts }: BoardProject): string =>
  acts
    .flatMap(({ layers }) => layers)
    .map(({ id, shots }) =>
      [id, ...shots.map((shot) => [shot.id, shot.desc, shot.src].join(':').replace(/:+$/, ''))].join(' '),
    )
    .join(' | ');
