/*
 * Puts pictures and clips that already exist into a shot: a mirrored copy, a chosen variant, or an
 * earlier still or clip. Each action loads the project, checks the shot and the file, does its
 * slow work, and then changes the shot inside a `patchShot` callback. The helpers from
 * `shotGen/history.ts` make that change and move what is replaced into the shot's versions. Values
 * needed for the answer are carried out of the callback in outer variables, and refusals come back
 * as answers. `versionHandlers` binds the actions to the film that is open in the session.
 */
import { dirname, relative, resolve } from 'node:path';
import { NO_PROJECT, filmFolder } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, messageOf, refuse, type Answer } from '../core/answers.ts';
import { forwardSlashes, lastPathPart } from '../core/fileNames.ts';
import { timeStamp } from '../core/ids.ts';
import { isSafeRelPath, textOrEmpty } from '../core/values.ts';
import { isFile } from '../files/exists.ts';
import { isWithin } from '../files/isWithin.ts';
import { openPicture } from '../files/picture.ts';
import { addFile, ensureFolders } from '../files/wholeFile.ts';
import { placeOfShot } from '../project/boardOrder.ts';
import { loadProject } from '../project/projectFile/index.ts';
import { flipZielName, mirrorMethodFor, planFlip, type FlipAxis } from '../providers/imageEdit.ts';
import type { Studio } from '../studio.ts';
import { chooseFirstFrame, chooseStill, hadBy, hasOwnStill, letGoOf, pruefeVersion, showClip, showPoster, showStill, tellEarlierClips, tellLetGo } from './shotGen/history.ts';
import { patchShot } from './shotGen/persist.ts';
import { posterOf } from './shotGen/poster.ts';
import type { CommittedVariant, FlippedImage, FlipWish } from './types.ts';

async function mirror(source: string, folder: string, target: string, axis: FlipAxis): Promise<void> {
  const turned = (await openPicture(source))[mirrorMethodFor(axis)]();
  // For a picture at the top of the film, `dirname` gives `.`, and there is no folder to make.
  if (dirname(target) !== '.') await ensureFolders(folder, dirname(target));
  // sharp picks the format by the extension of the path. JPEG is encoded explicitly, since its
  // default quality of 80 would cost more detail with every further flip.
  await addFile(resolve(folder, target), (path) => (/\.jpe?g$/i.test(path) ? turned.jpeg({ quality: 95 }) : turned).toFile(path));
}

const STAGED = 'The shot’s staging still says where everything was before, and new stills follow that first.';

/** Mirrors a shot's still or end frame into a new picture, which takes its place. */
export const flipShotImage = ({ shotId, axis, source }: { [Key in keyof FlipWish]: string }, folder: string): Promise<FlippedImage> =>
  answering<FlippedImage>(async () => {
    // This copy only serves the plan. Mirroring takes time, so the callback below reads the field
    // again from the shot it is handed.
    const shot = placeOfShot(await loadProject(folder), textOrEmpty(shotId))?.shot;
    const plan = planFlip({ shot, axis, source });
    if (!plan.ok) return plan;
    const { quelle, feld: field } = plan;
    // `resolve` leaves an absolute path as it is and puts a relative one below the film folder, so
    // stills from elsewhere work too.
    const from = resolve(folder, quelle);
    if (!(await isFile(from))) return refuse(`the image is missing on disk: ${quelle}`);
    // A picture from elsewhere is mirrored into the film, and nothing is written beside it.
    const target = flipZielName(isSafeRelPath(quelle) ? forwardSlashes(quelle) : `ai-generated/${lastPathPart(quelle)}`, timeStamp());
    try {
      // The file is written before the project changes, so a failure here leaves the shot pointing
      // at its old picture.
      await mirror(from, folder, target, plan.axis);
    } catch (error) {
      return refuse(`could not mirror the image: ${messageOf(error)}`);
    }
    let replaced = '';
    let note = '';
    const saved = await patchShot(folder, shotId, (fresh) => {
      // Read before `showStill` puts the new path into the same field; afterwards the old one
      // could not be reported or looked up.
      replaced = fresh[field];
      note = field === 'src' && fresh.blocking ? STAGED : '';
      const { model, versions } = fresh;
      // The copy is credited to whoever made the picture it shows. If the history says `Photo by
      // Ann` and the shot says `Seedream`, the flip entry gets `Photo by Ann`; without an entry it
      // gets the shot's model.
      const maker = versions.find(({ path }) => path === replaced)?.model;
      showStill(fresh, field, { path: target, kind: 'flip', model: maker ?? model });
      // Put back after `showStill`, so that the maker named for the flip entry does not become the
      // model of the shot.
      fresh.model = model;
    });
    // If saving fails, the mirrored file exists all the same, so the refusal still carries its
    // path.
    return saved.ok
      ? { ok: true, relativePath: target, field, axis: plan.axis, replaced, ...(note && { note }) }
      : { ...refuse(`mirrored, but could not be written to the project: ${saved.error}`), relativePath: target };
  });

