import { html, type Markup } from '../../../core/escape.ts';
import { USUAL_SECONDS } from '../../../core/lengths.ts';
import { byId, showIn } from '../common/elements.ts';
import { publish } from '../common/operations.ts';
import { letGo } from '../common/playing.ts';
import { toSrc } from './media.ts';
import { shotLabel } from './naming.ts';
import { openOverlay } from './overlays.ts';
import { alsoRender } from './render.ts';
import { selShot, stepShot } from './selecting.ts';
import { S, type DeskShot } from './state.ts';
import { numberText } from './texts/index.ts';

/** One shot as large as the stage: its text, its still or its clip, with the way to its neighbours. */

/** What is shown of a shot that has both; without a wish, what the step is about. */
type Wish = 'still' | 'clip' | undefined;

let close: (() => void) | undefined;
let wish: Wish;

function shown(shot: DeskShot): Markup {
  if (S.step === 0 && !wish) {
    if (!shot.desc) return html`<p class="page">Für diesen Shot steht noch kein Text im Projekt.</p>`;
    return html`<p class="page" translate="no">${shot.desc}</p>`;
  }
  const wantsClip = wish ? wish === 'clip' : S.step === 2;
  if (shot.video && wantsClip) return html`<video src="${toSrc(shot.video)}" controls autoplay></video>`;
  if (shot.src) return html`<img src="${toSrc(shot.src)}" alt="" data-error="deskPictureMissing" data-a0="@t">`;
  return html`<p class="page">NOCH KEIN BILD</p>`;
}

const media = (): HTMLElement => byId('bigvid');

function showMedia(content: Markup | string): void {
  const before = [...media().querySelectorAll('video')];
  showIn(media(), content);
  for (const clip of before) if (!clip.isConnected) letGo(clip);
}

/** Shows the selected shot, whichever way the selection came there. */
function paintBig(): void {
  const shot = S.shots[S.sel];
  if (!close) return;
  if (!shot) return closeBig();
  showMedia(shown(shot));
  byId<HTMLButtonElement>('bigprev').disabled = S.sel === 0;
  byId<HTMLButtonElement>('bignext').disabled = S.sel === S.shots.length - 1;
  showIn(byId('bigname'), shotLabel(S.sel));
  showIn(byId('bigplace'), `${S.sel + 1} / ${S.shots.length} · ${numberText(shot.duration || USUAL_SECONDS, 1)} s`);
}

export function closeBig(): void {
  close?.();
  close = undefined;
  wish = undefined;
  showMedia('');
}

/** Selects a shot and shows it. The wall says whether its card shows the still or the clip. */
export function openBig(index: number, show?: 'still' | 'clip'): void {
  if (!S.shots[index]) return;
  wish = show;
  close ??= openOverlay({
    element: byId('player'),
    close: closeBig,
    curtain: true,
    keys: { free: { ArrowRight: ['bigStep', 1], ArrowDown: ['bigStep', 1], ArrowLeft: ['bigStep', -1], ArrowUp: ['bigStep', -1] } },
  });
  selShot(index);
}

const playCurrent = (): void => openBig(S.sel);

alsoRender(paintBig);

publish({ openBig, playCurrent, bigStep: stepShot, closeBig });
