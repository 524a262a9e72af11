import { answering } from '../../../../core/answers.ts';
import { html } from '../../../../core/escape.ts';
import { changeVoices } from '../../../../film/speech/recordings.ts';
import type { Shot } from '../../../../project/records.ts';
import { gatherItems, isSeen, type MediaItem } from '../../../../render/cutItems.ts';
import type { FinalCutAnswer } from '../../../../render/types.ts';
import { api } from '../../common/api.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { tell } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { endStep } from '../history.ts';
import { saveAll } from '../persistence/index.ts';
import { openProject } from '../state.ts';
import { chooseCutStyle } from '../stills/cutStyle.ts';
import { linesRecorded } from '../voices.ts';
import { idsOf, openedDialog, pickedItems, readWish, type Speech } from './controls.ts';
import { hideProgress, showProgress } from './rendering.ts';
import { makeMissingVoices, SILENT, STOPPED } from './voices.ts';
import { doneNotice, type Without } from './words.ts';

/** From the choices in the dialog to the finished film. */

const DONE_MS = 7000;

/** Also shots that have a recording alone: nobody hears that, and the film's notices say so. */
const isSeenOrHeard = (shot: Shot): boolean => isSeen(shot) || shot.voAudio !== '';

/** What this film leaves out of the board. */
function leftOut(items: readonly MediaItem[], speech: Speech | null, isSpoken: boolean): Without {
  const ids = new Set(idsOf(items));
  return {
    recordings: isSpoken ? 0 : items.filter(({ voAudio }) => voAudio).length,
    isDeclined: speech !== null,
    inserts: gatherItems(openProject().acts, 'all').filter(({ id, insert }) => insert && !ids.has(id)).length,
  };
}

async function report(answer: FinalCutAnswer, items: readonly MediaItem[], hasSubtitles: boolean, without: Without, lacks: readonly string[]): Promise<void> {
  if (!answer.ok) return toast(answer.cancelled ? STOPPED : `EDITING ERROR: ${answer.error || 'unknown'}`);
  if (answer.stats.transitionDowngraded) toast('ℹ Too many shots for transitions — used hard cuts.', 6000);
  if (hasSubtitles && !answer.subtitles) {
    const isSpoken = items.some(({ vo }) => vo?.trim());
    const why = isSpoken ? 'they could not be put into the film.' : 'these shots have no VO text. Click "✨ Auto-write VO", then render again.';
    toast(`⚠ Subtitles skipped — ${why}`, 9000);
  }
  toast(doneNotice(answer, without), DONE_MS);
  const notices = [...lacks, ...answer.notices];
  if (!notices.length) return;
  const message = html`<ul class="cut-notices">${notices.map((notice) => html`<li>${notice}</li>`)}</ul>`;
  await tell({ title: 'The film is finished, but something is missing', message });
}

const startFinalCut = oneAtATime(async (): Promise<void> => {
  const dialog = openedDialog()!;
  const { layers, speech, cutGenre, ...wish } = readWish();
  const items = pickedItems(layers);
  if (!items.length) return toast('Nothing to assemble — tick at least one layer with shots');
  endStep();
  const film = openProject();
  chooseCutStyle(cutGenre);
  // Another account may lack the film's own.
  if (speech?.narratorVoiceId) changeVoices(film, () => void (film.narrationVoiceId = speech.narratorVoiceId));
  if (speech) await linesRecorded();
  // The render reads who speaks, and how, from the film on disk.
  const saved = await saveAll();
  if (!saved.ok) return toast(`EDITING ERROR: ${saved.error}`);
  if (!dialog.isOpen()) return;
  dialog.close();

  const voices = speech ? await makeMissingVoices(speech, items) : SILENT;
  if (voices === 'stopped') return;
  showProgress(items);
  const isSpoken = speech !== null && voices.isSpoken;
  const answer = await answering(() =>
    api.assembleFinalCut({
      ...wish,
      // Once more, with the recordings that were just made.
      items: pickedItems(layers, isSeenOrHeard),
      voiceOver: isSpoken ? { enabled: true, ...speech } : null,
      colorGrade: openProject().grade ?? null,
    }),
  );
  hideProgress();
  await report(answer, items, wish.subtitles !== null, leftOut(items, speech, isSpoken), voices.lacks);
});

publish({ startFinalCut });
