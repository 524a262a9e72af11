import { byId } from '../../common/elements.ts';
import type { BoardShot } from '../state.ts';
import { selectByClick, setGizmoMode, setRenderMode } from './editing.ts';
import { setLibCategory } from './library.ts';
import { unavailable } from './markup.ts';
import { openSheet } from './opening.ts';
import { showAll } from './properties.ts';
import './rendering.ts';
import { restoreScene } from './saving.ts';
import { sheet } from './sheet.ts';
import { openStage } from './stage.ts';
import { wordsOf } from './things.ts';

/** Each scene has a canvas of its own: one whose drawing was given up can't be drawn into again. */
function freshCanvas(): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.tabIndex = 0;
  canvas.setAttribute('aria-label', 'The scene: arrows move the view, with Ctrl they turn it');
  return canvas;
}

function begin(shotId: string): void {
  const viewport = sheet.querySelector('.scn-viewport')!;
  viewport.querySelector('.empty-state')?.remove();
  const canvas = freshCanvas();
  viewport.prepend(canvas);
  try {
    const mine = openStage(shotId, canvas, byId('scn-inset'));
    selectByClick(canvas);
    mine.restored = restoreScene(mine);
  } catch (error) {
    console.warn('[scene3d] 3D unavailable:', error);
    canvas.remove();
    viewport.insertAdjacentHTML('afterbegin', unavailable(wordsOf(error)).toString());
  }
}

export function open({ id, code }: BoardShot): void {
  if (!openSheet()) return;
  byId('scn-code').textContent = code;
  void setLibCategory('primitives');
  begin(id);
  setRenderMode('render');
  setGizmoMode('translate');
  showAll();
}
