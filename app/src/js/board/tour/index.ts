import { html } from '../../../../core/escape.ts';
import { publish } from '../../common/operations.ts';
import { readPreference, writePreference } from '../../common/preferences.ts';
import { isCovered, openSurface } from '../../common/surfaces.ts';
import { inStyle } from '../../common/zoom.ts';
import { placeCard, type Place } from './places.ts';

const SEEN = 'zemro-tour-seen';
/** The film is on the board by then, and its reader has looked at it. */
const START_AFTER_MS = 800;
/** The light reaches a little beyond what it shows. */
const GLOW = 8;

type Step = {
  /** What is shown, or what stands in for it while it isn't there. */
  targets: readonly string[];
  title: string;
  text: string;
  place: Place;
};

const STEPS: readonly Step[] = [
  {
    targets: ['.hdr-proj-menu'],
    title: 'Project Menu',
    text: 'Edit the project, meet its characters, undo and redo: all that concerns the whole film is in here.',
    place: 'bottom',
  },
  {
    targets: ['.hdr-menu-aspect > .button'],
    title: 'Aspect Ratio',
    text: 'Pick one of nine formats: 16:9 HD, 2.35:1 Cinemascope, 1.43:1 IMAX, 9:16 vertical, and more.',
    place: 'bottom',
  },
  {
    targets: ['[data-click=openAiImport]', '.hdr-menu-ai'],
    title: 'AI Storyboard',
    text: 'Drop in a script (TXT/PDF/DOCX) and Claude generates an entire storyboard with scenes, layers, and shots.',
    place: 'bottom',
  },
  {
    targets: ['.card .controls', '.add-card', '.no-acts'],
    title: 'AI Image per Shot',
    text: 'Each shot has a ⟳ button — one click generates an AI image. Or paint it yourself, or build a 3D scene.',
    place: 'top',
  },
  {
    targets: ['[data-click=openCommandPalette]'],
    title: 'Command Palette',
    text: 'Press Ctrl+K anywhere to jump to any shot, run any action, or search across the project.',
    place: 'bottom',
  },
];

type Tour = { element: HTMLElement; leave(): void };

let tour: Tour | undefined;
let current = 0;

const targetOf = ({ targets }: Step): Element | undefined =>
  targets.map((selector) => document.querySelector(selector)).find((element) => element?.checkVisibility()) ?? undefined;

function mount(): Tour {
  const element = document.createElement('div');
  element.className = 'tour';
  element.innerHTML = html`
    <div class="tour-light"></div>
    <section class="tour-card" role="dialog" aria-labelledby="tour-title">
      <small></small>
      <h2 id="tour-title"></h2>
      <p></p>
      <footer>
        <button class="button quiet" data-click="endTour">Skip</button>
        <span class="tour-dots">${STEPS.map(() => html`<i></i>`)}</span>
        <button class="button" data-click="tourBack">← Prev</button>
        <button class="button accent" data-click="tourOn"></button>
      </footer>
    </section>`.toString();
  document.body.append(element);
  const leave = openSurface({
    element,
    onEscape: endTour,
    keys: { always: { ArrowRight: ['tourOn'], ArrowLeft: ['tourBack'] } },
  });
  return { element, leave };
}

function light(element: HTMLElement, target: Element, place: Place): void {
  // The controls of a card show under the pointer only.
  for (const card of document.querySelectorAll('.card.lit')) card.classList.remove('lit');
  target.closest('.card')?.classList.add('lit');
  target.scrollIntoView({ block: 'nearest' });
  const box = target.getBoundingClientRect();
  const card = element.querySelector<HTMLElement>('.tour-card')!;
  const { left, top } = placeCard(box, card.getBoundingClientRect(), { width: innerWidth, height: innerHeight }, place);
  Object.assign(card.style, { left: inStyle(left), top: inStyle(top) });
  Object.assign(element.querySelector<HTMLElement>('.tour-light')!.style, {
    left: inStyle(box.left - GLOW),
    top: inStyle(box.top - GLOW),
    width: inStyle(box.width + 2 * GLOW),
    height: inStyle(box.height + 2 * GLOW),
  });
}

/** Shows a step, or the nearest one in the given direction that has something to show. */
function show(index: number, direction: 1 | -1 = 1): void {
  const step = STEPS[index];
  if (!step) return direction === 1 ? endTour() : undefined;
  const target = targetOf(step);
  if (!target) return show(index + direction, direction);
  current = index;
  tour ??= mount();
  const { element } = tour;
  element.querySelector('small')!.textContent = `STEP ${index + 1} OF ${STEPS.length}`;
  element.querySelector('h2')!.textContent = step.title;
  element.querySelector('p')!.textContent = step.text;
  element.querySelectorAll('.tour-dots i').forEach((dot, at) => dot.classList.toggle('on', at === index));
  const [back, next] = [...element.querySelectorAll<HTMLElement>('footer .button')].slice(1);
  back!.style.visibility = index === 0 ? 'hidden' : '';
  next!.textContent = index === STEPS.length - 1 ? 'Finish' : 'Next →';
  light(element, target, step.place);
  next!.focus();
}

function endTour(): void {
  document.querySelector('.card.lit')?.classList.remove('lit');
  tour?.element.remove();
  tour?.leave();
  tour = undefined;
  writePreference(SEEN, '1');
}

const startTour = (): void => show(0);

/** Leads through the board once; afterwards the project menu has it. */
export function offerTour(): void {
  if (readPreference(SEEN) === '1') return;
  setTimeout(() => {
    // Whoever has begun something else is not to be interrupted.
    if (!isCovered()) startTour();
  }, START_AFTER_MS);
}

window.addEventListener('resize', () => tour && show(current));

publish({ startTour, endTour, tourOn: () => show(current + 1), tourBack: () => show(current - 1, -1) });
