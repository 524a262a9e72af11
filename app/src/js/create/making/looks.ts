import { html, type Markup } from '../../../../core/escape.ts';
import { publish } from '../../common/operations.ts';
import { chips, lightChip } from '../sheets/controls.ts';
import { openedSheet } from '../sheets/frame.ts';
import { S } from '../state.ts';

/** The look that goes along with what is made: the film's own, none, or one of the presets. */

export const FILMS_LOOK = 'auto';

export type Looked = { look: string };

const NOTES: Readonly<Record<string, string>> = Object.freeze({
  auto: 'Der Look, der am Film hängt. Steht dort keiner, kommt auch keiner dazu.',
  none: 'Kein Look — es geht nur, was in den Feldern steht.',
});

const lookNote = (look: string): string => NOTES[look] ?? 'Diese Vorlage wird VOR den Text gesetzt: Licht, Objektiv, Korn und Farbe kommen daher.';

const options = () => [
  { value: FILMS_LOOK, text: 'AUTOMATISCH' },
  { value: 'none', text: 'OHNE' },
  ...S.looks.map(({ key, label }) => ({ value: key, text: (label || key).toUpperCase(), isNamed: true })),
];

export const lookChips = (chosen: string, hasNote = true): Markup => html`
  <p class="label">LOOK-VORLAGE</p>
  ${chips('sh-look', options(), (look) => look === chosen, 'sheetLook')}
  ${hasNote && html`<p class="note" id="sh-looknote">${lookNote(chosen)}</p>`}`;

/** What is ordered: without a word about it, the film's own look applies. */
export const lookOpt = (look: string): string | undefined => (look === FILMS_LOOK ? undefined : look);

publish({
  sheetLook(look: string) {
    const sheet = openedSheet<Looked>()!;
    sheet.data.look = look;
    lightChip('sh-look', look);
    sheet.element.querySelector('#sh-looknote')?.replaceChildren(lookNote(look));
  },
});
