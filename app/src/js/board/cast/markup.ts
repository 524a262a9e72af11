/*
 * Builds the markup of the cast library from the characters and the kept sheets it is given, and
 * holds no state. The buttons name published operations in `data-click` and carry the arguments
 * beside it, with "s:" before text and "n:" before numbers. The library compares the finished text
 * with what it showed last and redraws only on a difference, so the same input has to give the
 * same markup: a time or a random value in here would redraw it at every render.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import { safeColour } from '../../../../core/values.ts';
import { REF_HARD_CAP } from '../../../../film/prompts/refSlots.ts';
import { isCoverSheet } from '../../../../film/cast/sheetPictures.ts';
import type { KeptSheet } from '../../../../generation/sheets/types.ts';
import type { Character } from '../../../../project/records.ts';
import { USUAL_COLOUR } from '../../../../project/records.ts';
import { ic } from '../../common/icons.ts';
import { picture } from '../smallPictures.ts';

/** A colour as it may be drawn, whatever was typed. */
export const shownColour = (colour: string): string => safeColour(colour, USUAL_COLOUR);

/** By which somebody is known at once. */
const portraitOf = ({ references }: Character): string | undefined =>
  references.find((path) => /_face-closeup\./.test(path)) ?? references.find((path) => !isCoverSheet(path)) ?? references[0];

/**
 * Enlarging goes by position and removing by path. The position starts at 0 for the handler and at
 * 1 in the spoken label. Removing by path still hits the right picture if the order has changed
 * since the drawing.
 */
const photo = ({ id, name }: Character, path: string, index: number, isPortrait: boolean): Markup => html`
  <li class="thumb ${isPortrait && 'portrait'}">
    <button class="photo" data-tip="Click to enlarge" aria-label="Enlarge picture ${index + 1} of ${name}"
      data-click="charRefPreview" data-a0="s:${id}" data-a1="n:${index}">${picture(path)}</button>
    <button class="ref-remove" title="Remove reference" data-click="removeCharRef" data-a0="s:${id}" data-a1="s:${path}">×</button>
  </li>`;

/**
 * `data-person` is how the library finds this card again, to bring it into sight or to give the
 * focus back. When the focused button has vanished, the focus goes to `.photo-add`, so both have
 * to stay under these names.
 */
function person(one: Character): Markup {
  // Marks one picture as the portrait. With "a.png" and "b_face-closeup.png" the position is 1,
  // since a close-up of the face goes before the order of the list. Without pictures it is -1,
  // which no picture has.
  const portrait = one.references.indexOf(portraitOf(one) ?? '');
  return html`
  <li class="person" data-person="${one.id}" style="--colour:${shownColour(one.color)}">
    <h3>${one.name}</h3>
    <p class="hint">${one.description || 'No Description'}</p>
    <ul class="thumbs photos">
      ${one.references.map((path, index) => photo(one, path, index, index === portrait))}
      <li><button class="photo-add" data-tip="Add reference" aria-label="Add reference to ${one.name}" data-click="addCharRef" data-a0="s:${one.id}">${ic('plus')}</button></li>
    </ul>
    <footer>
      <button class="button" data-click="editChar" data-a0="s:${one.id}">EDIT</button>
      <button class="button quiet icon" title="Export this character sheet to a folder" data-click="exportCharSheet" data-a0="s:${one.id}">${ic('download')}</button>
      <button class="button danger icon apart" data-tip="Delete" aria-label="Delete ${one.name}" data-click="deleteChar" data-a0="s:${one.id}">✕</button>
    </footer>
  </li>`;
}

/**
 * The buttons pass the sheet's place in the list and no id, so the number is only right for the
 * list that was drawn. Whoever sorts or filters the sheets has to do so before they come here.
 */
const keptSheet = ({ name, references }: KeptSheet, index: number): Markup => html`
  <li class="notice kept-sheet">
    ${picture(references[0])}
    <p><b>${name}</b> <span class="hint">A paid sheet of ${references.length} picture(s) that is not in the cast yet.</span></p>
    <button class="button" data-click="dropSheet" data-a0="n:${index}">Discard</button>
    <button class="button accent" data-click="takeSheet" data-a0="n:${index}" data-a1="@t">Add to the cast</button>
  </li>`;

/**
 * Kept sheets stand above the cast and do not depend on it: with nobody in the film they still
 * appear, over the note that there are no characters yet.
 */
export const libraryBody = (cast: readonly Character[], kept: readonly KeptSheet[]): Markup => html`
  ${kept.length > 0 && html`<ul class="kept-sheets">${kept.map(keptSheet)}</ul>`}
  ${cast.length
    ? html`
        <p class="hint">ℹ Up to <b>${REF_HARD_CAP} references</b> are used per generation (auto-resized to JPEG for API speed). Uploading
          more is fine — the first ones are used.</p>
        <ul class="people">${cast.map(person)}</ul>`
    : html`<div class="empty-state">${ic('users')}<p>No characters yet — create your first one.</p></div>`}`;

/**
 * Made once on loading, and the library's redraws replace only the body. Nothing that depends on
 * the current cast can therefore stand here. The last button gives editChar no id, which opens the
 * blank form.
 */
export const LIBRARY_FOOTER = html`
  <button class="button apart" data-click="closeDialog">Close</button>
  <button class="button" data-click="importCharsFromProject"
    data-tip="Charaktere aus einem ANDEREN Projekt übernehmen — samt ihrer Referenzbilder. Spart das erneute (kostenpflichtige) Generieren derselben Sheets.">${ic('folder')} AUS PROJEKT</button>
  <button class="button" data-click="exportCharSheet" data-a0="s:"
    data-tip="Alle Figurenblätter in einen Ordner herausgeben — je Figur ein Unterordner. Die Bilder werden kopiert, nichts verschoben.">${ic('download')} ALLE BLÄTTER</button>
  <button class="button" data-click="openCharSheetGen">${ic('sparkles')} Generate Sheet</button>
  <button class="button accent" data-click="editChar">${ic('plus')} NEW CHARACTER</button>`;
