import { voDialogueOf } from '../../film/speech/dialogue.ts';
import { USUAL_SECONDS } from '../../core/lengths.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Project, SubtitleCue, VoiceLine } from '../../project/records.ts';

/** A piece of the film in playing order; one without words still takes its time. */
export type CueItem = {
  /** Seconds. */
  duration?: number;
  vo?: string;
  speaker?: string;
  /** What each says when several people speak. */
  lines?: VoiceLine[];
};

/** Seconds from the start of the film. */
export type Cue = Omit<SubtitleCue, 'id'>;

/** A line break within a cue would end it, and every cue after it would be late. */
const unbroken = (text = ''): string => text.replace(/(?<!\s)\s*[\r\n\u2028\u2029]\s*/g, ' ').trim();

/** Shares the time of a dialogue among its lines, by their length. */
function dialogueCues(lines: readonly VoiceLine[], start: number, end: number): Cue[] {
  const weights = lines.map(({ line }) => line.trim().length);
  const total = weights.reduce((sum, weight) => sum + weight, 0);
  let until = 0;
  let from = start;
  return lines.map(({ speaker, line }, index) => {
    until += weights[index]!;
    const cue = { start: from, end: until === total ? end : start + ((end - start) * until) / total, text: unbroken(line), speaker: unbroken(speaker) };
    from = cue.end;
    return cue;
  });
}

/**
 * Times the words of a film by the same pieces that its picture is cut from. Each join of two pieces shortens the film
 * by `overlap` seconds.
 */
export function buildCues(items: readonly CueItem[], { overlap = 0 }: { overlap?: number } = {}): Cue[] {
  const shared = overlap > 0 ? overlap : 0;
  let start = 0;
  return items.flatMap(({ duration = 0, vo, speaker, lines = [] }, index) => {
    const isLast = index === items.length - 1;
    const length = duration > 0 ? duration : USUAL_SECONDS;
    const from = start;
    const end = isLast ? from + length : from + Math.max(0.3, length - shared);
    start += isLast ? length : Math.max(0.1, length - shared);
    const text = unbroken(vo);
    if (!text) return [];
    const spoken = lines.filter(({ line }) => line.trim());
    return spoken.length > 1 ? dialogueCues(spoken, from, end) : [{ start: from, end, text, speaker: unbroken(speaker) }];
  });
}

type CutShot = { id?: string; duration?: number; vo?: string; voSpeaker?: string };

/** The pieces of a cut with the dialogues of their shots, unless the words were changed since the cut was planned. */
export function cueItems(list: readonly CutShot[], project?: Pick<Project, 'acts'>): CueItem[] {
  const shots = new Map(project && boardShots(project).map((shot) => [shot.id, shot]));
  return list.map(({ id, duration, vo = '', voSpeaker }) => {
    const shot = id ? shots.get(id) : undefined;
    const lines = shot && shot.vo.trim() === vo.trim() ? voDialogueOf(shot) : undefined;
    return { duration, vo, speaker: voSpeaker, ...(lines && { lines }) };
  });
}
