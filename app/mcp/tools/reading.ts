import { loadProject } from '../../project/projectFile/index.ts';
import { shotSummary } from '../projectStatus.ts';
import { tool } from '../tool.ts';

/** How the open film stands. */

export const readingTools = [
  tool('zemro_list_shots', {
    description: 'Every shot of the open project with id, code, place, description and what it has so far. zemro_get_shot tells all of one. Free.',
    schema: {},
    async run(_args, { film }) {
      const shots = shotSummary(await loadProject(film.folder)).map(({ shot, act, layer }) => ({
        id: shot.id,
        code: shot.code,
        act,
        layer,
        desc: shot.desc,
        hasImage: shot.src !== '',
        hasVideo: shot.video !== '',
        characters: shot.characters,
        references: shot.references.length,
        duration: shot.duration || 3,
        status: shot.status,
      }));
      return { count: shots.length, shots };
    },
  }),
];
