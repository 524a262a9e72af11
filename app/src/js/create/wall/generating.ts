/*
 * Hands the selected shots to the sheets for stills or clips: a single shot to one sheet, several
 * to the batch sheet. Work in progress, an empty selection or a missing model ends it before that.
 */
import { callOperation, publish } from '../../common/operations.ts';
import { setUpFirst } from '../making/making.ts';
import { S, shotIdx } from '../state.ts';
import { isBusy, toast } from '../work.ts';
import { sbSelIds } from './state.ts';

/** Stills and clips for what is selected on the wall; the sheets that open ask for the rest, and order them. */

const NOTHING_SELECTED = 'Erst Shots wählen, dann erzeugen.';

function sbGenImages(): void {
  if (isBusy()) return;
  const ids = sbSelIds();
  if (!ids.length) return toast(NOTHING_SELECTED);
  if (!S.modelKey) return setUpFirst();
  if (ids.length === 1) callOperation('openImageSheet', ids[0]);
  else callOperation('openImageBatchSheet', ids);
}

function sbGenVideos(): void {
  if (isBusy()) return;
  if (!S.videoModels.length) return setUpFirst();
  const all = sbSelIds();
  // An id that the film no longer has finds no shot and drops out like one without a still.
  const ids = all.filter((id) => S.shots[shotIdx(id)]?.src);
  if (!all.length) return toast(NOTHING_SELECTED);
  if (!ids.length) return toast('Keiner der gewählten Shots hat ein Bild — ein Clip entsteht aus dem Bild.');
  // The whole selection decides: of three shots with one still, the batch sheet gets one id and
  // the number 2 for those left out.
  if (all.length === 1) callOperation('openVideoSheet', ids[0]);
  else callOperation('openVideoBatchSheet', ids, all.length - ids.length);
}

publish({ sbGenImages, sbGenVideos });
