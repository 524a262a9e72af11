import { isModalOpen } from '../common/dialog.ts';
import type { Surface } from './shortcutTable.ts';

/** What the sketch canvas is busy with, kept by the canvas itself: its keys depend on it. */
export const sketching = { hasText: false, hasFloat: false };

const isOnPage = (selector: string): boolean => document.querySelector(selector) !== null;

/** Asks the computed style: a fixed layer has no parent in the layout by which to tell. */
function isDisplayed(id: string): boolean {
  const element = document.getElementById(id);
  if (!element) return false;
  const { display, visibility } = getComputedStyle(element);
  return display !== 'none' && visibility !== 'hidden';
}

/** Nothing that has the focus would take a space bar for itself. */
const isSpaceFree = (): boolean => !document.activeElement?.matches('input, button, a, summary');

/** What lies uppermost, as far as the board's own keys are concerned. */
export function uppermost(): Surface {
  if (isOnPage('#cmd-palette-bg.show')) return 'palette';
  if (isOnPage('.scene-overlay.show')) return 'scene';
  if (isOnPage('.draw-overlay.show')) {
    if (sketching.hasText) return 'sketchText';
    return sketching.hasFloat ? 'sketchFloat' : 'sketch';
  }
  if (isDisplayed('lightbox')) return 'lightbox';
  if (isModalOpen()) return 'dialog';
  return document.body.classList.contains('timeline-view') && isSpaceFree() ? 'timeline' : 'board';
}

/** Whether something hides the board, whose shots must then stay as they are. */
export const isCovered = (): boolean =>
  !['board', 'timeline'].includes(uppermost()) ||
  ['tl-overlay', 'pq-video-overlay', 'pq-keys', 'tour-root'].some(isDisplayed);
