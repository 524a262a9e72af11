import { inTime, lastEnd, type Edit, type Sound } from './clips.ts';
import { withSounds } from './mainTrack.ts';
import { isSameText, laySounds } from './voices.ts';

/** The narration of a screenplay, which belongs to no shot: one recording for each of its blocks, one behind the other. */

export type Block = { text: string; voiceId: string };

type Found = { src: string; isInVoice: boolean };

/** The recording of each block, also one in another voice than its own; nothing where its words are still to be spoken. */
export function recordingsOf({ audioTracks }: Edit, blocks: readonly Block[]): (Found | undefined)[] {
  const narrated = inTime(audioTracks).filter(({ src, shotId, beatId, voText }) => src && voText && !shotId && !beatId);
  // What was cut in pieces is one recording. Two blocks may say the same.
  const left = new Map(narrated.map((sound) => [sound.src, sound]));
  const take = ({ text, voiceId }: Block, isInVoice: boolean): Found | undefined => {
    const own = [...left.values()].find((sound) => isSameText(sound.voText, text) && (!isInVoice || sound.voiceId === voiceId));
    if (!own) return undefined;
    left.delete(own.src);
    return { src: own.src, isInVoice };
  };
  const inVoice = blocks.map((block) => take(block, true));
  return blocks.map((block, i) => inVoice[i] ?? take(block, false));
}

const isOf = (edit: Edit, blocks: readonly Block[]): ((sound: Sound) => boolean) => {
  const own = new Set(recordingsOf(edit, blocks).map((found) => found?.src));
  return ({ src }) => own.has(src);
};

export type Recording = Pick<Sound, 'src' | 'duration' | 'voText' | 'voiceId'>;

/** Lays a recording behind the last one of its narration, or where that begins. */
export function layNarration(edit: Edit, blocks: readonly Block[], made: Recording, start: number, newId: () => string): Edit {
  return laySounds(edit, lastEnd(edit.audioTracks.filter(isOf(edit, blocks))) || start, [made], newId);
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
