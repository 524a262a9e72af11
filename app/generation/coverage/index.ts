/*
 * Makes further camera angles of one shot from its still and puts them on the board behind it. A
 * language model plans the angles and cuts the spoken line into parts, then the pictures are
 * bought one after another, and a single change to the project adds the shots and charges the
 * budget. The plan and each finished picture are kept on disk until that change is saved, so a
 * later request goes on from there. The film may be edited or left during the waits, so its state
 * is looked at again after them.
 */
import { resolve } from 'node:path';
import { sessionMark } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, CANCELLED, messageOf, refuse, type Refusal } from '../../core/answers.ts';
import { clampNumber, textOrEmpty } from '../../core/values.ts';
import { isFile } from '../../files/exists.ts';
import { sayInstead } from '../../film/speech/recordings.ts';
import type { Job } from '../../jobs/jobs.ts';
import { isNotBegun, pointless } from '../../net/orders.ts';
import { boardShots, placeOfShot } from '../../project/boardOrder.ts';
import { codesApart } from '../../project/codesApart.ts';
import { newShot } from '../../project/newShot.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { LoadedProject, Shot } from '../../project/records.ts';
import { modelDefForKey } from '../../providers/index.ts';
import { loadApiKey } from '../../settings/keyVault.ts';
import type { Studio } from '../../studio.ts';
import { generateAndSave } from '../imageGen.ts';
import { stillThere } from '../runs/client.ts';
import { buyInTurn, notBegunFor, type Piece } from '../runs/inTurn.ts';
import { stillKey } from '../runs/stills.ts';
import { refuseNowhere } from '../saveResult.ts';
import { charge } from '../shotGen/history.ts';
import { saveGenPatch } from '../shotGen/persist.ts';
import { stillDesk } from '../stillHandlers.ts';
import type { Coverage, CoverageWish } from '../types.ts';
import { cutLine, joinMissing, secondsOf } from './line.ts';
import { paidAngles } from './paid.ts';
import { planCoverage, stillForPlan, type Angle, type Finished } from './plan.ts';

/** Further camera angles of a shot's moment, made from its still and set behind it. */

const PROJECT_CHANGED = 'Project changed while coverage was being generated — the new angles were not added.';

const BUSY = 'Further angles of this shot are already being made. They come to the board once all of them are there.';

const EARLIER_FIRST = 'Angles that had been begun earlier were finished first. Ask again for more.';

/**
 * "S 1" becomes "s-1", and a code with no letter or digit from this range becomes "shot". Cutting
 * to 30 comes before trimming, so a dash left at the cut goes as well.
 */
const slug = (code: string): string =>
  code.toLowerCase().replace(/[^a-z0-9]+/g, '-').slice(0, 30).replace(/^-|-$/g, '') || 'shot';

/**
 * `index` is the angle's place in the plan counted from 1, since part 0 of the line belongs to the
 * covered shot.
 */
type Made = Angle & Finished & { index: number };

type Result = {
  /** As it was when its angles were planned. */
  covered: Shot;
  /**
   * Kept so that the angles still find their layer when the shot itself has been deleted
   * meanwhile.
   */
  layerId: string;
  beatId: string;
  count: number;
  made: Made[];
  parts: string[] | undefined;
};

