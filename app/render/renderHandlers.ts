import { openFilm } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, CANCELLED, refuse, type Refusal } from '../core/answers.ts';
import { uid } from '../core/ids.ts';
import { listOrEmpty } from '../core/values.ts';
import { applyCutTemplate, DEFAULT_KEY } from '../film/cutting/cutTemplates.ts';
import { VIDEO_EXTS } from '../core/mediaExtensions.ts';
import type { Studio } from '../studio.ts';
import { cutFilm } from './cutFilm.ts';
import { FILM_JOB, readFormat, writeFilm } from './filmJob.ts';
import { fileThere, type FilmWork, probing } from './filmWork.ts';
import { learnCut } from './learnCut.ts';
import { changeLearnedStyles, cutStyleOf, loadLearnedStyles, STYLE_GONE } from './learnedStyles.ts';
import { exportTimeline } from './timelineExport.ts';
import type { Cancelled, CutPlanRequest, Delivered, Rendering } from './types.ts';

type RenderMember =
  | 'assembleFinalCut' | 'assembleFromTimeline' | 'cancelFinalCut' | 'cutPlan' | 'pickReferenceVideo' | 'analyzeReferenceCut'
  | 'listCutStyles' | 'deleteCutStyle';

export function renderHandlers(studio: Studio): Handlers<RenderMember> {
  const { jobs, platform, session, userData } = studio;
  /** Reference films that are looked at, any number of them at a time. */
  const learning = new Set<string>();

  /** Asks where a film is to be written, and renders it. */
  async function filmJob<Answer extends Delivered>(
    { title, ending }: { title: string; ending: string },
    problem: string | null,
    render: (work: FilmWork) => Promise<Answer | Refusal>,
  ): Promise<Answer | Rendering | Cancelled> {
    const open = openFilm(session);
    if (!open.ok) return open;
    if (problem) return refuse(problem);
    const kinds = [{ name: 'MP4 Video', extensions: ['mp4'] }];
    return writeFilm(studio, open.film, ending, {
      whereTo: (suggested, signal) => platform.dialogs.saveFile({ title, suggested, kinds, signal }),
      onProgress: (progress) => studio.send('finalcut:progress', progress),
    }, render);
  }

  /** Shots with what there is to see of their clips, as far as those can be measured: a card's length counts the whole clip. */
  async function withClipLengths(shots: CutPlanRequest['items']): Promise<CutPlanRequest['items']> {
    const open = openFilm(session);
    if (!open.ok || !studio.ffmpeg) return shots;
    const probe = probing(studio.ffmpeg);
    return Promise.all(
      shots.map(async (shot) => {
        const clip = await fileThere(open.film.folder, shot.video);
        const { shown } = clip ? await probe(clip) : { shown: 0 };
        if (!shown) return shot;
        const { duration = 0, lockDur, clipIn = 0, speed = 1 } = shot;
        const clipSec = Math.max(0, shown - clipIn) / speed;
        return { ...shot, clipSec, duration: lockDur ? duration : Math.min(duration, Math.max(clipSec, (duration - clipIn) / speed)) };
      }),
    );
  }

  return {
    assembleFinalCut(film) {
      const items = listOrEmpty(film?.items);
      const problem = items.length ? null : 'No shots to assemble';
      const { width, height } = readFormat(film ?? {});
      // An upright film goes beside the other, not in its place.
      const ending = height > width ? '_cut_vertical' : '_cut';
      return filmJob({ title: 'Save Movie (Editing)', ending }, problem, async (work) => {
        if (typeof film.cutTemplate !== 'string') return cutFilm(film)(work);
        const { template, isGone } = cutStyleOf(userData, film.cutTemplate);
        const answer = await cutFilm({ ...film, cutTemplate: template })(work);
        return answer.ok && isGone ? { ...answer, notices: [STYLE_GONE, ...answer.notices] } : answer;
      });
    },

    assembleFromTimeline(film) {
      const isEmpty = !listOrEmpty(film?.videoItems).length && !listOrEmpty(film?.overlayItems).length;
      const problem = isEmpty ? 'Timeline has no video clips' : null;
      return filmJob({ title: 'Save Movie (Timeline)', ending: '_timeline' }, problem, async (work) =>
        (await exportTimeline(film, readFormat(film), work)) ?? refuse('No usable clips or stills on the timeline'),
      );
    },

    async cancelFinalCut() {
      for (const name of [FILM_JOB, ...learning]) jobs.abort(name);
      return { ok: true };
    },

    cutPlan: (cut) =>
      answering(async () => {
        const given = listOrEmpty(cut?.items);
        if (!given.length) return refuse('No shots');
        const shots = await withClipLengths(given);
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
