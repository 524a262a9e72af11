/** Media that a page plays. */

/** Ends a clip or sound for good: the browser lets go of its decoder and of the file. */
export function letGo(media: HTMLMediaElement): void {
  media.pause();
  media.removeAttribute('src');
  media.load();
}

/** While a player has the focus, the arrow keys seek in it and do nothing else. */
export const keepArrows = (player: HTMLMediaElement): void =>
  player.addEventListener('keydown', (event) => {
    if (event.key.startsWith('Arrow')) event.stopPropagation();
  });
