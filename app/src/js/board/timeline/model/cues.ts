import { voDialogueOf } from '../../../../../film/speech/dialogue.ts';
import type { SubtitleCue } from '../../../../../project/records.ts';
import { buildCues } from '../../../../../render/subtitles/cues.ts';
import { inTime, type Edit } from './clips.ts';
import { isShotLine, lineOf, type Shots } from './voices.ts';

const MOST_CUES = 5000;

/** Subtitles for everything that is said on the timeline, each as long as it is heard. */
export const cuesFromVoices = (edit: Edit, shots: Shots, newId: () => string): SubtitleCue[] =>
  inTime(edit.audioTracks)
    .flatMap((sound) => {
      const { text: vo, speaker } = lineOf(sound, shots);
      const shot = shots.get(sound.shotId);
      const lines = shot && isShotLine(sound) ? voDialogueOf(shot) : undefined;
      // A line that was cut is still one line, told with its beginning.
      if (sound.inOffset > 0 && isShotLine(sound)) return [];
      return buildCues([{ duration: sound.duration, vo, speaker, lines }]).map((cue) => ({
        ...cue, id: newId(), start: cue.start + sound.startTime, end: cue.end + sound.startTime,
      }));
    })
    .slice(0, MOST_CUES);

export const newCue = (id: string, start: number): SubtitleCue => ({ id, start, end: start + 2, text: 'New subtitle', speaker: '' });
