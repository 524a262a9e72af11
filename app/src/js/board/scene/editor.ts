/*
 * Opens the scene of a shot in the editor's sheet. It first claims the sheet and sets library,
 * look and tool to their starting choice, then waits for the settings and for the sheet to appear,
 * and only then builds the stage and restores the scene into it. The property fields are filled
 * twice, before there is a stage and again once it stands.
 */
import { frameOf, type FrameSize } from '../../../../film/shape.ts';
import { api } from '../../common/api.ts';
import { byId, shownOnScreen } from '../../common/elements.ts';
import { openProject, type BoardShot } from '../state.ts';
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

/** What a scene is seen on; each has its own, which goes with it. */
function newScreen(): HTMLElement {
  const screen = document.createElement('div');
  screen.className = 'scn-screen';
  screen.tabIndex = 0;
  screen.setAttribute('role', 'application');
  screen.setAttribute('aria-label', 'The scene: arrows move the view, with Ctrl they turn it');
  return screen;
}

function begin(shotId: string, frame: FrameSize): void {
  const viewport = sheet.querySelector<HTMLElement>('.scn-viewport')!;
  // First number over second: a frame of 1920 by 1080 gives about 1.78.
  viewport.style.setProperty('--ratio', String(frame[0] / frame[1]));
  const screen = newScreen();
  viewport.prepend(screen);
  try {
    const mine = openStage(shotId, screen, byId('scn-inset'), frame);
    selectByClick(screen);
    mine.restored = restoreScene(mine);
  } catch (error) {
    // The sheet stays open, with a note in place of the screen that could not be used.
    console.warn('[scene3d] 3D unavailable:', error);
    screen.remove();
    viewport.insertAdjacentHTML('afterbegin', unavailable(wordsOf(error)).toString());
  }
}

export async function open({ id, code }: BoardShot): Promise<void> {
  const isOpen = openSheet();
  if (!isOpen) return;
  byId('scn-code').textContent = code;
  byId('scn-loading').hidden = false;
  // Takes away the note that an earlier failed opening left behind.
  sheet.querySelector('.scn-viewport > .empty-state')?.remove();
  void setLibCategory('primitives');
  setRenderMode('render');
  setGizmoMode('translate');
  showAll();
  // Without a graphics card the first picture takes a moment, in which there is something to read already.
  const [{ defaultImageSize }] = await Promise.all([api.getSettings(), shownOnScreen()]);
  // Closed during the wait: a stage begun now would belong to a sheet nobody sees.
  if (!isOpen()) return;
  // Its pictures become stills of the film.
  begin(id, frameOf(openProject(), defaultImageSize));
  showAll();
}