/** Sets the new shots behind the one they cover, which may have been edited meanwhile. Answers whether its line runs on over them. */
function insert(project: LoadedProject, { covered, layerId, beatId, count, made, parts }: Result): boolean | Refusal {
  const place = placeOfShot(project, covered.id);
  // A shot that was moved is followed to its present layer; the remembered layer is used only when
  // the shot is gone.
  const shots = place?.layer.shots ?? project.acts.flatMap(({ layers }) => layers).find(({ id }) => id === layerId)?.shots;
  if (!shots) return refuse('the shot and its layer have been deleted');
  const shot = place?.shot;
  // The parts were cut from the line as it was at planning. If it was edited since, or now has
  // several speakers, putting them in would overwrite newer words, so everything stays as it is.
  const isSplit = Boolean(parts && shot && shot.vo === covered.vo && !shot.voLines);
  // Parts of angles that weren't made are joined to the one before, so `texts` has no gaps and
  // fits the positions in `made`. If the first of two angles failed, the other stands at 0 there
  // and takes `texts[1]`.
  const texts = isSplit ? joinMissing(parts!, (index) => made.some((one) => one.index === index)) : [];
  const seconds = (text = ''): number => secondsOf(text, covered, count + 1);
  // The same people in the same place, in the same light.
  const { characters, castLocked, locationId, sceneNum, cine, grade } = shot ?? covered;
  // The scene's fields are cloned for each new shot; shared lists would let a change to one shot
  // show up in the others.
  const added = made.map(({ angle, desc, src }, index) =>
    newShot({
      ...structuredClone({ characters, castLocked, locationId, sceneNum, cine, grade }),
      id: crypto.randomUUID(),
      code: `${covered.code || 'SHOT'} · ${angle}`,
      desc: desc || `${covered.desc} — ${angle}`,
      duration: seconds(texts[index + 1]),
      angle,
      beatId,
      vo: texts[index + 1] ?? '',
      voSpeaker: covered.voSpeaker,
      insertAfter: shot?.insertAfter,
      model: '—',
      src,
    }),
  );
  if (shot) {
    shot.beatId = beatId;
    // An angle that the shot already names is kept.
    shot.angle ||= 'MASTER';
    if (isSplit) {
      sayInstead(shot, { vo: texts[0]!, voSpeaker: shot.voSpeaker });
      shot.duration = seconds(texts[0]);
    }
  }
  // Done before the new shots join the layer, so that the board's list holds only those that were
  // there before.
  codesApart(added, boardShots(project));
  shots.splice(shot ? shots.indexOf(shot) + 1 : shots.length, 0, ...added);
  return isSplit;
}

