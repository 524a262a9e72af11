/*
 * Puts usual answers as chips above a text field and hands out what finally stands in that field.
 * A chip carries its reading's index, by which the published operation fetches the note and writes
 * it over the field. Both work on the topmost dialog, so one with these fields must be open.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import { SKETCH_READINGS } from '../../../../film/shots/sketchReadings.ts';
import { SHOT_LIMITS } from '../../../../project/normalForm/shotLimits.ts';
import { topDialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';

/** In dialogs that ask how a model is to look at a reference: usual answers, and the user's own words. */

export const readingFields = (note = ''): Markup => html`
  <div class="chips readings">${SKETCH_READINGS.map(({ label }, reading) => html`
    <button class="chip" data-click="readSketchAs" data-a0="n:${reading}">${label}</button>`)}</div>
  <label class="field"><span>How to read it (your words — edit freely)</span>
    <textarea class="input" rows="3" maxlength="${SHOT_LIMITS.refNote}" autofocus
      placeholder="e.g. The sketch shows the intended composition — follow its framing.">${note}</textarea></label>`;

const noteField = (): HTMLTextAreaElement => topDialog()!.element.querySelector('textarea')!;

/**
 * Cut once more, because maxlength limits typing and not text that a script puts in.
 */
export const noteNow = (): string => noteField().value.trim().slice(0, SHOT_LIMITS.refNote);

function readSketchAs(reading: number): void {
  noteField().value = SKETCH_READINGS[reading]!.note;
  noteField().focus();
}

publish({ readSketchAs });
