import { constants } from 'node:fs';
import { access, rm, stat, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { messageOf, refuse, type Answer, type Refusal } from '../core/answers.ts';
import { extensionOf, lastPathPart, withoutExtension } from '../core/fileNames.ts';
import { timeStamp } from '../core/ids.ts';
import { USUAL_SECONDS } from '../core/lengths.ts';
import { isMedia } from '../core/mediaHead.ts';
import { HEAD } from '../core/modelHead.ts';
import { hundredths } from '../core/rounding.ts';
import { valueAt } from '../core/values.ts';
import { openPicture } from '../files/picture.ts';
import { readHead } from '../files/regularFile.ts';
import { sha256File } from '../files/sha256File.ts';
import { inTemporaryFolder } from '../files/temporaryFolder.ts';
import { copyOf, ensureFolder, newFile } from '../files/wholeFile.ts';
import { lengthChosen } from '../film/shots/shotChoices.ts';
import { fetchLink } from '../net/fetchLink.ts';
import { loadProject } from '../project/projectFile/index.ts';
import type { Shot } from '../project/records.ts';
import { shotMeant } from '../project/shotNames.ts';
import { hasOwnCut } from '../render/cutItems.ts';
import { probeMedia } from '../render/ffmpeg/probes.ts';
import type { Machine } from '../studio.ts';
import { secondsNeeded } from './neededSeconds.ts';
import { chooseStill, hasOwnStill, letGoOf, showClip, showStill, tellLetGo } from './shotGen/history.ts';
import { patchShot } from './shotGen/persist.ts';
import { posterOf } from './shotGen/poster.ts';

/** Pictures and clips that were made elsewhere, put into shots that are there. Each shot gets a file of its own. */

const FOLDER = 'imports/adopted';
const MB = 2 ** 20;

const PICTURES: Readonly<Record<string, string>> = Object.freeze({ png: '.png', jpeg: '.jpg', webp: '.webp' });
const LARGEST_PICTURE = 60 * MB;
const [FEWEST_POINTS, MOST_POINTS] = [16, 16_384];

const CLIPS = ['.mp4', '.mov', '.m4v', '.webm'];
const LARGEST_CLIP = 4096 * MB;
/** It is held in memory until it is written. */
const LARGEST_FETCHED_CLIP = 500 * MB;
const PLAYABLE = /^(h264|hevc|h265|vp8|vp9|av1)$/i;
const SHORTEST_SHOT = 0.5;

const NAMELESS = 'Name the shot (code or id) and pass `path` or `url`.';

export type AdoptWish = {
  /** Code or id. */
  shot?: string;
  path?: string;
  /** In place of a path. */
  url?: string;
  /** Who made it. */
  source?: string;
};
export type AdoptClipWish = AdoptWish & {
  /** Makes the clip's first frame the still also where there is one. */
  setImage?: boolean;
  /** Makes the shot as long as the clip. */
  matchDuration?: boolean;
};

type Place = { machine: Machine; folder: string; signal?: AbortSignal };

/** Fails unless a file can be read and is no larger; `put` says what else its maker may do. */
async function checkFile(file: string, path: string, { largest, tooLarge, put }: { largest: number; tooLarge: string; put: string }): Promise<void> {
  let found: Awaited<ReturnType<typeof stat>>;
  try {
    found = await stat(file);
    await access(file, constants.R_OK);
  } catch (error) {
    const code = String(valueAt(error, 'code'));
    if (code !== 'EPERM' && code !== 'EACCES') throw new Error(`No such file: ${path}`, { cause: error });
    throw new Error(
      `The system refused ZEMRO access to ${path} (${code}). On macOS allow ZEMRO under System Settings → Privacy & Security → Files and Folders, or ${put}.`,
      { cause: error },
    );
  }
  if (!found.isFile()) throw new Error(`Not a file: ${path}`);
  if (!found.size) throw new Error(`The file is empty: ${path}`);
  if (found.size > largest) throw new Error(`${tooLarge}: ${path}`);
}

const partOfName = (text: string): string => text.replace(/[^A-Za-z0-9_-]+/g, '_');

/** Copies a file to a name that tells its shot and where it came from. */
async function takeIn(folder: string, { code }: Shot, file: string, extension: string, nameless: string): Promise<string> {
  const base = partOfName(withoutExtension(lastPathPart(file))).slice(0, 48) || nameless;
  await ensureFolder(join(folder, 'imports'));
  const place = await ensureFolder(join(folder, FOLDER));
  return `${FOLDER}/${await newFile(place, `${partOfName(code) || 'shot'}_${base}_${timeStamp()}`, extension, copyOf(file))}`;
}

/** Gives a shot what was taken in for it, or takes that away again. */
async function attach(folder: string, shot: Shot, paths: readonly string[], change: (fresh: Shot) => void): Promise<void> {
  const saved = await patchShot(folder, shot.id, change);
  if (saved.ok) return;
  for (const path of paths) await rm(join(folder, path), { force: true }).catch(() => undefined);
  throw new Error(`could not write the project: ${saved.error || 'unknown'} — nothing changed.`);
}

async function shotFor(folder: string, name: string): Promise<Shot> {
  if (!name) throw new Error(NAMELESS);
  const { shot, error } = shotMeant(await loadProject(folder), name);
  if (!shot) throw new Error(error);
  return shot;
}

/** What a shot tells of its own pictures doesn't hold for one from elsewhere, whose maker stands in its history. */
function showAdopted(shot: Shot, path: string, label: string, isInPlace = true): void {
  const { model } = shot;
  const still = { path, kind: 'adopt', model: label };
  if (isInPlace) chooseStill(shot, still);
  else showStill(shot, 'src', still);
  shot.model = model;
}

const labelFrom = (source = ''): string => source.trim().slice(0, 40);

type Given = { shot: Shot; path: string };

async function adoptPicture({ folder }: Place, { shot, path }: Given, { source }: AdoptWish) {
  if (!path) throw new Error('Pass `path` (or `url`) — the image to adopt.');
  const file = resolve(folder, path);
  await checkFile(file, path, {
    largest: LARGEST_PICTURE, tooLarge: 'The file is larger than 60 MB', put: 'write the image into the project folder',
  });
  const { format = 'unknown', autoOrient: { width, height } } = await openPicture(file).then((picture) => picture.metadata()).catch((error: unknown) => {
    throw new Error(`That file is not a readable image: ${path}`, { cause: error });
  });
  if (!Object.hasOwn(PICTURES, format)) throw new Error(`Unsupported image format "${format}" — use PNG, JPEG or WebP.`);
  if (Math.min(width, height) < FEWEST_POINTS || Math.max(width, height) > MOST_POINTS) {
    throw new Error(`Image size ${width}×${height} is outside 16–16384 px.`);
  }

  const src = await takeIn(folder, shot, file, PICTURES[format]!, 'image');
  let before = shot;
  let after = shot;
  await attach(folder, shot, [src], (fresh) => {
    before = { ...fresh };
    showAdopted(fresh, src, labelFrom(source));
    after = fresh;
  });
  const { src: previous, video } = before;
  const notes = [
    `Adopted as the image of ${shot.code}.`,
    previous && 'The previous image is kept as a version (zemro_use_shot_version restores it).',
    tellLetGo(before, after),
    'All other shot fields are unchanged.',
  ];
  return {
    changed: 1,
    shot: shot.code,
    id: shot.id,
    src,
    sha256: await sha256File(join(folder, src)),
    previous: previous || null,
    width,
    height,
    versions: after.versions.length,
    clearedVideo: video !== '',
    clearedLastFrame: letGoOf(before, after).includes('last frame'),
    note: notes.filter(Boolean).join(' '),
  };
}

/** The type of a clip by its first bytes: links often don't tell it. */
function clipType(head: Buffer): string {
  if (head.toString('latin1', 4, 8) === 'ftyp') return head.toString('latin1', 8, 10) === 'qt' ? '.mov' : '.mp4';
  return head.toString('hex', 0, 4) === '1a45dfa3' ? '.webm' : '';
}

/** Seconds of a clip, of the shot it was put into, and of those that the film needs there at least. */
type Lengths = { clip: number; shot: number; needed: number };

/** What the film makes of a clip that is longer or shorter than it needs. */
function lengthTold({ clip, shot, needed }: Lengths, hasCut: boolean): string {
  const shown = Math.max(shot, needed);
  if (Math.abs(shown - clip) <= 0.05) return '';
  const inFilm = needed > shot ? ` and takes ${needed} s in the film` : '';
  const use = shown > clip ? 'the cut holds the last frame for the rest' : `the cut uses the first ${shown} s`;
  const helps = !hasCut && clip >= needed;
  const way = helps ? ' Pass matchDuration:true (or zemro_set_shot_duration) to make the shot as long as the clip.' : '';
  return `The shot is ${shot} s${inFilm}, the clip ${clip} s — ${use}.${way}`;
}

async function adoptClip({ machine, folder, signal }: Place, { shot, path }: Given, wish: AdoptClipWish) {
  const { ffmpeg } = machine;
  if (!ffmpeg) throw new Error('ffmpeg is not available in this environment — cannot check the clip.');
  if (!path) throw new Error('Pass `path` (or `url`) — the video clip to attach.');
  const file = resolve(folder, path);
  await checkFile(file, path, { largest: LARGEST_CLIP, tooLarge: 'The clip is larger than 4 GB', put: 'put the clip into the project folder' });
  const head = await readHead(file, HEAD);
  const named = extensionOf(path);
  const extension = wish.url && !CLIPS.includes(named) ? clipType(head) || named : named;
  if (!CLIPS.includes(extension)) throw new Error(`Unsupported clip type "${extension || '.?'}" — use MP4, MOV, M4V or WebM.`);
  // A list of clips is a text, and opens other files than the one that was named.
  const probed = isMedia(head) ? await probeMedia(ffmpeg, file, signal) : undefined;
  if (!probed?.hasVideo || !probed.w || !(probed.shown > 0)) throw new Error(`That file is not a readable video clip: ${path}`);

  const video = await takeIn(folder, shot, file, extension, 'clip');
  const frame = await posterOf(ffmpeg, folder, video);
  const label = labelFrom(wish.source) || 'imported clip';
  const seconds = hundredths(probed.shown);
  let previousVideo = '';
  let after = shot;
  await attach(folder, shot, [video, ...(frame ? [frame] : [])], (fresh) => {
    previousVideo = fresh.video;
    const isInPlace = hasOwnStill(fresh);
    const isShown = frame && (wish.setImage === true || !isInPlace);
    if (isShown) showAdopted(fresh, frame, label, isInPlace);
    showClip(fresh, video, label);
    if (isShown) fresh.videoPoster = frame;
    if (wish.matchDuration) Object.assign(fresh, lengthChosen(Math.max(SHORTEST_SHOT, seconds), fresh));
    after = fresh;
  });
  const imageSet = frame !== undefined && after.src === frame;
  const shotSeconds = after.duration || USUAL_SECONDS;
  const film = await loadProject(folder);
  const needed = hundredths((await secondsNeeded(machine, folder, film, [after])).get(shot.id)!);
  const notes = [
    `Attached as the clip of ${shot.code}.`,
    imageSet ? 'Its first frame is now the shot image (previous image kept as a version).' : 'The shot image is unchanged.',
    previousVideo && 'The previous clip is kept in the clip versions.',
    lengthTold({ clip: seconds, shot: shotSeconds, needed }, hasOwnCut(film.timeline)),
    !PLAYABLE.test(probed.vcodec) && `Codec "${probed.vcodec}" may not play in the app preview; convert to H.264 MP4 if the ▶ button stays black.`,
  ];
  return {
    changed: 1,
    shot: shot.code,
    id: shot.id,
    video,
    sha256: await sha256File(join(folder, video)),
    previousVideo: previousVideo || null,
    clipSeconds: seconds,
    shotSeconds,
    width: probed.w,
    height: probed.h,
    codec: probed.vcodec,
    hasAudio: probed.hasAudio,
    imageSet,
    ...(imageSet && { image: frame }),
    videoVersions: after.videoVersions.length,
    note: notes.filter(Boolean).join(' '),
  };
}

/** What a link's file is called while it lies in a folder of its own. */
function nameIn(link: string): string {
  const last = lastPathPart(new URL(link).pathname);
  let name = last;
  try {
    name = decodeURIComponent(last);
  } catch {
    // It is no more than a name.
  }
  return name.replace(/[^A-Za-z0-9_.-]+/g, '_').slice(0, 60).replace(/^\.+$/, '') || 'download';
}

type Kind<Wish, Done> = {
  what: 'image' | 'video';
  largest: number;
  timeoutMs: number;
  adopt(place: Place, given: Given, wish: Wish): Promise<Done>;
  unreadable: [file: string, link: string];
};

const fromAnywhere =
  <Wish extends AdoptWish, Done extends object>({ what, largest, timeoutMs, adopt, unreadable }: Kind<Wish, Done>) =>
  async (place: Place, wish: Wish): Promise<Answer<Done & { url?: string }> | Refusal> => {
    const { machine, folder, signal } = place;
    const [name, path, url] = [wish.shot, wish.path, wish.url].map((text) => text?.trim() ?? '') as [string, string, string];
    try {
      if (path && url) return refuse('Pass either `path` or `url`, not both.');
      const shot = await shotFor(folder, name);
      if (!url) return { ok: true, ...(await adopt(place, { shot, path }, { ...wish, url })) };
      const bytes = await fetchLink(machine.web, url, { what, largest, timeoutMs, signal });
      return await inTemporaryFolder(machine.platform.folders.temp, 'zemro-adopt-', async (temporary) => {
        const file = join(temporary, nameIn(url));
        await writeFile(file, bytes);
        try {
          return { ok: true as const, ...(await adopt(place, { shot, path: file }, { ...wish, url })), url };
        } catch (error) {
          return refuse(messageOf(error).replace(unreadable[0] + file, () => unreadable[1] + url).replaceAll(file, () => url));
        }
      });
    } catch (error) {
      return refuse(messageOf(error));
    }
  };

/** Makes a picture the still of a shot. */
export const adoptStill = fromAnywhere<AdoptWish, Awaited<ReturnType<typeof adoptPicture>>>({
  what: 'image',
  largest: LARGEST_PICTURE,
  timeoutMs: 120_000,
  adopt: adoptPicture,
  unreadable: ['That file is not a readable image: ', 'The link did not deliver a readable image (PNG, JPEG or WebP): '],
});

/** Makes a clip the clip of a shot. */
export const adoptVideo = fromAnywhere<AdoptClipWish, Awaited<ReturnType<typeof adoptClip>>>({
  what: 'video',
  largest: LARGEST_FETCHED_CLIP,
  timeoutMs: 15 * 60_000,
  adopt: adoptClip,
  unreadable: ['That file is not a readable video clip: ', 'The link did not deliver a readable video clip: '],
});
