import { endOf, inTime, lastEnd, NEAR, type Edit, type Sound } from './clips.ts';
import { withSounds } from './mainTrack.ts';
import { isSameText, laySounds } from './voices.ts';

/** The narration of a screenplay, which belongs to no shot: one recording for each of its blocks, one behind the other. */

export type Block = { text: string; voiceId: string };

type Found = { src: string; isInVoice: boolean };

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];

/** Whether two texts have most of their words in common, as a sentence has with what it was before it was corrected. */
function isReworded(one: string, other: string): boolean {
  const [words, left] = [wordsOf(one), wordsOf(other)];
  const most = Math.max(words.length, left.length);
  const shared = words.filter((word) => left.includes(word) && left.splice(left.indexOf(word), 1));
  return shared.length * 2 > most;
}

const isNarrated = ({ src, shotId, beatId, voText }: Sound): boolean => Boolean(src && voText && !shotId && !beatId);

/** The recording of each block, also one in another voice or in earlier words; nothing where it is still to be spoken. */
export function recordingsOf({ audioTracks }: Edit, blocks: readonly Block[]): (Found | undefined)[] {
  // What was cut in pieces is one recording. Two blocks may say the same.
  const left = new Map(inTime(audioTracks.filter(isNarrated)).map((sound) => [sound.src, sound]));
  const found: (Sound | undefined)[] = blocks.map(() => undefined);
  const take = (fits: (sound: Sound, block: Block, i: number) => boolean): void => blocks.forEach((block, i) => {
    found[i] ??= [...left.values()].find((sound) => fits(sound, block, i));
    if (found[i]) left.delete(found[i].src);
  });
  take((sound, { text, voiceId }) => isSameText(sound.voText, text) && sound.voiceId === voiceId);
  const inVoice = found.map(Boolean);
  take((sound, { text }) => isSameText(sound.voText, text));
  // Between the sentences before and after it stands what it was before it was corrected.
  take(({ startTime, voText }, { text }, i) => {
    const [before, after] = [found.slice(0, i).findLast(Boolean), found.slice(i + 1).find(Boolean)];
    const isBetween = startTime > (before?.startTime ?? -1) && startTime < (after?.startTime ?? Infinity);
    return isBetween && (Boolean(found[i - 1] && found[i + 1]) || isReworded(voText, text));
  });
  return found.map((sound, i) => sound && { src: sound.src, isInVoice: inVoice[i]! });
}

/** What is narrated between the first and the last of these recordings, also where the screenplay no longer has it. */
function isOf(edit: Edit, blocks: readonly Block[]): (sound: Sound) => boolean {
  const sources = new Set(recordingsOf(edit, blocks).map((found) => found?.src));
  const own = inTime(edit.audioTracks.filter(({ src }) => sources.has(src)));
  return (sound) => isNarrated(sound) && sound.startTime >= (own[0]?.startTime ?? Infinity) && sound.startTime < lastEnd(own);
}

/** What waits for a recording that lasts until some moment: the rest of its narration, and what would be narrated at once with it. */
function waitingFor(edit: Edit, blocks: readonly Block[], from: number, until: number, by: number): Set<Sound> {
  const isOwn = isOf(edit, blocks);
  const waiting = new Set<Sound>();
  let end = until;
  for (const sound of inTime(edit.audioTracks.filter(isNarrated))) {
    if (sound.startTime <= from || !(isOwn(sound) || sound.startTime < end - NEAR)) continue;
    waiting.add(sound);
    end = Math.max(end, endOf(sound) + by);
  }
  return waiting;
}

const later = (sound: Sound, by: number): Sound => ({ ...sound, startTime: sound.startTime + by });

export type Recording = Pick<Sound, 'src' | 'duration' | 'voText' | 'voiceId'>;

/**
 * Lays the recording of a block behind the one before it, or where the narration begins. What is there already of what
 * comes after it waits.
 */
export function layNarration(edit: Edit, blocks: readonly Block[], block: number, made: Recording, start: number, newId: () => string): Edit {
  const found = recordingsOf(edit, blocks);
  const piecesOf = (one?: Found): Sound[] => (one ? inTime(edit.audioTracks.filter(({ src }) => src === one.src)) : []);
  const [before, after] = [found.slice(0, block).findLast(Boolean), found.slice(block + 1).find(Boolean)];
  const at = lastEnd(piecesOf(before)) || piecesOf(after)[0]?.startTime || start;
  const end = at + made.duration;
  const next = inTime(edit.audioTracks.filter(isNarrated)).find(({ startTime }) => startTime > at - NEAR);
  const by = next ? Math.max(0, end - next.startTime) : 0;
  const waiting = by ? waitingFor(edit, blocks, at - NEAR, end, by) : undefined;
  return laySounds(waiting ? withSounds(edit, (sound) => (waiting.has(sound) ? later(sound, by) : sound)) : edit, at, [made], newId);
}

/** Puts a recording in the place of an earlier one, whole; what is narrated after it keeps its distance. */
export function narrateAnew(edit: Edit, blocks: readonly Block[], made: Recording, replaced: string): Edit {
  const pieces = inTime(edit.audioTracks.filter(({ src }) => src === replaced));
  const [first] = pieces;
  if (!first) return edit;
  const end = first.startTime + made.duration;
  const by = end - lastEnd(pieces);
  const waiting = waitingFor(edit, blocks, first.startTime, end, by);
  return withSounds(edit, (sound) => {
    if (sound === first) return { ...sound, ...made, inOffset: 0, volumeKeyframes: [] };
    if (pieces.includes(sound)) return null;
    return waiting.has(sound) ? later(sound, by) : sound;
  });
}
