/*
 * Fills the four windows with whatever suits the moment: films while no project is open, export
 * targets at step 3, otherwise shots around the selected one. Each source is first turned into the
 * same plain `Window` record, and one template draws them all. Nothing is kept between drawings,
 * so `renderWindows` reads `S` afresh each time it is called.
 */
import { html, type Markup } from '../../../core/escape.ts';
import { USUAL_SECONDS } from '../../../core/lengths.ts';
import { shotTypeOf } from '../../../film/shots/shotChoices.ts';
import type { ProjectCard } from '../../../project/types.ts';
import { byId } from '../common/elements.ts';
import type { IconName } from '../common/iconDrawings.ts';
import { ic } from '../common/icons.ts';
import { toThumb } from './media.ts';
import { shotLabel } from './naming.ts';
import { showItems } from './shownItems.ts';
import { countWith, hasProject, S, type DeskShot } from './state.ts';
import { numberText, T } from './texts/index.ts';

/** The four windows beside the dial: films, shots or what the film can be written out as. */

const WINDOWS = 4;

type Window = {
  code: string;
  /** The caption is a name that somebody gave. */
  isNamed?: boolean;
  meta: string;
  icon?: IconName;
  img?: string;
  play?: boolean;
  /**
   * Lights the lamp: the thing this window stands for is there.
   */
  state: boolean;
  cur: boolean;
  /**
   * The operation a click calls, with `arg` as its number.
   */
  act: string;
  arg: number;
  /** The shot that the window tells more about when the pointer rests on it. */
  hoverIdx?: number;
};

/**
 * `hoverIdx` is compared with undefined because 0 is the first shot. Without `img` the icon is
 * drawn instead.
 */
const winHTML = ({ code, isNamed, meta, icon = 'clock', img, play, state, cur, act, arg, hoverIdx }: Window): Markup => html`
  <button class="window ${cur && 'current'}" data-click="${act}" data-a0="n:${arg}" ${hoverIdx !== undefined && html`data-hover="${hoverIdx}"`}>
    <span class="picture">${img ? html`<img src="${img}" alt="" data-error="zemroHideSelfV" data-a0="@t">` : ic(icon)}${play && html`<span class="play">${ic('play')}</span>`}</span>
    <span class="cut" ${isNamed && html`translate="no"`}>${code}</span>
    <span class="lamp ${state && 'lit'}"></span><span class="meta cut">${meta}</span>
  </button>`;

const filmWindow = ({ id, display_name, shot_count, exists }: ProjectCard, index: number): Window => ({
  code: display_name.toUpperCase() || T('OHNE TITEL'),
  isNamed: true,
  meta: `${shot_count} SHOTS${exists ? '' : ` · ${T('FEHLT')}`}`,
  icon: 'film',
  state: exists,
  cur: index === 0,
  act: 'openProject',
  arg: id,
});

function exportTargets(): Window[] {
  // The first two shots that have a picture lend it to the two film formats. With fewer, `shot` is
  // undefined and the icon stands in.
  const [first, second] = S.shots.filter(({ src }) => src);
  const target = (arg: number, code: string, meta: string, icon: IconName, shot?: DeskShot): Window => ({
    code, meta, icon, img: shot && toThumb(shot), state: true, cur: arg === 0, act: 'exportTarget', arg,
  });
  return [
    target(0, 'FILM · 16:9', 'MP4', 'film', first),
    target(1, 'HOCHFORMAT · 9:16', 'MP4', 'film', second),
    target(2, 'EINZELBILDER', `${countWith('src')} BILDER`, 'image'),
    target(3, 'STORYBOARD · PDF', 'A4 QUER', 'layers'),
  ];
}

export const secondsOf = ({ duration }: DeskShot): string => numberText(duration || USUAL_SECONDS);

/**
 * What counts as done depends on the step: a description at step 0, a picture at step 1, a clip
 * after that. Before a clip exists, the caption tells whether it waits or lacks its picture.
 */
function shotWindow(index: number): Window {
  const shot = S.shots[index]!;
  const common = { code: shotLabel(index), isNamed: true, cur: index === S.sel, act: 'openBig', arg: index, hoverIdx: index };
  if (S.step === 0) {
    const meta = shotTypeOf(shot).toUpperCase() || `${secondsOf(shot)} SEK`;
    return { ...common, meta, icon: 'doc', state: shot.desc !== '' };
  }
  const picture = { ...common, img: shot.src && toThumb(shot) };
  if (S.step === 1) return { ...picture, meta: shot.src ? 'FERTIG' : 'WARTET', state: shot.src !== '' };
  const meta = shot.video ? `CLIP ${secondsOf(shot)} SEK` : shot.src ? 'WARTET' : 'KEIN BILD';
  return { ...picture, meta, play: shot.video !== '', state: shot.video !== '' };
}

/** The selected shot comes first, and near the end of the film the last four stay in sight. */
function windowSlots(): number[] {
  // With ten shots and index 8 selected, the start is 6 and the windows show 6 to 9. With two
  // shots the difference is negative, so the start is 0 and the filter drops slots 2 and 3.
  const start = Math.max(0, Math.min(S.sel, S.shots.length - WINDOWS));
  return Array.from({ length: WINDOWS }, (_, slot) => start + slot).filter((index) => index < S.shots.length);
}

function windowsNow(): Window[] {
  // Asked first, since the other branches read the shots of an open project.
  if (!hasProject()) return S.projects.slice(0, WINDOWS).map(filmWindow);
  return S.step === 3 ? exportTargets() : windowSlots().map(shotWindow);
}

export const renderWindows = (): void => showItems(byId('windows'), windowsNow().map(winHTML));
