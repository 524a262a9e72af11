import { mediaFile } from '../files/mediaFile.ts';
import { lineSeconds } from '../film/cutting/cutTemplates.ts';
import { voNeedsGen } from '../film/speech/recordings.ts';
import type { Project, Shot } from '../project/records.ts';
import { probing } from '../render/filmWork.ts';
import { cutStyleOf } from '../render/learnedStyles.ts';
import type { Machine } from '../studio.ts';

/** The seconds that the spoken line of each shot needs as its film is cut: as long as its recording, if that still says the same. */
export async function secondsOfLines(
  { ffmpeg, userData }: Pick<Machine, 'ffmpeg' | 'userData'>,
  folder: string,
  { cutGenre }: Pick<Project, 'cutGenre'>,
  shots: readonly Shot[],
): Promise<ReadonlyMap<string, number>> {
  const { template } = cutStyleOf(userData, cutGenre);
  const probe = ffmpeg && probing(ffmpeg);
  return new Map(
    await Promise.all(
      shots.map(async (shot) => {
        const recording = probe && !voNeedsGen(shot) && (await mediaFile(folder, shot.voAudio, 'sound'));
        const voSec = recording ? (await probe(recording)).dur : 0;
        return [shot.id, lineSeconds({ vo: shot.vo, voSec }, template)] as const;
      }),
    ),
  );
}
