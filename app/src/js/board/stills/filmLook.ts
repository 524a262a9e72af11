import { html, type Markup } from '../../../../core/escape.ts';
import { same } from '../../../../project/merge.ts';
import type { ImageSettings } from '../../../../project/records.ts';
import { patchCard } from '../drawing/index.ts';
import { pushHistory } from '../history.ts';
import { save } from '../persistence/index.ts';
import { openProject, type BoardShot } from '../state.ts';

/** The words that pictures are made from: some go into every picture of the film, some are a shot's own. */

const EXAMPLE = `The car: rusted burgundy 1985 Volvo 240 estate, cracked windscreen, tan cloth seats.
The flat: cramped 70s kitchen, yellowed wallpaper, one bare bulb.
Mood: overcast winter light, muted colours, handheld.`;

export const bibleField = (id: string, text = ''): Markup => html`
  <label class="field">
    <span>CONTINUITY BIBLE — people, vehicles, places, mood (goes into EVERY shot)</span>
    <textarea class="input" id="${id}" rows="4" placeholder="${EXAMPLE}">${text}</textarea>
    <small class="hint">One short line per recurring thing — identity only (shape, colour, material, wear). No camera, no
      lighting direction, no story. This text is added to every shot prompt, so keep it tight. Auto-saved on generation.</small>
  </label>`;

type FilmWords = { look: string; cineDefault: string; stylePrefix: string; characterContext: string };

/** What the film says of all its pictures, as the fields of dialogs show it. */
export function filmWords(): FilmWords {
  const { lookStyle, cineDefault = '', stylePrefix = '', characterContext = '' } = openProject().ai.image ?? {};
  return { look: lookStyle || 'auto', cineDefault: cineDefault.trim(), stylePrefix: stylePrefix.trim(), characterContext: characterContext.trim() };
}

/** What somebody has typed or chosen for the whole film, as the film keeps it. */
export function filmWide(typed: Partial<FilmWords>): ImageSettings {
  const { look, cineDefault, stylePrefix, characterContext } = typed;
  return {
    ...(look !== undefined && { lookStyle: look === 'auto' ? undefined : look }),
    ...(cineDefault !== undefined && { cineDefault: cineDefault || undefined }),
    ...(stylePrefix !== undefined && { stylePrefix: stylePrefix || undefined }),
    ...(characterContext !== undefined && { characterContext: characterContext || undefined }),
  };
}

/** Takes over what a dialog says of the whole film, and maybe of one shot; `undefined` takes a text away. */
export function keepWords(film: ImageSettings, shot?: BoardShot, words: Partial<BoardShot> = {}): void {
  const { ai } = openProject();
  const image = { ...ai.image, ...film };
  if (same(image, ai.image ?? {}) && same({ ...shot, ...words }, shot ?? {})) return;
  pushHistory('Write prompts');
  ai.image = image;
  Object.assign(shot ?? {}, words);
  void save();
  if (shot) patchCard(shot.id);
}