export function coverageHandlers(studio: Studio): Handlers<'generateCoverageAngles'> {
  const { jobs, session, web, send } = studio;

  async function cover({ shotId, count: wanted, editModelKey }: CoverageWish, { signal, isStopping, tell }: Job): Promise<Coverage> {
    const claudeKey = loadApiKey(studio);
    if (!claudeKey) return refuse('No Anthropic key — set one in Settings → API Keys.');
    if (!editModelKey) return refuse('No reference/edit model selected.');
    const desk = stillDesk(studio, editModelKey);
    if (!desk.ok) return desk;
    const model = modelDefForKey(editModelKey);
    if (!model) return refuse(`Unknown model: ${editModelKey}`);
    const { folder } = desk;
    // A count of 0 is taken as none given and becomes 2; anything else is held between 1 and 4,
    // and 3.7 becomes 3.
    const count = Math.trunc(clampNumber(wanted || 2, 1, 4, 2));
    // Marked before the first wait, so that leaving the film at any later point is noticed.
    const leaving = sessionMark(session);
    const hasLeft = (): boolean => signal.aborted || leaving() !== null;

    const film = await loadProject(folder);
    const place = placeOfShot(film, textOrEmpty(shotId));
    if (!place) return refuse('Shot not found.');
    const covered = place.shot;
    if (!covered.src) return refuse('Generate this shot’s image first — coverage angles lock to it.');
    const still = resolve(folder, covered.src);
    if (!(await isFile(still))) return refuse('Shot image file is missing on disk.');
    // Their plan is paid for as well.
    await refuseNowhere({ projectFolder: folder });
    send('coverage:progress', { phase: 'thinking' });
    const picture = await answering(async () => ({ ok: true as const, ...(await stillForPlan(still)) }), 'Could not read the shot image: ');
    if (!picture.ok) return picture;
    const paid = await paidAngles(folder, film, covered);
    // A kept plan is used again without asking the model. Whichever it is, `planned` is the object
    // that `paid.keep` writes down later, finished pictures included.
    const planned = await answering(async () => {
      const plan = paid.plan ?? (await planCoverage(web, { apiKey: claudeKey, shot: covered, still: picture.jpeg, count, signal }));
      return { ok: true as const, ...plan };
    }, 'Angle planning failed: ');
    // Looked at before the plan's own refusal, since leaving the film can be what made the
    // planning fail.
    if (hasLeft()) return refuse(PROJECT_CHANGED);
    if (!planned.ok) return planned;
    // More may have been planned before the studio ended than is asked for now.
    const angles = planned.angles.filter(({ finished }, at) => finished || at < count);
    if (!angles.length) return refuse('Model returned no angles.');

    // A shot that already belongs to a beat keeps it, so angles asked for later join the earlier
    // ones.
    const beatId = covered.beatId || `b${crypto.randomUUID().slice(0, 8)}`;
    const pieces = angles.map((one, at): Piece<void> => ({
      async prepare() {
        const { angle, desc, finished } = one;
        // Already paid for by an earlier run: with nothing to prepare there is nothing to buy, and
        // it is picked up again with the others below.
        if (finished) return undefined;
        // The film is read again before each angle, since the shot may have changed while the one
        // before was being made.
        const now = placeOfShot(await loadProject(folder), covered.id)?.shot;
        // Nobody wants further angles of what they have deleted, or replaced.
        if (!now) return undefined;
        if (now.src !== covered.src) throw pointless('The shot was given another picture meanwhile.');
        const { apiKey } = stillThere(stillKey(studio, editModelKey));
        const order = {
          apiKey,
          modelKey: editModelKey,
          size: picture.shape,
          prompt: desc || `${covered.desc} — ${angle} angle, same scene`,
          projectFolder: folder,
          shotCode: `cov-${slug(covered.code)}`,
          shotId: `${beatId}-${at + 2}`,
          referenceImagePaths: [still],
        };
        return {
          async buy(run) {
            tell({ current: at + 1, total: angles.length });
            send('coverage:progress', { phase: 'generating', current: at + 1, total: angles.length, angle });
            try {
              const { relativePath: src } = await generateAndSave(web, order, run);
              // `one` is the same object as in `planned`, so setting `finished` here is what lets
              // the next line write it down. Writing it before the next angle begins limits what a
              // sudden end can cost to the piece at hand.
              one.finished = { src, label: model.label, cost: model.cost };
              await paid.keep(planned);
            } catch (error) {
              // An angle that wasn't begun isn't announced as failed, but both kinds of error are
              // passed on, as the outcomes below are read from them.
              if (!isNotBegun(error)) send('coverage:progress', { phase: 'angle-failed', angle, error: messageOf(error) });
              throw error;
            }
          },
        };
      },
    }));
    const ran = await buyInTurn(pieces, { signal, isStopping: () => isStopping() || hasLeft() });
    const { outcomes } = ran;
    // Goes by what is finished, not by this run's outcomes, so pictures from earlier runs are
    // included.
    const made = angles.flatMap((one, at): Made[] => (one.finished ? [{ ...one, ...one.finished, index: at + 1 }] : []));
    const [error] = outcomes.flatMap((outcome) => (outcome !== 'left out' && 'error' in outcome ? messageOf(outcome.error) : []));
    // The reason why angles weren't begun comes before the first error, and the note about earlier
    // angles is used only when there is neither.
    const failure = notBegunFor(ran) ?? error ?? (paid.plan && angles.length < count ? EARLIER_FIRST : undefined);
    // What was made by then is paid for, and goes into its own film also when that has been left.
    if (!made.length) {
      if (hasLeft()) return refuse(PROJECT_CHANGED);
      return refuse(isStopping() && !failure ? CANCELLED : ['No angles could be generated.', failure].filter(Boolean).join(' '));
    }

    // People who take turns are recorded as a whole.
    const parts = covered.voLines ? undefined : cutLine(covered.vo, planned.voParts, count + 1);
    // Set inside the change below, because only there is the line compared with the one that was
    // planned.
    let splitVo = false;
    const pay = (project: LoadedProject): void => made.forEach(({ label, cost }) => charge(project, label, cost));
    // Adding and charging go into one change: if the shots can't be inserted, it returns before
    // the budget is touched.
    const saved = await saveGenPatch(folder, (project) => {
      const inserted = insert(project, { covered, layerId: place.layer.id, beatId, count, made, parts });
      if (typeof inserted !== 'boolean') return inserted;
      splitVo = inserted;
      pay(project);
    });
    if (!saved.ok) {
      // The budget counts them once, also when they come into the film later.
      if ((await saveGenPatch(folder, pay)).ok) for (const { finished } of made) finished!.cost = 0;
      // After the costs were set to 0, so that a later request adds these pictures without
      // charging for them again.
      await paid.keep(planned);
      return refuse(
        `The angles were generated and paid for, but could not be saved to the project (${saved.error}). ` +
          'The images are in the ai-generated folder — ask for them again, and only what is missing is paid for.',
      );
    }
    // Only now that the shots are in the film may the record go; dropped earlier, a failed save
    // would mean paying again.
    await paid.forget();
    send('coverage:progress', { phase: 'done' });
    return { ok: true, added: made.length, beatId, splitVo, ...(failure && { failure }) };
  }

  return {
    generateCoverageAngles: (wish) =>
      answering<Coverage>(() => {
        const shotId = textOrEmpty(wish.shotId);
        // The job's name holds the shot's id, so a second request for the same shot gets `BUSY`
        // while other shots can be covered. A stop lets the picture that is already ordered come
        // in.
        return jobs.run(`angles:${shotId}`, BUSY, (job) => cover(wish, job), { what: 'angles', shotId, stop: 'after piece' });
      }),
  };
}
