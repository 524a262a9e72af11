import { voDialogueOf } from '../../../../../film/speech/dialogue.ts';
import type { SubtitleCue } from '../../../../../project/records.ts';
import { buildCues, type Cue } from '../../../../../render/subtitles/cues.ts';
import { inTime, type Edit } from './clips.ts';
import { isGoingOn, isShotLine, lineOf, type Shots } from './voices.ts';

/** Subtitles for everything that is said on the timeline, each as long as it is heard. */
export function spokenCues({ audioTracks }: Pick<Edit, 'audioTracks'>, shots: Shots): Cue[] {
  return inTime(audioTracks)
    // A line that was cut is still one line, told with the first piece that is left of it.
    .filter((sound) => !isGoingOn(sound, audioTracks, shots))
    .flatMap((sound) => {
      const { text: vo, speaker } = lineOf(sound, shots);
      const shot = shots.get(sound.shotId);
      const lines = shot && isShotLine(sound) ? voDialogueOf(shot) : undefined;
      return buildCues([{ duration: sound.duration, vo, speaker, lines }]).map((cue) => ({
        ...cue, start: cue.start + sound.startTime, end: cue.end + sound.startTime,
      }));
    });
}

export const cuesFromVoices = (edit: Edit, shots: Shots, newId: () => string): SubtitleCue[] =>
  spokenCues(edit, shots).map((cue) => ({ ...cue, id: newId() }));

export const newCue = (id: string, start: number): SubtitleCue => ({ id, start, end: start + 2, text: 'New subtitle', speaker: '' });
