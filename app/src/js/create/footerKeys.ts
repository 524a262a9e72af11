/*
 * Decides which round keys stand at the foot of the desk and turns key descriptions into buttons.
 * With a film, S.step picks one of the fixed rows; without one, the row is built anew from the
 * current state. The keys carry only operation names and an argument as data attributes, so this
 * module calls none of the operations itself. Sheets use the same Key type for their own keys.
 */
import { html, type Markup } from '../../../core/escape.ts';
import { byId } from '../common/elements.ts';
import type { IconName } from '../common/iconDrawings.ts';
import { ic } from '../common/icons.ts';
import { showItems } from './shownItems.ts';
import { hasProject, S } from './state.ts';

/** The round keys at the foot of the desk, of its sheets and of the wall. */

export type Key = {
  label: string;
  icon: IconName;
  /** The operation that it calls, with its one argument. */
  act: string;
  /**
   * Zero is a valid argument: keyHTML leaves the attribute out only for undefined.
   */
  a0?: string | number;
  tip?: string;
  /** The one that does what the place is for. */
  hot?: boolean;
  /** It spends money at a service. */
  paid?: boolean;
  /**
   * A key that is off is disabled and also loses its data-click, so it names no operation.
   */
  off?: boolean;
};

/**
 * The prefix keeps the type through the attribute's text: 3 becomes n:3, while the string 3
 * becomes s:3.
 */
const argument = (value: string | number): Markup => html`data-a0="${typeof value === 'number' ? 'n' : 's'}:${value}"`;

const coin = html`<span class="coin" role="img" aria-label="kostet Guthaben">${ic('coin')}</span>`;

/**
 * Label and tip are put in through the html template, so callers hand over plain text, not markup.
 */
export const keyHTML = ({ label, icon, act, a0, tip, hot, paid, off }: Key): Markup => html`
  <button class="key ${hot && 'hot'}" ${off ? html`disabled` : html`data-click="${act}"`} ${a0 !== undefined && argument(a0)} ${tip && html`data-tip="${tip}"`}>
    <span class="cap">${ic(icon)}${paid && coin}</span>${label}
  </button>`;

const cast: Key = { label: 'FIGUREN', icon: 'users', act: 'openCharSheet', tip: 'Figuren anlegen, beschreiben und Blätter erzeugen' };

/**
 * The operation is the same in three steps; only the tip differs, as it tells whether a still, a
 * clip or the chosen shot is shown.
 */
const play = (tip: string): Key => ({ label: 'ANSEHEN', icon: 'play', act: 'playCurrent', tip });

/**
 * The position is the step: S.step 0 gives the row for editing shots, 1 stills, 2 clips and 3
 * export. takeFilm starts a film without shots at 0, where the key for adding one stands. A new
 * step needs its row at the same index.
 */
const OF_STEPS: readonly (readonly Key[])[] = [
  [
    { label: 'SHOT BEARBEITEN', icon: 'doc', act: 'openShotSheet', hot: true, tip: 'Text, Zustand und Besetzung dieses Shots' },
    { label: 'SHOT HINZUFÜGEN', icon: 'plus', act: 'addCreateShot' },
    { label: 'NEU', icon: 'folder', act: 'openNewFilmSheet' },
    cast,
  ],
  [
    {
      label: 'ERZEUGEN', icon: 'sparkles', act: 'genImage', hot: true, paid: true,
      tip: 'Bild für diesen Shot erzeugen — alles in einem Fenster, kostet Guthaben',
    },
    play('Das Bild dieses Shots groß ansehen'),
    cast,
  ],
  [
    {
      label: 'BEWEGEN', icon: 'play', act: 'genVideo', hot: true, paid: true,
      tip: 'Aus dem Bild einen Clip machen — alles in einem Fenster, kostet Guthaben',
    },
    play('Den Clip dieses Shots groß ansehen'),
    { label: 'SHOT', icon: 'doc', act: 'openShotSheet', tip: 'Text, Zustand und Besetzung dieses Shots' },
  ],
  [
    { label: 'EXPORT', icon: 'share', act: 'exportFilm', hot: true, tip: 'Alle Shots zu einem Film zusammenbauen' },
    { label: 'ORDNER', icon: 'folder', act: 'openFolder', tip: 'Projektordner im Explorer öffnen' },
    play('Den gewählten Shot groß ansehen'),
  ],
];

/**
 * A function and not a constant, because label and tip of the second key depend on whether
 * S.newFilmDraft is set at the time of drawing.
 */
const withoutFilm = (): Key[] => [
  { label: 'ÖFFNEN', icon: 'folder', act: 'openProjectsSheet', tip: 'Alle Filme anzeigen oder einen Projektordner öffnen' },
  {
    label: S.newFilmDraft ? 'ENTWURF SICHERN' : 'NEU', icon: 'plus', act: 'openNewFilmSheet', hot: true,
    tip: S.newFilmDraft ? 'Fertige Shots in einem Projektordner sichern' : 'Mit Skript, leerem Storyboard oder Beispiel starten',
  },
  { label: 'SUCHEN', icon: 'search', act: 'openScanSheet', tip: 'Laufwerke nach Filmen durchsuchen — wenn du nicht mehr weißt, wo sie liegen' },
  { label: 'EINRICHTUNG', icon: 'key', act: 'openSetupSheet', tip: 'Anbieter-Schlüssel hinterlegen — ohne den geht kein Bild' },
];

/**
 * The exclamation mark relies on S.step staying within 0 to 3; another value would make map fail
 * on undefined.
 */
export const renderKeys = (): void => showItems(byId('keys'), (hasProject() ? OF_STEPS[S.step]! : withoutFilm()).map(keyHTML));
