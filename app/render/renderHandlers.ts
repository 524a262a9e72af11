import type { Handlers } from '../bridge/requests/index.ts';
import { answering, refuse } from '../core/answers.ts';
import { listOrEmpty } from '../core/values.ts';
import { applyCutTemplate, DEFAULT_KEY } from '../film/cutTemplates.ts';
import type { Studio } from '../studio.ts';
import { endFfmpeg, stopFfmpeg } from './ffmpeg/run.ts';
import { changeLearnedStyles, loadLearnedStyles } from './learnedStyles.ts';

/** The name of the one job that writes a film, whoever asked for it. */
export const FILM_JOB = 'film';

type RenderMember = 'cancelFinalCut' | 'cutPlan' | 'listCutStyles' | 'deleteCutStyle';

export function renderHandlers({ jobs, userData, onLeaveProject }: Studio): Handlers<RenderMember> {
  onLeaveProject.add(() => endFfmpeg());

  return {
    async cancelFinalCut() {
      jobs.abort(FILM_JOB);
      await stopFfmpeg();
      return { ok: true };
    },

    cutPlan: (cut) =>
      answering(() => {
        const shots = listOrEmpty(cut?.items);
        if (!shots.length) return refuse('No shots');
        const { items, ...rest } = applyCutTemplate(shots, cut.key || DEFAULT_KEY);
        return { ok: true as const, items: items.map(({ id, duration }) => ({ id, duration })), ...rest };
      }),

    listCutStyles: () => loadLearnedStyles(userData),

    deleteCutStyle: (id) =>
      answering(() => {
        changeLearnedStyles(userData, (styles) => styles.filter((style) => style.id !== id));
        return { ok: true };
      }),
  };
}
