/*
 * Turns an export request into one film, with notices and figures about it. The returned function
 * drops items that have neither clip nor still, reads the rest, gives what could be read to the
 * renderer, and afterwards compares request, reading and stored project to tell what the film
 * lacks. Here the stored project only feeds the notices: without one, the film is cut all the
 * same.
 */
import { refuse, type Refusal } from '../core/answers.ts';
import { listOrEmpty } from '../core/values.ts';
import { DEFAULT_KEY } from '../film/cutting/cutTemplates.ts';
import { voNeedsGen } from '../film/speech/recordings.ts';
import { boardShots } from '../project/boardOrder.ts';
import type { LoadedProject } from '../project/records.ts';
import { isSeen, namedShots } from './cutItems.ts';
import { readFormat } from './filmJob.ts';
import { type FilmWork, troubleNotices } from './filmWork.ts';
import { type CutShot, missingOf, readShots, renderCut } from './finalCut.ts';
import type { CutRequestItem, FinalCutAnswer, FinalCutRequest } from './types.ts';

export const NOTHING_FOUND = 'No usable clips or stills found for these shots';

/** What whoever made the film does not see or hear in it, whichever door has asked for the export. */
function lackingIn(film: LoadedProject, items: readonly CutRequestItem[], shots: readonly CutShot[], useVoices: boolean): string[] {
  const asked = new Map(items.map((item) => [item.id, item]));
  const shown = new Map(shots.map((shot) => [shot.id, shot]));
  const all = boardShots(film);
  // Judged by the item in the request, not by the stored shot; a shot nobody asked for is not
  // reported.
  const empty = all.filter(({ id }) => asked.has(id) && !isSeen(asked.get(id)!));
  // Only shots that made it into the film count, and a line of mere spaces is no line.
  const silent = useVoices ? all.filter(({ id, vo, voAudio }) => shown.has(id) && vo.trim() && !voAudio) : [];
  const outdated = all.filter((shot) => shown.get(shot.id)?.voAudioPath && voNeedsGen(shot));
  return [
    ...(empty.length ? [`Not in the film, since there is neither a clip nor a still yet: ${namedShots(empty)}.`] : []),
    ...(silent.length ? [`Nobody is heard there, since the line has no recording yet: ${namedShots(silent)}.`] : []),
    ...(outdated.length ? [`The recording of ${namedShots(outdated)} says other words than the shot does by now, or in another voice. Generate the voice-over again.`] : []),
  ];
}

/** Cuts the shots of a film one after the other, in the manner of its template. */
export const cutFilm = (film: FinalCutRequest) => async (work: FilmWork): Promise<Extract<FinalCutAnswer, { ok: true }> | Refusal> => {
  const asked = listOrEmpty(film.items);
  const items = asked.filter(isSeen);
  const useVoices = film.voiceOver?.enabled === true;
  // Unreadable shots stay in this list as null, since both the notices and `skipped` need them.
  // Six items, one without a picture and one whose file is gone, give five here, then `skipped` 1
  // and `segments` 4.
  const read = await readShots(items, { useVoices, colorGrade: film.colorGrade }, work);
  const { cutTemplate = DEFAULT_KEY, loudnorm, hardCuts, subtitles } = film;
  // Subtitles need the words even where nobody speaks them, so burning them in or asking for any
  // language keeps every line.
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
    notices: [
      ...troubleNotices(missingOf(items, read, useVoices), work.stored),
      ...(work.stored ? lackingIn(work.stored, asked, shots, useVoices) : []),
      ...cut.notices,
    ],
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
