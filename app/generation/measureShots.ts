import { hundredths } from '../core/rounding.ts';
import { mediaFile } from '../files/mediaFile.ts';
import type { MediaRow } from '../film/checks/mediaReport.ts';
import { lineSeconds } from '../film/cutting/cutTemplates.ts';
import { voNeedsGen } from '../film/speech/recordings.ts';
import type { Project, Shot } from '../project/records.ts';
import { shotNames } from '../project/shotNames.ts';
import { probing } from '../render/filmWork.ts';
import { cutStyleOf } from '../render/learnedStyles.ts';
import type { Machine } from '../studio.ts';
import { secondsNeeded } from './neededSeconds.ts';

/** What the clips and recordings of shots really hold, one after the other. */
export async function measureShots(
  machine: Pick<Machine, 'ffmpeg' | 'userData'>,
  program: string,
  folder: string,
  project: Pick<Project, 'acts' | 'cutGenre' | 'timeline'>,
  shots: readonly Shot[],
  signal?: AbortSignal,
): Promise<MediaRow[]> {
  const nameOf = shotNames(project);
  const { template } = cutStyleOf(machine.userData, project.cutGenre);
  const probe = probing(program, signal);
  const needed = await secondsNeeded(machine, folder, project, shots, probe);
  const rows: MediaRow[] = [];
  for (const shot of shots) {
    const { id, duration, vo, video, voAudio } = shot;
    const row: MediaRow = { id, ...nameOf(shot), shotDur: duration || 0, filmSec: hundredths(needed.get(id)!), voText: vo };
    if (video) {
      const path = await mediaFile(folder, video, 'clip');
      const clip = path && (await probe(path));
      Object.assign(row, { videoRel: video }, clip ? { videoProbe: { ...clip, dur: clip.shown } } : { videoFehlt: true });
    }
    if (voAudio) {
      const path = await mediaFile(folder, voAudio, 'sound');
      Object.assign(row, { voRel: voAudio, voStale: voNeedsGen(shot) }, path ? { voProbe: await probe(path) } : { voFehlt: true });
    }
    if (vo.trim()) row.voPlanSec = hundredths(lineSeconds({ vo, voSec: row.voProbe?.dur }, template));
    rows.push(row);
  }
  return rows;
}
