import { z } from 'zod';
import { CANCELLED, type Answer } from '../../core/answers.ts';
import type { Dict } from '../../core/values.ts';
import { adoptStill, adoptVideo, type AdoptClipWish, type AdoptWish } from '../../generation/adopt.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { shotMeant } from '../../project/shotNames.ts';
import type { Machine } from '../../studio.ts';
import { tellOwnDoing } from '../paidRun.ts';
import type { FilmCall } from '../tool.ts';
import { tool } from '../tool.ts';

/** What agents have made elsewhere, put into shots that are there. */

const given = {
  shot: z.string().optional().describe('The shot’s code or id.'),
  code: z.string().optional().describe('Alias of shot.'),
  path: z.string().optional().describe('The file: absolute, or relative to the project folder.'),
  url: z.string().optional().describe('An http(s) link to the file, instead of path; ZEMRO downloads it itself.'),
  source: z.string().optional().describe('The tool that made it, such as "Kling"; stored as its label.'),
};
const clipChoices = {
  setImage: z.boolean().optional().describe('true also makes the clip’s first frame the shot’s still; by default only when the shot has none.'),
  matchDuration: z.boolean().optional().describe('true makes the shot as long as the clip. Default false.'),
};

/** Links take minutes, and what comes by them may be the still of a clip that is ordered next. */
const DOWNLOADS = { isAwaited: true };

type Named<Wish> = Wish & { code?: string };
const wishOf = <Wish extends AdoptWish>({ code, ...wish }: Named<Wish>): AdoptWish => ({ ...wish, shot: (wish.shot?.trim() || code?.trim()) ?? '' });

type Place = { machine: Machine; folder: string; signal: AbortSignal };

/** Puts one thing into its shot for the agent that calls. */
const adoptFor =
  <Wish extends AdoptWish, Done extends { id: string }>(adopt: (place: Place, wish: Wish) => Promise<Answer<Done>>) =>
  async ({ machine, film, stopped }: FilmCall, wish: Wish): Promise<Answer<Done>> => {
    const answer = await adopt({ machine, folder: film.folder, signal: stopped }, wish);
    if (answer.ok) tellOwnDoing(film, answer.id);
    return answer;
  };

const adoptStillFor = adoptFor(adoptStill);
const adoptVideoFor = adoptFor(adoptVideo);

type Row = { shot: string; ok: boolean; error?: string } & Dict;

/** Each item by itself: one that fails stops no other. */
async function each<Wish extends AdoptWish>(
  call: FilmCall,
  items: readonly Named<Wish>[],
  { most, adopt, tell }: { most: number; adopt(wish: Wish): Promise<Answer>; tell(done: Dict): Dict },
): Promise<{ error: string } | Row[]> {
  if (!items.length) return { error: 'Pass `items: [{shot, path | url}]`.' };
  if (items.length > most) return { error: `More than ${most} items in one batch — split it up.` };
  const project = await loadProject(call.film.folder);
  const met = new Set<string>();
  const rows: Row[] = [];
  for (const item of items) {
    const wish = wishOf(item) as Wish;
    const shot = wish.shot ?? '';
    const id = shotMeant(project, shot).shot?.id;
    const refuse = (error: string): unknown => rows.push({ shot, ok: false, error });
    if (call.isStopping()) refuse(CANCELLED);
    else if (id && met.has(id)) refuse('This shot already appears earlier in the batch.');
    else {
      if (id) met.add(id);
      const answer = await adopt(wish);
      if (answer.ok) rows.push({ shot, ok: true, ...tell(answer) });
      else refuse(answer.error);
    }
  }
  return rows;
}

const KEPT = 'Items with ok:false were NOT changed — fix them and send only those again.';

function toldOf(rows: { error: string } | Row[], count: 'adopted' | 'attached', allDone: string): object {
  if (!Array.isArray(rows)) return rows;
  const done = rows.filter(({ ok }) => ok).length;
  const allOk = done === rows.length;
  return { allOk, [count]: done, failed: rows.length - done, results: rows, note: allOk ? allDone : KEPT };
}

