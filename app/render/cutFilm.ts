import { refuse, type Refusal } from '../core/answers.ts';
import { listOrEmpty } from '../core/values.ts';
import { DEFAULT_KEY } from '../film/cutting/cutTemplates.ts';
import { voNeedsGen } from '../film/speech/recordings.ts';
import { boardShots } from '../project/boardOrder.ts';
import type { LoadedProject } from '../project/records.ts';
import { readFormat } from './filmJob.ts';
import { type FilmWork, troubleNotices } from './filmWork.ts';
import { type CutShot, missingOf, readShots, renderCut } from './finalCut.ts';
import type { FinalCutAnswer, FinalCutRequest } from './types.ts';

export const NOTHING_FOUND = 'No usable clips or stills found for these shots';

/** Voices that are heard in the film though it has other words by now. */
function outdatedVoices(shots: readonly CutShot[], film: LoadedProject): string[] {
  const heard = new Set(shots.filter(({ voAudioPath }) => voAudioPath).map(({ id }) => id));
  const outdated = boardShots(film).filter((shot) => heard.has(shot.id) && voNeedsGen(shot)).map(({ code, id }) => code || id);
  return outdated.length ? [`The recording of ${outdated.join(', ')} says other words than the shot does by now, or in another voice. Generate the voice-over again.`] : [];
}

/** Cuts the shots of a film one after the other, in the manner of its template. */
export const cutFilm = (film: FinalCutRequest) => async (work: FilmWork): Promise<Extract<FinalCutAnswer, { ok: true }> | Refusal> => {
  const items = listOrEmpty(film.items);
  const useVoices = film.voiceOver?.enabled === true;
  const read = await readShots(items, { useVoices, colorGrade: film.colorGrade }, work);
  const { cutTemplate = DEFAULT_KEY, loudnorm, hardCuts, subtitles } = film;
  const isRead = Boolean(subtitles?.burn || subtitles?.languages.length);
  const shots = read
    .filter((shot) => shot !== null)
    // A line that is neither heard nor read needs no time.
    .map((shot) => (isRead || shot.voAudioPath ? shot : { ...shot, vo: '' }));
  if (!shots.length) return refuse(NOTHING_FOUND);
  const cut = await renderCut({ shots, screen: readFormat(film), cutTemplate, loudnorm, hardCuts, subtitles }, work);
  const clips = shots.filter(({ kind }) => kind === 'clip').length;
  return {
    ok: true as const,
    outPath: cut.outPath,
    subtitles: cut.subtitles,
    notices: [...troubleNotices(missingOf(items, read, useVoices), work.stored), ...(work.stored ? outdatedVoices(shots, work.stored) : []), ...cut.notices],
    stats: {
      clips,
      stills: shots.length - clips,
      skipped: read.length - shots.length,
      segments: shots.length,
      voices: shots.filter(({ voAudioPath }) => voAudioPath).length,
      cut: cutTemplate,
      transition: cut.transition,
      transitionDowngraded: cut.transitionDowngraded,
      seconds: cut.seconds,
    },
  };
};
