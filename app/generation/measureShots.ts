import { resolve } from 'node:path';
import { hundredths } from '../core/rounding.ts';
import { isFile } from '../files/exists.ts';
import { isWithin } from '../files/isWithin.ts';
import type { MediaRow } from '../film/checks/mediaReport.ts';
import { lineSeconds } from '../film/cutting/cutTemplates.ts';
import { voNeedsGen } from '../film/speech/recordings.ts';
import type { Project, Shot } from '../project/records.ts';
import { shotNames } from '../project/shotNames.ts';
import { probeMedia } from '../render/ffmpeg/probes.ts';
import { cutStyleOf } from '../render/learnedStyles.ts';
import type { Machine } from '../studio.ts';

/** Where a file of the film lies; nothing when it is not there, or somebody else's. */
async function ownFile(folder: string, named: string): Promise<string | undefined> {
  const path = resolve(folder, named);
  return isWithin(folder, path) && (await isFile(path)) ? path : undefined;
}

/** What the clips and recordings of shots really hold, one after the other. */
export async function measureShots(
  { userData }: Pick<Machine, 'userData'>,
  program: string,
  folder: string,
  project: Pick<Project, 'acts' | 'cutGenre'>,
  shots: readonly Shot[],
  signal?: AbortSignal,
): Promise<MediaRow[]> {
  const nameOf = shotNames(project);
  const { template } = cutStyleOf(userData, project.cutGenre);
  const rows: MediaRow[] = [];
  for (const shot of shots) {
    const { id, duration, vo, video, voAudio } = shot;
    const row: MediaRow = { id, ...nameOf(shot), shotDur: duration || 0, voText: vo };
    if (video) {
      const path = await ownFile(folder, video);
      const clip = path && (await probeMedia(program, path, signal));
      Object.assign(row, { videoRel: video }, clip ? { videoProbe: { ...clip, dur: clip.shown } } : { videoFehlt: true });
    }
    if (voAudio) {
      const path = await ownFile(folder, voAudio);
      Object.assign(row, { voRel: voAudio, voStale: voNeedsGen(shot) }, path ? { voProbe: await probeMedia(program, path, signal) } : { voFehlt: true });
    }
    if (vo.trim()) row.voPlanSec = hundredths(lineSeconds({ vo, voSec: row.voProbe?.dur }, template));
    rows.push(row);
  }
  return rows;
}
