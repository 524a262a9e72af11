import { inTime, lastEnd, NEAR, type Edit, type Sound } from './clips.ts';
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

/** The recording of each block, also one in another voice or in earlier words; nothing where it is still to be spoken. */
export function recordingsOf({ audioTracks }: Edit, blocks: readonly Block[]): (Found | undefined)[] {
  const narrated = inTime(audioTracks).filter(({ src, shotId, beatId, voText }) => src && voText && !shotId && !beatId);
  // What was cut in pieces is one recording. Two blocks may say the same.
  const left = new Map(narrated.map((sound) => [sound.src, sound]));
  const isOwn: ((block: Block, sound: Sound) => boolean)[] = [
    ({ text, voiceId }, sound) => isSameText(sound.voText, text) && sound.voiceId === voiceId,
    ({ text }, sound) => isSameText(sound.voText, text),
    ({ text }, sound) => isReworded(sound.voText, text),
  ];
  return isOwn.reduce<(Found | undefined)[]>((found, fits, pass) => blocks.map((block, i) => {
    const own = found[i] ? undefined : [...left.values()].find((sound) => fits(block, sound));
    if (own) left.delete(own.src);
    return own ? { src: own.src, isInVoice: !pass } : found[i];
  }), []);
}

const isOf = (edit: Edit, blocks: readonly Block[]): ((sound: Sound) => boolean) => {
  const own = new Set(recordingsOf(edit, blocks).map((found) => found?.src));
  return ({ src }) => own.has(src);
};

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
  const later = new Set(found.slice(block + 1).flatMap(piecesOf).filter(({ startTime }) => startTime > at - NEAR));
  const by = Math.max(0, at + made.duration - Math.min(...[...later].map(({ startTime }) => startTime)));
  const waiting = by && later.size ? withSounds(edit, (sound) => (later.has(sound) ? { ...sound, startTime: sound.startTime + by } : sound)) : edit;
  return laySounds(waiting, at, [made], newId);
}

/** Puts a recording in the place of an earlier one, whole; what is narrated after it keeps its distance. */
export function narrateAnew(edit: Edit, blocks: readonly Block[], made: Recording, replaced: string): Edit {
  const isOwn = isOf(edit, blocks);
  const pieces = inTime(edit.audioTracks.filter(({ src }) => src === replaced));
  const [first] = pieces;
  if (!first) return edit;
  const by = first.startTime + made.duration - lastEnd(pieces);
  return withSounds(edit, (sound) => {
    if (sound === first) return { ...sound, ...made, inOffset: 0, volumeKeyframes: [] };
    if (pieces.includes(sound)) return null;
    return isOwn(sound) && sound.startTime > first.startTime ? { ...sound, startTime: sound.startTime + by } : sound;
  });
}
