/*
 * Holds the mood board's fixed frame, the notice for an empty list and the template of one
 * picture. The list starts empty and is filled from the project's items. Ids, field names and
 * classes set here are what the board's code looks for when it updates elements in place.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import type { MoodBoardItem } from '../../../../project/records.ts';
import { ic } from '../../common/icons.ts';
import { picture } from '../smallPictures.ts';

/**
 * The whole area takes drops, not just the list, so files can be dropped while there are no
 * pictures yet. The event is the first argument, as dropMoods expects.
 */
export const MOOD_BOARD = html`
  <header class="viewer-bar">
    <h2>${ic('palette')} MOOD BOARD</h2>
    <p role="status"></p>
    <input class="input" type="search" placeholder="Filter by tag or note…" aria-label="Filter by tag or note" data-input="searchMoods">
    <button class="button accent" data-click="addMoods">${ic('plus')} Add images</button>
    <button class="button quiet icon" data-click="closeMoodBoard" data-tip="Close [ESC]" aria-label="Close">✕</button>
  </header>
  <div class="moods" data-dragover="handleBulkDragOver" data-dragleave="handleBulkDragLeave" data-drop="dropMoods" data-a0="@e" data-a1="@t">
    <ul></ul>
    <div class="empty-state"></div>
  </div>`;

/**
 * Tells a filter that finds nothing from a board that has no pictures.
 */
export const nothing = (isSearching: boolean): Markup =>
  isSearching
    ? html`${ic('search')}<strong>No matches</strong><p>Try a different filter</p>`
    : html`${ic('image')}<strong>No mood-board images yet</strong><p>Drag images here, or click + ADD IMAGES above</p>`;

/**
 * The field's name is used twice: as the textarea's name, by which a redraw finds the text to
 * compare, and as the argument that tells updateMood what to change.
 */
const words = (id: string, field: 'tags' | 'note', placeholder: string, text: string): Markup => html`
  <textarea class="input" rows="1" name="${field}" placeholder="${placeholder}" aria-label="${field}" spellcheck="false"
    data-input="updateMood" data-a0="s:${id}" data-a1="s:${field}" data-a2="@tv">${text}</textarea>`;

/**
 * The id on the list item lets a redraw keep this element instead of making a new one.
 */
export const mood = ({ id, src, name, tags, note }: MoodBoardItem): Markup => html`
  <li data-mood="${id}">
    <button class="mood-picture" aria-label="View ${name}" data-click="viewMood" data-a0="s:${src}">${picture(src)}</button>
    <button class="mood-remove" aria-label="Remove from board" data-tip="Remove from board" data-click="deleteMood" data-a0="s:${id}">✕</button>
    ${words(id, 'tags', 'tags (comma-separated)', tags)}
    ${words(id, 'note', 'note', note)}
  </li>`;
