import { html, type Markup } from '../../../../core/escape.ts';
import { byId, showIn } from '../../common/elements.ts';
import { ic } from '../../common/icons.ts';
import { shotName, shotNo } from '../naming.ts';
import { actCount, countWith, hasProject, S, totalSecs } from '../state.ts';
import { EXPORT_STEP, fillOf, pipsOf, STEPS } from './rules.ts';

/** The dial: four detents, and in its middle the wheel that turns through the film. */

const detent = ({ label, angle, tip }: (typeof STEPS)[number], index: number): Markup => html`
  <button class="detent" style="--angle: ${angle}deg" data-click="setStep" data-a0="n:${index}" data-tip="${tip}">
    ${label}<span class="lamp"></span>
  </button>`;

/** Drawn once; afterwards only the lamps change. */
export function buildDial(): void {
  showIn(byId('ring'), html`${STEPS.map(detent)}`);
}

function renderRing(): void {
  const active = hasProject() ? S.step : 0;
  for (const [index, element] of [...byId('ring').children].entries()) {
    element.classList.toggle('active', hasProject() && index === active);
    element.classList.toggle('passed', index < active);
    element.querySelector('.lamp')!.classList.toggle('lit', index === active);
  }
  byId('tick').style.setProperty('--angle', `${STEPS[active].angle}deg`);
}

function renderWheel(): void {
  const film = { step: S.step, shots: S.shots.length, selected: S.sel, stills: countWith('src') };
  byId('arc').style.setProperty('--fill', `${fillOf(film)}deg`);
  const pips = pipsOf(film.shots, film.selected);
  showIn(byId('pips'), html`${pips.map((_, index) => html`<li style="--at: ${((index * 360) / pips.length).toFixed(2)}deg"></li>`)}`);
  for (const [index, element] of [...byId('pips').children].entries()) element.className = pips[index]!;
}

type Face = { large: Markup | string; caption: string; small: string; /** The caption is a shot's own. */ isNamed?: boolean };

function faceNow(): Face {
  const shots = S.shots.length;
  const seconds = Math.round(totalSecs());
  if (!hasProject()) {
    return S.newFilmDraft
      ? { large: ic('check'), caption: 'ENTWURF SICHERN', small: 'ORDNER WÄHLEN' }
      : { large: ic('plus'), caption: 'NEUER FILM', small: 'START WÄHLEN' };
  }
  if (S.step === 0) return { large: String(shots), caption: 'SHOTS', small: `${seconds} SEK · ${actCount()} AKT(E)` };
  const stills = countWith('src');
  if (S.step === EXPORT_STEP) {
    return { large: shots && stills === shots ? ic('check') : String(shots), caption: 'FILM', small: `${shots} SHOTS · ${seconds} SEK` };
  }
  const made = S.step === 1 ? `${stills} / ${shots} FERTIG` : `${countWith('video')} / ${shots} CLIPS`;
  return { large: shotNo(S.sel, 6), caption: shotName(S.shots[S.sel]), small: made, isNamed: true };
}

function renderFace(): void {
  const { large, caption, small, isNamed } = faceNow();
  const jogN = byId('jogN');
  jogN.classList.toggle('long', typeof large === 'string' && large.length > 4);
  showIn(jogN, large);
  const jogC = byId('jogC');
  jogC.translate = !isNamed;
  showIn(jogC, caption);
  showIn(byId('jogS'), small);
  byId('sbbtn').hidden = !hasProject();
  byId<HTMLButtonElement>('jogface').disabled = hasProject();
}

export function renderDial(): void {
  renderRing();
  renderWheel();
  renderFace();
}
