import { mediaFile } from '../files/mediaFile.ts';
import { lineSeconds } from '../film/cutting/cutTemplates.ts';
import { voNeedsGen } from '../film/speech/recordings.ts';
import type { Project, Shot, Timeline } from '../project/records.ts';
import { probing } from '../render/filmWork.ts';
import { cutStyleOf } from '../render/learnedStyles.ts';
import type { Machine } from '../studio.ts';

/** The second of its clip up to which each shot is seen on a timeline that was cut; the cut can trim a clip, and only freeze a shorter one. */
function secondsInCut({ clips = [] }: Timeline): ReadonlyMap<string, number> {
  const seconds = new Map<string, number>();
  for (const { shotId, clipIn, duration, speed, remapKeyframes } of clips) {
    const end = remapKeyframes.length > 1 ? Math.max(...remapKeyframes.map(({ s }) => s)) : clipIn + duration * speed;
    seconds.set(shotId, Math.max(end, seconds.get(shotId) ?? 0));
  }
  return seconds;
}

/**
 * The seconds that a clip of each shot has to cover, whatever its card says: those of its spoken line as the film is cut, as
 * long as its recording if that still says the same, and those that the timeline shows of it.
 */
export async function secondsNeeded(
  { ffmpeg, userData }: Pick<Machine, 'ffmpeg' | 'userData'>,
  folder: string,
  { cutGenre, timeline }: Pick<Project, 'cutGenre' | 'timeline'>,
  shots: readonly Shot[],
  probe = ffmpeg && probing(ffmpeg),
): Promise<ReadonlyMap<string, number>> {
  const { template } = cutStyleOf(userData, cutGenre);
  const inCut = secondsInCut(timeline);
  return new Map(
    await Promise.all(
      shots.map(async (shot) => {
        const recording = probe && !voNeedsGen(shot) && (await mediaFile(folder, shot.voAudio, 'sound'));
        const voSec = recording ? (await probe(recording)).dur : 0;
        return [shot.id, Math.max(lineSeconds({ vo: shot.vo, voSec }, template), inCut.get(shot.id) ?? 0)] as const;
      }),
    ),
  );
}
