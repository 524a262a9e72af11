/*
 * Opens and closes the wall and answers its controls for card size, crop, scrolling and what a
 * card shows. `W.open` holds the wall's rows and selection while it is open and is undefined
 * otherwise. Changes of size or crop go through `lookAt`, which lays the wall out anew and keeps
 * the view about where it was. When the desk renders, the wall follows the film, or closes if no
 * shots are left.
 */
import { html } from '../../../../core/escape.ts';
import { cancelDrag } from '../../common/dragging.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { openOverlay } from '../overlays.ts';
import { openBig } from '../player.ts';
import { alsoRender } from '../render.ts';
import { closePick, openPick } from '../sheets/pickList.ts';
import { hasProject, S, shotIdx } from '../state.ts';
import { toast } from '../work.ts';
import { saveProjectFlag } from '../writing/patches.ts';
import { showsClip } from './card.ts';
import { drawWall, forgetRows, planNow, sbHeadSync, sbPaint, sbRebuild, scrolled } from './drawing.ts';
import { SB_ASPECTS, SB_SIZES } from './geometry.ts';
import { aspectOfFilm, W } from './state.ts';

/** Every shot of the film at once, as cards in the order in which it plays. */

const KEYS = {
  free: {
    'Ctrl+a': ['sbAll'],
    Delete: ['sbDelete'],
    Backspace: ['sbDelete'],
    '+': ['sbZoomBy', -1],
    '=': ['sbZoomBy', -1],
    '-': ['sbZoomBy', 1],
    _: ['sbZoomBy', 1],
    Home: ['sbScrollTo', 0],
    End: ['sbScrollTo', 1],
  },
} as const;

const frame = html`
  <header class="wall-head">
    <h2>STORYBOARD</h2><span id="sb-count"></span>
    <div>
      <button id="sb-aspect" data-click="sbPickAspect" aria-label="Bildformat" data-tip="Bildformat des Films — so entstehen neue Bilder, und so wird er ausgegeben. Was schon da ist, schneiden die Karten nur zu"></button>
      <span id="sb-sizename"></span>
      <input type="range" id="sb-slider" min="0" max="${SB_SIZES.length - 1}" data-input="sbZoom" data-a0="@tv" aria-label="Kartengröße"
        data-tip="Kartengröße — geht auch mit + und −">
    </div>
  </header>
  <div class="wall-scroll" id="sb-scroll"><div id="sb-inner" data-dblclick="sbBigAt" data-a0="@e"></div></div>
  <footer class="keys" id="sb-keys"></footer>`;

/**
 * Set on opening and called on closing, so it may be used only while the wall is open.
 */
let leave: () => void;

export function openStoryboard(): void {
  if (W.open) return;
  if (!hasProject()) return toast('Erst einen Film öffnen.');
  W.aspect = aspectOfFilm();
  // Planned before the page is touched, so that a film without rows leaves nothing half open.
  const plan = planNow();
  if (!plan.rows.length) return toast('Dieser Film hat noch keine Shots.');

  const element = byId('sbview');
  element.innerHTML = frame.toString();
  // Has to be set before drawing: `sbPaint` does nothing without it. The frame must stand by then
  // too, as its parts are looked up by id.
  W.open = { ...plan, sel: new Set() };
  sbHeadSync();
  drawWall(W.open, 0);
  // Wrapped, because the event itself would arrive as `anew` and refill each visible row on every
  // scroll.
  scrolled().addEventListener('scroll', () => sbPaint());
  // Last, so that the browser lays everything out at once.
  leave = openOverlay({ element, close: closeStoryboard, curtain: true, keys: KEYS });
}

export function closeStoryboard(): void {
  if (!W.open) return;
  // Neither a drag nor a list of the wall's may end without it.
  cancelDrag();
  closePick();
  // While the rows are still there, their videos are let go. It also empties the record of built
  // rows, or the next opening would take them for present.
  forgetRows();
  W.open = undefined;
  byId('sbview').replaceChildren();
  leave();
}

/** Whatever is in sight stays there, roughly. */
function lookAt(change: () => void): void {
  if (!W.open) return;
  const area = scrolled();
  // The position is kept as a share of the height: 1000 of 4000 becomes 1500 of 6000.
  const share = area.scrollTop / W.open.total;
  change();
  sbRebuild();
  // `sbRebuild` writes into the same wall object, so `total` is already the new height here.
  area.scrollTop = Math.round(share * W.open.total);
  sbHeadSync();
  // The rebuild drew the rows around the old position; this adds those around the new one.
  sbPaint();
}

function sbSetSize(index: number): void {
  const size = Math.min(SB_SIZES.length - 1, Math.max(0, index));
  if (size !== W.size) lookAt(() => void (W.size = size));
}

const showAspect = (aspect: typeof W.aspect): void => lookAt(() => void (W.aspect = aspect));

async function sbSetAspect(key: string): Promise<void> {
  // Shown before it is saved. Afterwards the film's own format decides, so a choice that did not
  // take hold is undone on the wall.
  showAspect(SB_ASPECTS.find((aspect) => aspect.key === key)!);
  const isSaved = await saveProjectFlag('workspace.aspect', key);
  const own = aspectOfFilm();
  if (own.key === key) return;
  showAspect(own);
  // Every film begins in widescreen, so that this choice says nothing.
  if (isSaved) toast(`Solange hier 16:9 gewählt ist, gilt das Format der Bildgröße in den Einstellungen: ${own.label}.`);
}

const aspects = SB_ASPECTS.map(({ key, label }) => ({ value: key, text: label }));

function showMedium(id: string, isClip: boolean): void {
  if (isClip) W.clips.add(id);
  else W.clips.delete(id);
  // Rows already built are skipped unless they are drawn anew, and the card would keep its old
  // medium.
  sbPaint(true);
}

/** Shows the shot of the card that was clicked twice, as its card does. */
function sbBigAt({ target }: MouseEvent): void {
  const id = (target as Element).closest<HTMLElement>('.card')?.dataset.sid;
  if (!id) return;
  const index = shotIdx(id);
  if (index < 0) return toast('Dieser Shot steht nicht mehr im Film.');
  openBig(index, showsClip(S.shots[index]!) ? 'clip' : 'still');
}

// Either branch lays the wall out once. With the wall closed, all of this does nothing.
alsoRender(() => {
  if (!S.shots.length) return closeStoryboard();
  const aspect = aspectOfFilm();
  // Chosen on the board, or taken back.
  if (W.open && aspect !== W.aspect) showAspect(aspect);
  else sbRebuild();
});

publish({
  openStoryboard,
  closeStoryboard,
  sbBigAt,
  // The slider runs against the order of `SB_SIZES`: with three sizes, its 2 is index 0, the
  // largest cards.
  sbZoom: (value: string) => sbSetSize(SB_SIZES.length - 1 - Number(value)),
  sbZoomBy: (by: number) => sbSetSize(W.size + by),
  // `end` is 0 or 1; the full height lies beyond the last position, and the browser stops at the
  // bottom.
  sbScrollTo: (end: number) => void (scrolled().scrollTop = end * W.open!.total),
  sbPickAspect: () => openPick('BILDFORMAT', aspects, W.aspect.key, sbSetAspect),
  sbShowVideo: (id: string) => showMedium(id, true),
  sbShowImage: (id: string) => showMedium(id, false),
});
