/*
 * Finds out which film of a document is meant and answers with its text, approach and length. A
 * text in which no films are found is taken whole without a question; otherwise a sheet asks, and
 * its buttons settle the promise through the function kept in the sheet's data.
 */
import { html } from '../../../../core/escape.ts';
import { detectFilms } from '../../../../intake/script/script-chunker.ts';
import { publish } from '../../common/operations.ts';
import { openedSheet, openSheet } from '../sheets/frame.ts';
import type { Draft } from './draft.ts';

/** A document may hold several films. Read as one, their shots would share a storyboard and a length. */

type Film = Pick<Draft, 'script' | 'approach' | 'targetSec'>;
type Choice = { choose(film: Film): void; films: readonly Film[] };

/** The film that is meant; nothing when its user thinks better of it. */
export function filmIn(text: string): Promise<Film | undefined> {
  const { films, preamble } = detectFilms(text);
  if (!films.length) return Promise.resolve({ script: text });
  return new Promise((resolve) => {
    // Buttons and films share their numbering, with the whole text last: of two films found, 0 and
    // 1 are these, 2 is everything.
    openSheet<Choice>({
      title: 'WELCHER FILM?',
      isShort: true,
      data: {
        films: [...films.map(({ text: script, durationSec }) => ({ script, approach: preamble, targetSec: durationSec })), { script: text }],
        choose: resolve,
      },
      body: [html`
        <div class="choices">
          ${films.map(({ title }, index) => html`<button data-click="chooseScriptFilm" data-a0="n:${index}"><span class="cut" translate="no">${title}</span></button>`)}
          <button data-click="chooseScriptFilm" data-a0="n:${films.length}">
            <span><b>ALLE ZUSAMMEN</b><span class="note">Sie teilen sich dann ein Storyboard und eine Länge.</span></span>
          </button>
        </div>`],
      keys: [{ label: 'ZURÜCK', icon: 'x', act: 'closeSheet' }],
      onClose: () => resolve(undefined),
    });
  });
}

publish({
  chooseScriptFilm(index: number) {
    const sheet = openedSheet<Choice>();
    // Choosing must come before closing. onClose settles the promise with undefined, which has no
    // effect once a film was chosen.
    sheet?.data.choose(sheet.data.films[index]!);
    sheet?.close();
  },
});