export const adoptingTools = [
  tool('zemro_adopt_shot_image', {
    outlasts: DOWNLOADS,
    description:
      'Make an image that was made OUTSIDE ZEMRO (another generator, a paint-over) an EXISTING shot’s current image: no new shot, no regeneration. Pass a local ' +
      'path, or a link that ZEMRO downloads itself, for example a generator’s download link when you cannot reach that server. It is validated as a real PNG, ' +
      'JPEG or WebP and copied into imports/adopted/. The previous image stays in the shot’s versions (zemro_use_shot_version brings it back); all other fields ' +
      'stay, while a clip on the shot is dropped and an end frame cleared, both reported. Returns the SHA-256 of the adopted file. For many shots use ' +
      'zemro_adopt_shot_images. FREE.',
    schema: { ...given, preservePrevious: z.boolean().optional().describe('Without effect: the replaced image is always kept.') },
    run: (args, call) => adoptStillFor(call, wishOf(args)),
  }),

  tool('zemro_adopt_shot_images', {
    outlasts: DOWNLOADS,
    description:
      'zemro_adopt_shot_image for many shots (at most 200). Every item gets exactly the same checks, runs in order and reports its own result; one that fails ' +
      'never stops the others. The same shot twice in one batch is refused for that item. FREE.',
    schema: {
      items: z.array(z.object(given)),
      source: given.source,
    },
    async run({ items, source }, call) {
      const rows = await each<AdoptWish>(call, items, {
        most: 200,
        adopt: (wish) => adoptStillFor(call, { ...wish, source: wish.source || source }),
        tell: ({ shot: code, id, src, sha256, previous, versions, width, height, clearedVideo }) => ({
          code, id, src, sha256, previous, versions, width, height, ...(clearedVideo === true && { clearedVideo }),
        }),
      });
      return toldOf(rows, 'adopted', 'All images adopted; previous images are kept as versions.');
    },
  }),

  tool('zemro_adopt_shot_video', {
    outlasts: DOWNLOADS,
    description:
      'Attach a clip made OUTSIDE ZEMRO (another video generator, an edit) to an EXISTING shot as its video — nothing is regenerated, nothing is billed. Pass a ' +
      'local path, or a link that ZEMRO downloads itself (up to 500 MB). It is validated as a real video stream (MP4, MOV, M4V or WebM) and copied into ' +
      'imports/adopted/. The previous clip stays in the clip versions. The still stays unchanged, usually the frame the clip was made from, unless the shot has ' +
      'none or setImage is true; the length stays unless matchDuration is true, and the result reports clip against shot length. FREE.',
    schema: { ...given, ...clipChoices },
    run: (args, call) => adoptVideoFor(call, wishOf(args)),
  }),

  tool('zemro_adopt_shot_videos', {
    outlasts: DOWNLOADS,
    description:
      'zemro_adopt_shot_video for many shots (at most 100). Every item gets exactly the same checks, runs in order and reports its own result; one that fails ' +
      'never stops the others. The same shot twice in one batch is refused for that item. FREE.',
    schema: {
      items: z.array(z.object({ ...given, ...clipChoices })),
      source: given.source,
      ...clipChoices,
    },
    async run({ items, source, ...usual }, call) {
      const rows = await each<AdoptClipWish>(call, items, {
        most: 100,
        adopt: ({ setImage = usual.setImage, matchDuration = usual.matchDuration, ...wish }) =>
          adoptVideoFor(call, { ...wish, setImage, matchDuration, source: wish.source || source }),
        tell: ({ shot: code, id, video, sha256, previousVideo, clipSeconds, shotSeconds, imageSet }) => ({
          code, id, video, sha256, previousVideo, clipSeconds, shotSeconds, ...(imageSet === true && { imageSet }),
        }),
      });
      return toldOf(rows, 'attached', 'All clips attached; previous clips are kept as versions.');
    },
  }),
];
