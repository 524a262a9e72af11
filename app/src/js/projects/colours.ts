/*
 * Draws the colour field of a dialog and remembers what is picked in it. colourField sets the
 * starting colour, the two published operations change it, and chosenColour hands it to whoever
 * saves. The choice is shared by the whole module, so there can be one colour field at a time.
 */
import { html, type Markup } from '../../../core/escape.ts';
import { byId } from '../common/elements.ts';
import { publish } from '../common/operations.ts';

export const PROJECT_COLORS: readonly (readonly [colour: string, name: string])[] = Object.freeze([
  ['#00F8FF', 'cyan'],
  ['#5FE8FF', 'light cyan'],
  ['#FF4488', 'pink'],
  ['#FFB300', 'amber'],
  ['#00C851', 'green'],
  ['#7B61FF', 'purple'],
  ['#FF6B35', 'orange'],
  ['#E91E63', 'magenta'],
  ['#00BCD4', 'teal'],
  ['#FFEB3B', 'yellow'],
  ['#9C27B0', 'violet'],
  ['#FF5252', 'red'],
]);

let chosen = '';

/** The colour chosen in the open dialog. */
export const chosenColour = (): string => chosen;

/**
 * Sets the choice while drawing, so that saving without a pick gives back the colour the dialog
 * opened with.
 */
export function colourField(label: string, colour: string): Markup {
  chosen = colour;
  return html`
    <div class="field">
      <span>${label}</span>
      <div class="colours">
        ${PROJECT_COLORS.map(
          ([swatch, name]) => html`
            <button class="swatch" style="--film: ${swatch}" data-click="pickColor" data-a0="s:${swatch}" data-tip="${name}"
              aria-label="${name}" aria-pressed="${String(swatch === colour)}"></button>
          `,
        )}
        <input type="color" id="own-colour" value="${colour}" data-input="pickCustomColor" data-a0="@tv" data-tip="Any color" aria-label="Any color" />
      </div>
    </div>
  `;
}

function choose(colour: string): void {
  chosen = colour;
  for (const swatch of document.querySelectorAll<HTMLElement>('.swatch')) {
    // A colour that no swatch carries leaves them all unpressed.
    swatch.ariaPressed = String(swatch.dataset.a0 === `s:${colour}`);
  }
}

publish({
  pickColor(colour: string) {
    choose(colour);
    // Setting the value by script fires no input event, so this does not call pickCustomColor in
    // turn.
    byId<HTMLInputElement>('own-colour').value = colour;
  },
  pickCustomColor: choose,
});
