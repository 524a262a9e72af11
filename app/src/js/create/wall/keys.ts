/*
 * Draws the action keys under the wall into `sb-keys`, judging by nothing but whether a shot is
 * selected. Keys carry the name of their operation as a string, and the row holds no state, so it
 * has to be drawn again once the selection changes.
 */
import { html } from '../../../../core/escape.ts';
import { byId } from '../../common/elements.ts';
import { keyHTML, type Key } from '../footerKeys.ts';
import { showItems } from '../shownItems.ts';
import { W } from './state.ts';

/** The round keys at the foot of the wall. */
export function sbKeys(): void {
  const isAny = W.open!.sel.size > 0;
  // A key is off while nothing is selected. `more` is spread last, so `off: false` wins and keeps
  // ALLE and ZURÜCK usable.
  const key = (label: string, icon: Key['icon'], act: string, tip: string, more: Partial<Key> = {}) =>
    keyHTML({ label, icon, act, tip, off: !isAny, ...more });
  showItems(byId('sb-keys'), [
    key('BILD GENERIEREN', 'sparkles', 'sbGenImages', 'Für die gewählten Shots die Bilder erzeugen — kostet Guthaben', { paid: true, hot: isAny }),
    key('VIDEO GENERIEREN', 'play', 'sbGenVideos', 'Aus den Bildern der gewählten Shots Clips machen — kostet Guthaben', { paid: true }),
    html`<span class="gap"></span>`,
    key(isAny ? 'KEINE' : 'ALLE', 'check', 'sbSelectAll', isAny ? 'Auswahl aufheben' : 'Alle Shots wählen', { off: false }),
    key('VERSCHIEBEN', 'layers', 'sbMove', 'Die gewählten Shots hinter einen anderen Hauptshot setzen — Inserts kommen mit', { hot: isAny }),
    key('UMANKERN', 'refresh', 'sbReanchor', 'Einen Insert an einen anderen Hauptshot hängen'),
    key('LÖSCHEN', 'x', 'sbDelete', 'Die gewählten Shots aus dem Film nehmen'),
    key('ZURÜCK', 'chevron-left', 'closeStoryboard', 'Zurück zum Pult (Esc)', { off: false }),
  ]);
}