/** Shows a clip again that the shot has held before. */
const restoreClip = (ffmpeg: string | null, { shotId, relPath }: { shotId: string; relPath: string }, folder: string): Promise<Answer<{ video: string }>> =>
  answering(async () => {
    const path = textOrEmpty(relPath).trim();
    if (!path) return refuse('No video given');
    const shot = placeOfShot(await loadProject(folder), textOrEmpty(shotId))?.shot;
    if (!shot) return refuse('Shot not found');
    // The path must equal a history entry exactly. That a file exists in the film is not enough to
    // show it as this shot's clip.
    const version = shot.videoVersions.find((one) => one.path === path);
    if (!version) return refuse('That clip is not in this shot’s video history');
    if (!(await isFile(resolve(folder, path)))) {
      return refuse('That clip is no longer on disk (an older version may have been cleaned up).');
    }
    // Made before `patchShot`, because its callback is synchronous and can not wait for a poster.
    // A shot with a still of its own needs none.
    const poster = hasOwnStill(shot) ? undefined : await posterOf(ffmpeg, folder, path);
    const saved = await patchShot(folder, shotId, (fresh) => {
      showClip(fresh, path, version.model);
      showPoster(fresh, poster);
    });
    return saved.ok ? { ok: true, video: path } : refuse(`Could not save the project: ${saved.error}`);
  });

/** Shows a still again that the shot has held before. */
export const restoreStill = ({ shotId, relPath }: { shotId: string; relPath: string }, folder: string): Promise<Answer<{ src: string; note: string }>> =>
  answering(async () => {
    const shot = placeOfShot(await loadProject(folder), textOrEmpty(shotId))?.shot;
    if (!shot) return refuse('Shot not found');
    const version = pruefeVersion(shot, textOrEmpty(relPath));
    if (!version.ok) return version;
    const { path } = version;
    if (!(await isFile(resolve(folder, path)))) return refuse(`the image is missing on disk: ${path}`);
    // The model comes from the history entry, so the restored still names its own maker. Without a
    // matching entry it stays undefined.
    const { model } = shot.versions.find((one) => one.path === path) ?? {};
    let letGo = '';
    const saved = await patchShot(folder, shot.id, (fresh) => {
      // What the shot had must be noted before `chooseStill` changes it. The messages below come
      // from comparing this with the shot afterwards.
      const had = hadBy(fresh);
      chooseStill(fresh, { path, kind: 'restore', model });
      // Either message may be empty; `filter` then keeps stray spaces out of the note.
      letGo = [tellLetGo(had, fresh), tellEarlierClips(had, fresh)].filter(Boolean).join(' ');
    });
    const note = ['Set as the shot image; the one it replaced is kept as a version.', letGo].filter(Boolean).join(' ');
    return saved.ok ? { ok: true, src: path, note } : refuse(`Could not save the project: ${saved.error}`);
  });

/** Pictures and clips that are there already, put where they are wanted. Nothing here costs anything. */
export function versionHandlers({ ffmpeg, session }: Studio): Handlers<'flipImage' | 'commitVariant' | 'restoreVideoVersion'> {
  return {
    async flipImage(wish) {
      // The folder is asked for on each request, so the handlers follow the session when another
      // film is opened.
      const folder = filmFolder(session);
      return folder ? flipShotImage(wish, folder) : refuse(NO_PROJECT);
    },

    commitVariant: ({ shotId, relPath, mode, model }) =>
      answering<CommittedVariant>(async () => {
        const folder = filmFolder(session);
        if (!folder) return refuse(NO_PROJECT);
        const given = textOrEmpty(relPath).trim();
        if (!given) return refuse('No image given');
        const known = placeOfShot(await loadProject(folder), textOrEmpty(shotId))?.shot;
        const file = resolve(folder, given);
        const isOwn = isWithin(folder, file);
        // A picture must lie in the film or already be a version of this shot. `../others/a.jpg`
        // is refused unless the shot's history holds it.
        if (!isOwn && !(known && pruefeVersion(known, given).ok)) return refuse('Image is outside the project');
        if (!(await isFile(file))) return refuse('Image not found');
        // Different spellings of one file become one stored path: `refs/./other.jpg` is kept as
        // `refs/other.jpg`. A picture from elsewhere keeps the path it was given, which is how the
        // history knows it.
        const path = isOwn ? forwardSlashes(relative(folder, file)) : given;
        // Refused only now, so a wrong picture is reported before an unknown shot.
        if (!known) return refuse('Shot not found');

        let now = { src: '', srcLast: '', clearedLast: false };
        const saved = await patchShot(folder, shotId, (shot) => {
          const had = hadBy(shot);
          // `last` changes the end frame alone. `first` makes the picture the still and may hand
          // the old still on as the end frame. Anything else, a missing mode included, replaces
          // the still.
          if (mode === 'last') showStill(shot, 'srcLast', { path, kind: 'last', model });
          else if (mode === 'first') chooseFirstFrame(shot, { path, kind: 'first', model });
          else chooseStill(shot, { path, kind: 'edit', model });
          // `clearedLast` tells that an end frame was really lost: replacing the still of a shot
          // that ends on `refs/end.jpg` gives true, but false if that end frame was the old still.
          now = { src: shot.src, srcLast: shot.srcLast, clearedLast: letGoOf(had, shot).includes('last frame') };
        });
        return saved.ok
          ? { ok: true, ...now }
          : refuse(
              `The picture could not be saved into the project (${saved.error}) — nothing changed on disk, the variant is still in its history.`,
            );
      }),

    async restoreVideoVersion(wish) {
      const folder = filmFolder(session);
      return folder ? restoreClip(ffmpeg, wish, folder) : refuse(NO_PROJECT);
    },
  };
}
