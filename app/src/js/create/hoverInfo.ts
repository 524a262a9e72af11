/*
 * Shows a box with facts about a shot after the pointer has rested on its window for a while. The
 * mouse listeners remember the shot and its place and start a timer, which draws the box. A redraw
 * can exchange the windows underneath, so followHover has to run after it, to hide the box or draw
 * it again.
 */
import { html, type Markup } from '../../../core/escape.ts';
import { shotTypeOf } from '../../../film/shots/shotChoices.ts';
import { byId, showIn } from '../common/elements.ts';
import { isCovered } from '../common/surfaces.ts';
import { shotLabel } from './naming.ts';
import { S, type DeskShot } from './state.ts';
import { timeText } from './texts/index.ts';
import { inStage } from './stage.ts';
import { secondsOf } from './windows.ts';

/** What a window tells of its shot once the pointer rests on it. It stands in the margin beside the window. */

const REST_MS = 620;

/**
 * Holds the timer's id; hideHover clears it, so at most one box is pending.
 */
let waiting = 0;
/** The shot under the pointer, and its place among the windows: a redraw may put another one there. */
let rested: { shotId: string; place: number } | undefined;

const windowAt = (place: number): HTMLElement | undefined => byId('windows').children[place] as HTMLElement | undefined;
/**
 * Without a window the index becomes NaN, which finds no shot, so callers get undefined instead of
 * an error.
 */
const shotOf = (window: HTMLElement | undefined): DeskShot | undefined => S.shots[Number(window?.dataset.hover)];

const named = (name: string): Markup | '' => name && html`<span translate="no">${name}</span>`;

/**
 * Missing facts come out as an empty or zero value; showHover drops those rows. A shot without
 * versions thus shows no count rather than 0.
 */
function factsOf(shot: DeskShot): [name: string, value: string | number | Markup][] {
  const made = shot.versions.at(-1)?.ts;
  return [
    ['Erzeugt', made ? timeText(made) : ''],
    ['Modell', named(shot.model)],
    ['Kamera', named(shotTypeOf(shot))],
    ['Länge', `${secondsOf(shot)} Sek`],
    ['Clip', shot.video && 'ja'],
    ['Versionen', shot.versions.length],
    ['Figuren', shot.characters.length],
  ];
}

function hideHover(): void {
  clearTimeout(waiting);
  rested = undefined;
  byId('hoverinfo').hidden = true;
}

function showHover(): void {
  // The window is looked up by place, since a redraw may have replaced the element. The
  // exclamation marks hold only if followHover has already dropped a rest whose shot moved away.
  const window = windowAt(rested!.place)!;
  const shot = shotOf(window)!;
  const facts = factsOf(shot).filter(([, value]) => value);
  const box = byId('hoverinfo');
  showIn(box, html`
    <h2 translate="no">${shotLabel(Number(window.dataset.hover))}</h2>
    <dl>${facts.map(([name, value]) => html`<div><dt>${name}</dt><dd>${value}</dd></div>`)}</dl>`);
  const { x, y, width } = inStage(window);
  // Must come before offsetWidth is read, because a hidden element measures 0.
  box.hidden = false;
  const isLeft = x < 960;
  // The box goes to the side away from the middle, with a gap of 12. At x 300 a box 200 wide
  // starts at 88; a window at x 1000 and 240 wide puts it at 1252.
  box.style.left = `${isLeft ? x - box.offsetWidth - 12 : x + width + 12}px`;
  box.style.top = `${y}px`;
}

/** After a redraw. */
export function followHover(): void {
  if (!rested) return;
  // If the same shot still stands there and the box is not yet visible, neither branch applies and
  // the timer simply runs on.
  if (isCovered() || shotOf(windowAt(rested.place))?.id !== rested.shotId) hideHover();
  else if (!byId('hoverinfo').hidden) showHover();
}

export function installHover(): void {
  const windows = byId('windows');
  windows.addEventListener('mouseover', ({ target }) => {
    const window = (target as Element).closest<HTMLElement>('[data-hover]') ?? undefined;
    const shotId = shotOf(window)?.id;
    // mouseover also fires when the pointer moves between children of one window. Returning here
    // keeps the timer from starting over and the box from flickering.
    if (shotId === rested?.shotId) return;
    hideHover();
    if (!window || !shotId) return;
    rested = { shotId, place: [...windows.children].indexOf(window) };
    waiting = setTimeout(showHover, REST_MS);
  });
  windows.addEventListener('mouseleave', hideHover);
}
