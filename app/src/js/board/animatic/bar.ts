import { html } from '../../../../core/escape.ts';
import { heldSeconds } from '../../../../core/lengths.ts';
import { showIn } from '../../common/elements.ts';
import { ic } from '../../common/icons.ts';
import { options, type Choice } from '../../common/options.ts';
import { readPreference, writePreference } from '../../common/preferences.ts';
import { board, type BoardShot } from '../state.ts';
import { actChoices, ALL, layerChoices, MAIN_LINE, type Scope } from './scope.ts';

/** The bar along the foot of the timeline view, and of every view while the animatic plays. */

const KEYS: Readonly<Record<keyof Scope, string>> = { act: 'zemro-animatic-act-scope', layer: 'zemro-animatic-scope' };

/** Chosen for all films; kept here for a page without storage. */
const scope: Scope = { act: readPreference(KEYS.act) || ALL, layer: readPreference(KEYS.layer) || MAIN_LINE };

export const chosenScope = (): Scope => scope;

export function chooseScope(what: keyof Scope, value: string): void {
  scope[what] = value;
  writePreference(KEYS[what], value);
}

const bar = document.createElement('div');
bar.id = 'anim-bar';
bar.setAttribute('role', 'group');
bar.setAttribute('aria-label', 'Animatic');
bar.innerHTML = html`
  <button class="button quiet icon" data-click="animaticReset" title="Reset to first shot">${ic('to-start')}</button>
  <button class="button accent icon" id="anim-play-btn" data-click="animaticToggle" title="Play / Pause (Space)"></button>
  <button class="button quiet icon" data-click="animaticNext" title="Skip to next shot">${ic('to-end')}</button>
  <select id="anim-act-scope" title="Which act to play" data-change="playAct" data-a0="@tv"></select>
  <select id="anim-scope" title="Which layer to play" data-change="playLayer" data-a0="@tv"></select>
  <output id="anim-info"></output>
  <input type="range" id="anim-progress" title="Click to scrub" min="0" step="any" data-input="animaticScrub" data-a0="@tv">`.toString();
document.body.append(bar);

const part = <T extends HTMLElement>(name: string): T => bar.querySelector<T>(`#anim-${name}`)!;
const progress = part<HTMLInputElement>('progress');

// The space bar is to play, also right after the mouse has opened the view or worked the bar.
document.addEventListener('click', ({ detail, target }) => {
  const isOurs = (target as Element).closest('#anim-bar :not(select), #vw-timeline');
  if (detail > 0 && isOurs) (document.activeElement as HTMLElement).blur();
});

export function showPlaying(isPlaying: boolean): void {
  showIn(part('play-btn'), ic(isPlaying ? 'pause' : 'play'));
  document.body.classList.toggle('animatic-plays', isPlaying);
}

/** Where the animatic stands: at which shot, and how many seconds into it. */
export function showPosition(shots: readonly BoardShot[], index: number, seconds: number): void {
  const shot = shots[index];
  const code = shot?.code && html` · ${shot.code}`;
  showIn(part('info'), html`<b>${shot ? index + 1 : 0}</b> / <b>${shots.length}</b>${code}`);
  progress.disabled = !shot;
  progress.max = String(heldSeconds(shot?.duration));
  showSeconds(seconds);
}

export function showSeconds(seconds: number): void {
  progress.value = String(seconds);
  progress.style.setProperty('--done', `${(100 * Number(progress.value)) / Number(progress.max)}%`);
}

/** A menu that is in use stays as it is. */
function offer(menu: HTMLSelectElement, what: keyof Scope, choices: readonly Choice[]): void {
  if (menu === document.activeElement) return;
  if (!choices.some(([value]) => value === scope[what])) chooseScope(what, choices[0]![0]);
  showIn(menu, options(choices));
  menu.value = scope[what];
}

export function offerScopes(): void {
  const acts = board.project?.acts ?? [];
  offer(part('act-scope'), 'act', actChoices(acts));
  offer(part('scope'), 'layer', layerChoices(acts));
}

showPlaying(false);
showPosition([], 0, 0);
