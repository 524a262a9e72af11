/*
 * Offers one tool that makes an earlier still the current image of its shot again. It loads the
 * project, finds the shot by code or alias, has restoreStill do the change on disk and then passes
 * the shot to tellOwnDoing. An unknown shot or a failed restore ends the call early with its
 * reason as the answer.
 */
import { z } from 'zod';
import { restoreStill } from '../../generation/versionHandlers.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { shotMeant, shotNames } from '../../project/shotNames.ts';
import { tellOwnDoing } from '../paidRun.ts';
import { tool } from '../tool.ts';

export const versionTools = [
  tool('zemro_use_shot_version', {
    description:
      'Show an earlier still of a shot again, from the shot’s own history (zemro_list_shot_versions). The one it replaces stays in the history, and so do ' +
      'a clip and a last frame that belonged to it, which the shot lets go of. FREE.',
    schema: {
      code: z.string().optional().describe('The shot’s code or id.'),
      shot: z.string().optional().describe('Alias of code.'),
      path: z.string().describe('A path from zemro_list_shot_versions.'),
    },
    async run({ code = '', shot: alias, path }, { film }) {
      const { folder } = film;
      const named = alias || code;
      const project = await loadProject(folder);
      const { shot, error } = shotMeant(project, named);
      if (!shot) return { error };
      // Asking for the image already shown is answered as no change, before anything is restored.
      if (shot.src && shot.src === path.trim()) return { changed: 0, note: 'that image is already the shot image.' };
      const answer = await restoreStill({ shotId: shot.id, relPath: path }, folder);
      if (!answer.ok) return answer;
      tellOwnDoing(film, shot.id);
      // `shot` comes from the project as loaded before the restore, so its src names the still
      // that was replaced.
      return {
        changed: 1,
        shot: shotNames(project)(shot).code,
        src: answer.src,
        replaced: shot.src,
        note: answer.note,
      };
    },
  }),
];
