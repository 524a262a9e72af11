import type { Handlers } from '../bridge/requests/index.ts';
import { answering, CANCELLED, refuse } from '../core/answers.ts';
import { uid } from '../core/ids.ts';
import { listOrEmpty } from '../core/values.ts';
import { applyCutTemplate, DEFAULT_KEY } from '../film/cutting/cutTemplates.ts';
import { VIDEO_EXTS } from '../core/mediaExtensions.ts';
import type { Studio } from '../studio.ts';
import { FILM_JOB, filmJob, readFormat } from './filmJob.ts';
import { troubleNotices } from './filmWork.ts';
import { missingOf, readShots, renderCut } from './finalCut.ts';
import { learnCut } from './learnCut.ts';
import { changeLearnedStyles, loadLearnedStyles } from './learnedStyles.ts';
import { exportTimeline } from './timelineExport.ts';

type RenderMember =
  | 'assembleFinalCut' | 'assembleFromTimeline' | 'cancelFinalCut' | 'cutPlan' | 'pickReferenceVideo' | 'analyzeReferenceCut'
  | 'listCutStyles' | 'deleteCutStyle';

export function renderHandlers(studio: Studio): Handlers<RenderMember> {
  const { jobs, platform, userData } = studio;
  /** Reference films that are looked at, any number of them at a time. */
  const learning = new Set<string>();

  return {
    assembleFinalCut(film) {
      const items = listOrEmpty(film?.items);
      const problem = items.length ? null : 'No shots to assemble';
      return filmJob(studio, { title: 'Save Movie (Editing)', ending: '_cut' }, problem, async (work) => {
        const useVoices = film.voiceOver?.enabled === true;
        const read = await readShots(items, { useVoices, colorGrade: film.colorGrade }, work);
        const shots = read.filter((shot) => shot !== null);
        if (!shots.length) return refuse('No usable clips or stills found for these shots');
        const { cutTemplate = DEFAULT_KEY, loudnorm, subtitles } = film;
        const cut = await renderCut({ shots, screen: readFormat(film), cutTemplate, loudnorm, subtitles }, work);
        const clips = shots.filter(({ kind }) => kind === 'clip').length;
        return {
          ok: true as const,
          outPath: cut.outPath,
          subtitles: cut.subtitles,
          notices: [...troubleNotices(missingOf(items, read, useVoices), work.stored), ...cut.notices],
          stats: {
            clips,
            stills: shots.length - clips,
            skipped: read.length - shots.length,
            segments: shots.length,
            voices: shots.filter(({ voAudioPath }) => voAudioPath).length,
            cut: cutTemplate,
            transition: cut.transition,
            transitionDowngraded: cut.transitionDowngraded,
          },
        };
      });
    },

    assembleFromTimeline(film) {
      const isEmpty = !listOrEmpty(film?.videoItems).length && !listOrEmpty(film?.overlayItems).length;
      const problem = isEmpty ? 'Timeline has no video clips' : null;
      return filmJob(studio, { title: 'Save Movie (Timeline)', ending: '_timeline' }, problem, async (work) =>
        (await exportTimeline(film, readFormat(film), work)) ?? refuse('No usable clips or stills on the timeline'),
      );
    },

    async cancelFinalCut() {
      for (const name of [FILM_JOB, ...learning]) jobs.abort(name);
      return { ok: true };
    },

    cutPlan: (cut) =>
      answering(() => {
        const shots = listOrEmpty(cut?.items);
        if (!shots.length) return refuse('No shots');
        const { items, ...rest } = applyCutTemplate(shots, cut.key || DEFAULT_KEY);
        return { ok: true as const, items: items.map(({ id, duration }) => ({ id, duration })), ...rest };
      }),

    async pickReferenceVideo() {
      const title = 'Select a reference video to learn its cut style';
      const [video] = await platform.dialogs.openFiles({ title, kinds: [{ name: 'Videos', extensions: VIDEO_EXTS }] });
      return video ?? null;
    },

    async analyzeReferenceCut(video) {
      const name = uid();
      learning.add(name);
      const answer = await jobs.run(name, '', async ({ signal }) => {
        const learned = await answering(() => learnCut(studio, video, signal));
        return signal.aborted && !learned.ok ? refuse(CANCELLED) : learned;
      });
      learning.delete(name);
      return answer;
    },

    listCutStyles: () => loadLearnedStyles(userData),

    deleteCutStyle: (id) =>
      answering(() => {
        changeLearnedStyles(userData, (styles) => styles.filter((style) => style.id !== id));
        return { ok: true };
      }),
  };
}
