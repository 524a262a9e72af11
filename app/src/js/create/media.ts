import { toSrc as addressOf, toThumbSrc } from '../common/mediaAddresses.ts';
import { publish } from '../common/operations.ts';
import { S, type DeskShot } from './state.ts';
import { T } from './texts/index.ts';

/** Where the page loads a file of the film from; empty when there is none. */
export const toSrc = (path: unknown): string => addressOf(path, S.folder);

/** The small picture of a shot. Until it is known that there can be none, nothing: stills may be tens of megabytes each. */
export const toThumb = (shot: DeskShot): string => (shot._thumb || S.thumbsDone ? toThumbSrc(shot, S.folder) : '');

/** A word stands in for a picture that is not where the film says, as on the board. */
function deskPictureMissing(picture: HTMLImageElement): void {
  const word = document.createElement('span');
  word.className = `${picture.className} empty glyph i-image`;
  word.textContent = T('FEHLT');
  picture.replaceWith(word);
}

publish({ deskPictureMissing });
