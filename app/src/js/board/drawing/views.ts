/*
 * Switches the board's layout, frame shape and colour design. showView and showAspect change only
 * board and the page; setView and setAspect run them inside holdShots, so that the cards in the
 * window keep their place, then put the choice into the project's workspace and save. Without an
 * open project the page still changes, but that choice isn't saved.
 */
import { APP_THEMES } from '../../../../core/themes.ts';
import { messageOf } from '../../../../core/answers.ts';
import { FRAME_NAMES } from '../../../../film/shape.ts';
import { api } from '../../common/api.ts';
import { publish } from '../../common/operations.ts';
import { applyTheme, currentTheme } from '../../common/theme.ts';
import { toast } from '../../common/toast.ts';
import { save } from '../persistence/index.ts';
import { board } from '../state.ts';
import { holdShots } from './place.ts';
import { render } from './render.ts';

const VIEWS = ['grid', 'center', 'tree', 'timeline'];

export type AspectKey = keyof typeof ASPECT_RATIOS;

export const ASPECT_RATIOS = Object.freeze({
  '169': { label: FRAME_NAMES['169'], class: 'aspect-169' },
  '219': { label: FRAME_NAMES['219'], class: 'aspect-219' },
  '916': { label: FRAME_NAMES['916'], class: 'aspect-916' },
  '235': { label: FRAME_NAMES['235'], class: 'aspect-235' },
  '239': { label: FRAME_NAMES['239'], class: 'aspect-239' },
  '185': { label: FRAME_NAMES['185'], class: 'aspect-185' },
  '143': { label: FRAME_NAMES['143'], class: 'aspect-143' },
  '11': { label: FRAME_NAMES['11'], class: 'aspect-11' },
  '43': { label: FRAME_NAMES['43'], class: 'aspect-43' },
});

/** The frame that the board is drawn in, as a number. */
export function frameRatio(): number {
  // Reads the label as width:height, so 4:3 would give 4 / 3, about 1.33. board.aspect has to be a
  // key of the table, or the lookup throws.
  const [width, height] = ASPECT_RATIOS[board.aspect as AspectKey].label.split(':').map(Number);
  return width! / height!;
}

export function showView(view: string): void {
  board.view = view;
  for (const name of VIEWS) {
    // Grid has no class of its own: it is what is left when the other views' classes are off.
    document.body.classList.toggle(`${name}-view`, name === view && name !== 'grid');
    const button = document.getElementById(`vw-${name}`);
    button?.classList.toggle('active', name === view);
    button?.setAttribute('aria-pressed', String(name === view));
  }
}

export function setView(view: string): void {
  // Read before showView overwrites board.view, because leaving tree or timeline needs a redraw
  // just as entering does. From grid to center the classes are enough.
  const before = board.view;
  holdShots(() => {
    showView(view);
    if (board.project && [before, view].some((name) => name === 'tree' || name === 'timeline')) render();
  });
  if (!board.project) return;
  board.project.workspace = { ...board.project.workspace, view };
  void save();
}

/**
 * Own keys only, so an inherited name such as toString is turned down.
 */
const isAspect = (key: string): key is AspectKey => Object.hasOwn(ASPECT_RATIOS, key);

export function showAspect(key: string): void {
  if (!isAspect(key)) return;
  board.aspect = key;
  const { label, class: chosen } = ASPECT_RATIOS[key];
  for (const { class: name } of Object.values(ASPECT_RATIOS)) document.body.classList.toggle(name, name === chosen);
  for (const row of document.querySelectorAll<HTMLElement>('[data-click=setAspect]')) {
    row.ariaCurrent = String(row.dataset.a0 === `s:${key}`);
  }
  const shown = document.getElementById('ar-label');
  if (shown) shown.textContent = label;
}

export function setAspect(key: string): void {
  if (!isAspect(key)) return;
  holdShots(() => showAspect(key));
  if (!board.project) return;
  board.project.workspace = { ...board.project.workspace, aspect: key };
  void save();
}

const THEME_LABELS = { dark: 'Dark', neu: 'DESIGN' };

/** Shows the next colour design and stores it for all pages. */
export async function cycleTheme(): Promise<void> {
  // After the last theme the remainder is 0 and the first comes again; a theme missing from the
  // list gives -1 + 1, also 0.
  const theme = APP_THEMES[(APP_THEMES.indexOf(currentTheme()) + 1) % APP_THEMES.length]!;
  applyTheme(theme);
  // Null stands for stored. Otherwise the text ends the toast's sentence: a full stop for a
  // refusal, a colon and the message for a thrown error.
  const failure = await api.setDefault('theme', theme).then(({ ok }) => (ok ? null : '.'), (error: unknown) => `: ${messageOf(error)}`);
  if (failure === null) toast(`THEME: ${THEME_LABELS[theme]}`);
  else toast(`Theme preview only — could not save${failure}`, 10_000);
}

publish({ setAspect, setView, cycleTheme });
