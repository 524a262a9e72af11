import { html } from '../../../core/escape.ts';
import { byId, showIn } from '../common/elements.ts';
import { renderDial } from './dial/index.ts';
import { STEPS } from './dial/rules.ts';
import { renderKeys } from './footerKeys.ts';
import { followHover } from './hoverInfo.ts';
import { S } from './state.ts';
import { renderStrip } from './strip.ts';
import { T } from './texts/index.ts';
import { renderWindows } from './windows.ts';

const others: (() => void)[] = [];

/** For what lies over the desk and shows the same film. */
export const alsoRender = (draw: () => void): void => void others.push(draw);

/** Draws the desk as `S` says. */
export function render(): void {
  const { project, step } = S;
  showIn(byId('stepname'), project ? `0${step + 1} ${T(STEPS[step].label)}` : 'START');
  showIn(byId('projname'), project?.name ? html`<span translate="no">${project.name.toUpperCase()}</span>` : project ? 'FILM' : 'KEIN PROJEKT');
  renderDial();
  renderWindows();
  followHover();
  renderStrip();
  renderKeys();
  for (const draw of others) draw();
}
