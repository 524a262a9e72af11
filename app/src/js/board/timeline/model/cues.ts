import { voDialogueOf } from '../../../../../film/speech/dialogue.ts';
import type { SubtitleCue } from '../../../../../project/records.ts';
import { buildCues, type Cue } from '../../../../../render/subtitles/cues.ts';
import { inTime, type Edit, type Sound } from './clips.ts';
import { isShotLine, lineOf, type Shots } from './voices.ts';

const MOST_CUES = 5000;

/** Subtitles for everything that is said on the timeline, each as long as it is heard. */
export function spokenCues({ audioTracks }: Pick<Edit, 'audioTracks'>, shots: Shots): Cue[] {
  const wordsOf = (sound: Sound): string => lineOf(sound, shots).text;
  /** A line that was cut is still one line, told with the first piece that is left of it. */
  const isGoingOn = (sound: Sound): boolean =>
    sound.inOffset > 0 && audioTracks.some((other) => other.src === sound.src && other.inOffset < sound.inOffset && wordsOf(other) === wordsOf(sound));
  return inTime(audioTracks)
    .filter((sound) => !isGoingOn(sound))
    .flatMap((sound) => {
      const { text: vo, speaker } = lineOf(sound, shots);
      const shot = shots.get(sound.shotId);
      const lines = shot && isShotLine(sound) ? voDialogueOf(shot) : undefined;
      return buildCues([{ duration: sound.duration, vo, speaker, lines }]).map((cue) => ({
        ...cue, start: cue.start + sound.startTime, end: cue.end + sound.startTime,
      }));
    })
    .slice(0, MOST_CUES);
}

export const cuesFromVoices = (edit: Edit, shots: Shots, newId: () => string): SubtitleCue[] =>
  spokenCues(edit, shots).map((cue) => ({ ...cue, id: newId() }));

export const newCue = (id: string, start: number): SubtitleCue => ({ id, start, end: start + 2, text: 'New subtitle', speaker: '' });
