import { withoutExtension } from '../../../core/fileNames.ts';
import { clampNumber } from '../../../core/values.ts';
import { hasExtension, VIDEO_EXTS } from '../../../core/mediaExtensions.ts';
import { SHOT_LIMITS } from '../../../project/normalForm/shotLimits.ts';
import { api } from '../common/api.ts';
import { assetUrl } from '../common/mediaAddresses.ts';
import { letGo } from '../common/playing.ts';

/** Stills out of clips, taken with the page's own decoder where it reads them. */

const TIME_LIMIT_MS = 15_000;
const SEEK_SECONDS = 1.5;
const MOST_WIDTH = 1920;
const QUALITY = 0.85;

export const isVideoPath = (path: string): boolean => hasExtension(path, VIDEO_EXTS);

const { shortestNamed, longest } = SHOT_LIMITS.seconds;

/** How long a shot stands that is made of so much of a clip. */
export const shotSeconds = (seconds: number): number => clampNumber(seconds, shortestNamed, longest, 0);

/** The length a clip gives its shot, in tenths of a second; 0 when the clip doesn't tell. */
const clampShotDuration = (seconds: number): number =>
  Number.isFinite(seconds) && seconds > 0 ? shotSeconds(Math.round(seconds * 10) / 10) : 0;

function drawn(video: HTMLVideoElement): string {
  const { videoWidth, videoHeight } = video;
  if (!videoWidth) throw new Error('Frame extraction failed: the file has no picture');
  const canvas = document.createElement('canvas');
  canvas.width = Math.min(MOST_WIDTH, videoWidth);
  canvas.height = Math.round((canvas.width * videoHeight) / videoWidth);
  canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', QUALITY);
}

/** Waits until the clip shows a frame near its start. */
const showEarlyFrame = (video: HTMLVideoElement): Promise<void> =>
  new Promise((resolve, reject) => {
    const fail = (message: string) => () => reject(new Error(message));
    setTimeout(fail('Video timeout (15s) — too large or codec not supported'), TIME_LIMIT_MS);
    video.addEventListener('error', fail('Video decoding error (codec not supported?)'));
    video.addEventListener('loadedmetadata', () => {
      // The first frame is often black.
      video.currentTime = Math.min(SEEK_SECONDS, (video.duration || 10) / 10);
    });
    video.addEventListener('seeked', () => resolve());
  });

type ClipStill = { path: string; name: string; isRelative: true; duration: number };

type Taken = { picture: string; seconds: number };

async function takeHere(address: string): Promise<Taken> {
  const video = document.createElement('video');
  video.muted = true;
  video.preload = 'metadata';
  video.src = address;
  try {
    await showEarlyFrame(video);
    return { picture: drawn(video), seconds: video.duration };
  } finally {
    letGo(video);
  }
}

/** Phones and cameras write clips that the window can't show, and FFmpeg reads. */
async function take(address: string, path: string): Promise<Taken> {
  try {
    const taken = await takeHere(address);
    if (Number.isFinite(taken.seconds)) return taken;
    // What was recorded as it went doesn't say how long it is.
    const frame = await api.extractFrame({ src: path });
    return frame.ok ? { ...taken, seconds: frame.seconds } : taken;
  } catch (error) {
    const frame = await api.extractFrame({ src: path });
    if (!frame.ok) throw error;
    return { picture: frame.dataUrl, seconds: frame.seconds };
  }
}

/** Stores a frame of a clip in the film's folder, and tells the clip's length. A dropped clip is read as the file it is. */
export async function videoToShotImage(path: string, baseName: string, dropped?: File): Promise<ClipStill> {
  const address = dropped ? URL.createObjectURL(dropped) : assetUrl(path);
  try {
    const { picture, seconds } = await take(address, path);
    const base = withoutExtension(baseName) || 'video';
    const saved = await api.saveImageFromDataUrl(picture, base);
    if (!saved.ok) throw new Error(saved.error || 'Save failed');
    return { path: saved.relativePath, name: `${base}.jpg`, isRelative: true, duration: clampShotDuration(seconds) };
  } finally {
    URL.revokeObjectURL(address);
  }
}
