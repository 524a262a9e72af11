import { voDialogueOf } from '../../../../../film/speech/dialogue.ts';
import { cuesInOrder } from '../../../../../project/normalForm/timeline.ts';
import type { SubtitleCue } from '../../../../../project/records.ts';
import { buildCues, type Cue } from '../../../../../render/subtitles/cues.ts';
import { inTime, NEAR, type Edit } from './clips.ts';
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
        ...cue, start: cue.start + sound.startTime, end: cue.end + sound.startTime, soundId: sound.id,
      }));
    });
}

export const cuesFromVoices = (edit: Pick<Edit, 'audioTracks'>, shots: Shots, newId: () => string): SubtitleCue[] =>
  cuesInOrder(spokenCues(edit, shots).map((cue) => ({ ...cue, id: newId() }))) ?? [];

const isSame = (one: Cue, other: Cue): boolean => one.text === other.text && one.speaker === other.speaker;

/** Whether subtitles still show what their voice says. One recording of several lines may keep a subtitle for each. */
const isSaid = (own: readonly Cue[], now: readonly Cue[]): boolean =>
  own.every((cue) => now.some((said) => isSame(cue, said))) ||
  (now.length === 1 && isSame(now[0]!, { ...own[0]!, text: own.map(({ text }) => text).join(' ') }));

function byVoice<Item extends Cue>(cues: readonly Item[]): Map<string, Item[]> {
  const voices = new Map<string, Item[]>();
  for (const cue of cues) {
    if (!cue.soundId) continue;
    const own = voices.get(cue.soundId);
    if (own) own.push(cue);
    else voices.set(cue.soundId, [cue]);
  }
  return voices;
}

/**
 * Subtitles that were made from voices follow them: they take other words, go with a line that is gone, and come with a
 * new one. What somebody typed stays, and what was deleted by hand stays away.
 */
export function followVoices(before: Edit, after: Edit, shots: Shots, newId: () => string): Edit {
  if (!after.subtitles?.length) return after;
  const [had, has] = [before, after].map(({ audioTracks }) => new Set(audioTracks.map(({ id }) => id))) as [Set<string>, Set<string>];
  const said = cuesFromVoices(after, shots, newId);
  const subtitles = after.subtitles.map((cue) => {
    if (cue.soundId && had.has(cue.soundId)) return cue;
    // Older films don't tell whose words these are, and a voice may have been laid anew.
    const voice = said.find((one) => Math.abs(one.start - cue.start) < NEAR && isSame(one, cue));
    return voice ? { ...cue, soundId: voice.soundId } : cue;
  });
  const [shown, now] = [byVoice(subtitles), byVoice(said)];
  if (!shown.size) return after;

  const isOutdated = (voice: string): boolean => {
    const words = now.get(voice);
    return has.has(voice) ? words !== undefined && !isSaid(shown.get(voice)!, words) : had.has(voice);
  };
  const outdated = new Set([...shown.keys()].filter(isOutdated));
  const kept = subtitles.filter(({ soundId }) => !soundId || !outdated.has(soundId));
  const isFree = ({ start, end }: Cue): boolean => !kept.some((cue) => !cue.soundId && cue.start < (start + end) / 2 && cue.end > (start + end) / 2);
  const isNew = (voice: string): boolean => !had.has(voice) && !shown.has(voice);
  const made = said.filter((cue) => (outdated.has(cue.soundId!) || isNew(cue.soundId!)) && isFree(cue));
  return { ...after, subtitles: [...kept, ...made].sort((a, b) => a.start - b.start) };
}

export const newCue = (id: string, start: number): SubtitleCue => ({ id, start, end: start + 2, text: 'New subtitle', speaker: '' });
