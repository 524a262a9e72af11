import { html } from '../../../core/escape.ts';
import { shotTypeOf } from '../../../film/shots/shotChoices.ts';
import { byId } from '../common/elements.ts';
import { shotLabel } from './naming.ts';
import { S, type DeskShot } from './state.ts';
import { zemroLang } from './texts/index.ts';
import { inStage } from './stage.ts';
import { secondsOf } from './windows.ts';

/** What a window tells of its shot once the pointer rests on it. It stands in the margin beside the window. */

const REST_MS = 620;

let waiting = 0;

const timeOf = (ts: number): string =>
  new Date(ts).toLocaleString(zemroLang() === 'de' ? 'de-DE' : 'en-GB', { day: '2-digit', month: '2-digit', hour: '2-digit', minute: '2-digit' });

function factsOf(shot: DeskShot): [name: string, value: string | number][] {
  const made = shot.versions.at(-1)?.ts;
  return [
    ['Erzeugt', made ? timeOf(made) : ''],
    ['Modell', shot.model],
    ['Kamera', shotTypeOf(shot)],
    ['Länge', `${secondsOf(shot)} Sek`],
    ['Clip', shot.video && 'ja'],
    ['Versionen', shot.versions.length],
    ['Figuren', shot.characters.length],
  ];
}

export function hideHover(): void {
  clearTimeout(waiting);
  byId('hoverinfo').hidden = true;
}

function showHover(window: HTMLElement, index: number): void {
  const shot = S.shots[index];
  if (!shot || !window.isConnected) return;
  const facts = factsOf(shot).filter(([, value]) => value);
  const box = byId('hoverinfo');
  box.innerHTML = html`
    <h2 translate="no">${shotLabel(index)}</h2>
    <dl>${facts.map(([name, value]) => html`<div><dt>${name}</dt><dd>${value}</dd></div>`)}</dl>`.toString();
  const { x, y, width } = inStage(window);
  box.hidden = false;
  const isLeft = x < 960;
  box.style.left = `${isLeft ? x - box.offsetWidth - 12 : x + width + 12}px`;
  box.style.top = `${y}px`;
}

export function installHover(): void {
  const windows = byId('windows');
  windows.addEventListener('mouseover', ({ target }) => {
    hideHover();
    const place = (target as Element).closest<HTMLElement>('[data-hover]');
    if (place) waiting = setTimeout(showHover, REST_MS, place, Number(place.dataset.hover));
  });
  windows.addEventListener('mouseleave', hideHover);
}
