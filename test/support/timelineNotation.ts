/*
 * Turns a short text into a timeline edit and an edit back into text, so a test can state a
 * timeline and compare the outcome as strings. Reading goes through one pattern that finds each
 * name with its start and end, and the results become clips, sounds or cues. Writing sorts clips
 * and sounds by start time, so their order in the lists does not affect the result.
 */
import type { Shot } from '../../app/project/records.ts';
import type { Clip, Edit, Sound } from '../../app/src/js/board/timeline/model/clips.ts';
import { newSound } from '../../app/src/js/board/timeline/model/voices.ts';

/**
 * "A 0-3 B 3-5 / C1 1-2" are two clips on the main track and one above it; "a 0-2" is a sound, the voice of shot A, and a
 * name that is no letter is music. Clips and sounds have the names of their shots for ids.
 */

type Given = { clips: string; sounds?: string; cues?: string };

/**
 * The text holds start and end, the result start and duration: "A 1.5-4" starts at 1.5 and lasts
 * 2.5. Anything that does not fit the pattern is skipped without an error.
 */
function spans(text: string): { name: string; startTime: number; duration: number }[] {
  return [...text.matchAll(/(\S+) ([\d.]+)-([\d.]+)/g)].map(([, name, from, to]) => ({
    name: name!, startTime: Number(from), duration: Number(to) - Number(from),
  }));
}

/**
 * The shot id follows the clip id unless one is given, since the given fields are spread last.
 */
export const clip = (given: Partial<Clip>): Clip => ({
  id: '', shotId: given.id ?? '', track: 0, startTime: 0, duration: 3, scale: 1, x: 0.5, y: 0.5, clipIn: 0, lockDur: false, speed: 1,
  remapKeyframes: [], opacityKeyframes: [], ...given,
});

/**
 * One small letter, with or without digits: "a" and "b2" are voices, "music" and "A" are not.
 */
const isVoice = (name: string): boolean => /^[a-z]\d*$/.test(name);
const soundOf = ({ name, ...span }: ReturnType<typeof spans>[number]): Sound =>
  newSound(name, { ...span, src: `${name}.mp3`, shotId: isVoice(name) ? name.toUpperCase() : '' });

/**
 * The place between slashes is the track number, so an empty first part still counts: "/ C 0-1"
 * puts C on track 1. Without cues the edit has no subtitles key at all.
 */
export const editOf = ({ clips, sounds = '', cues = '' }: Given): Edit => ({
  videoClips: [],
  overlayClips: [],
  clips: clips.split('/').flatMap((part, track) => spans(part).map(({ name, ...span }) => clip({ id: name, ...span, track }))),
  audioTracks: spans(sounds).map(soundOf),
  ...(cues && { subtitles: spans(cues).map(({ name, startTime, duration }) => ({ id: name, text: name, speaker: '', start: startTime, end: startTime + duration })) }),
});

/**
 * Rounding to hundredths hides floating-point residue: 0.1 + 0.2 is written as 0.3.
 */
const short = (seconds: number): string => String(Math.round(seconds * 100) / 100);
const span = ({ id, startTime, duration }: { id: string; startTime: number; duration: number }): string =>
  `${id} ${short(startTime)}-${short(startTime + duration)}`;

/** The same notation for what came of an edit. */
export function writtenEdit({ clips, audioTracks, subtitles }: Edit): string {
  // toSorted returns a copy, so writing an edit leaves its own order alone.
  const inTime = <T extends { startTime: number }>(list: readonly T[]): T[] => list.toSorted((a, b) => a.startTime - b.startTime);
  // The 0 keeps Math.max from giving -Infinity when there are no clips. Empty tracks between used
  // ones stay in the list, so the slashes still count tracks.
  const tracks = Array.from({ length: Math.max(0, ...clips.map(({ track }) => track)) + 1 }, (_, track) =>
    inTime(clips.filter((one) => one.track === track)).map(span).join(' '),
  );
  const cues = subtitles?.map(({ id, start, end }) => span({ id, startTime: start, duration: end - start }));
  return [tracks.join(' / '), inTime(audioTracks).map(span).join(' '), cues?.join(' ')].filter(Boolean).join(' | ');
}

/**
 * Shots are keyed by id, so each needs one, and a repeated id keeps the last shot.
 */
export const shotsOf = (...shots: Partial<Shot>[]): Map<string, Shot> =>
  new Map(shots.map((shot) => [shot.id!, { vo: '', voSpeaker: '', voAudio: '', src: `${shot.id}.jpg`, video: '', duration: 3, ...shot } as Shot]));

/**
 * Every call starts its own count, giving n1, n2 and so on.
 */
export function numbering(): () => string {
  let last = 0;
  return () => `n${++last}`;
}
