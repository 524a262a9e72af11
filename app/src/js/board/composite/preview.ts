/*
 * Keeps the picture beside the composite form in step with the chosen clips, view and key
 * settings. The handlers change the dialog's data and end in `showView`, which sets the view and
 * calls `showFrame`; that runs at most one loop per dialog and asks `frameOf` for pictures until
 * nothing has changed since the last request. The eyedropper closes the circle: it reads a pixel
 * of the shown footage and types it into the colour field. The `alt` of the picture holds the view
 * it belongs to, and the eyedropper depends on that.
 */
import { answering } from '../../../../core/answers.ts';
import type { ClipFrame } from '../../../../generation/types.ts';
import { api } from '../../common/api.ts';
import { typeInto } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { toSrc } from '../media.ts';
import { colourOf, SCREENS, screenOf } from './key.ts';
import { compositeDialog, control, readKey, type Composite, type CompositeDialog, type View } from './state.ts';

/** One frame beside the form: the footage, what the key leaves of it, or its matte. */

/** The first frames are often black. */
const AT_SECONDS = 0.2;

const FAILED: Readonly<Record<View, string>> = Object.freeze({
  footage: 'Could not read clip', key: 'Preview failed', matte: 'Matte view failed',
});

/**
 * The composite needs both clips, so the key view with one of them missing falls through to the
 * plain picture. With an image as background and no foreground, that image is shown directly,
 * without extracting anything. The last line relies on `showFrame` having returned early when
 * neither clip is chosen.
 */
async function frameOf(dialog: CompositeDialog): Promise<ClipFrame> {
  const { fg, bg, view } = dialog.data;
  const key = readKey(dialog);
  if (view === 'key' && key) return api.compositePreview({ ...key, previewSec: AT_SECONDS });
  if (!fg && bg?.isImage) return { ok: true, dataUrl: toSrc(bg.path) };
  return api.extractFrame({ src: (fg ?? bg)!.path, atSec: AT_SECONDS, alpha: view === 'matte' });
}

/**
 * Words and picture exclude each other: any text hides the frame, and an empty string brings it
 * back.
 */
function tellInPicture(dialog: CompositeDialog, words: string): void {
  control(dialog, 'hint').textContent = words;
  control(dialog, 'frame').hidden = words !== '';
}

/**
 * Slider, colour and background changes are left out on purpose of this comparison: a frame that
 * is slightly behind them is still shown while the next is fetched, so the picture keeps moving
 * during a drag.
 */
const isSame = (one: Composite, other: Composite): boolean => one.fg === other.fg && one.view === other.view;

/** The dialogs that wait for a frame, and whether something was changed since it was asked for. */
const asking = new Map<CompositeDialog, { isStale: boolean }>();

/** Shows the frame anew. While a slider moves, one frame after the other is asked for, and not one for each step. */
async function showFrame(dialog: CompositeDialog): Promise<void> {
  const { data } = dialog;
  if (!data.fg && !data.bg) return;
  const running = asking.get(dialog);
  // The loop already running picks the change up, so this call returns before the new frame is
  // there.
  if (running) return void (running.isStale = true);
  // Starts out stale so that the loop runs at least once.
  const run = { isStale: true };
  asking.set(dialog, run);
  const stage = control(dialog, 'stage');
  stage.ariaBusy = 'true';
  if (control(dialog, 'frame').hidden) tellInPicture(dialog, 'Loading frame…');
  while (run.isStale && dialog.isOpen()) {
    // Cleared before the request, not after it: a change during the wait sets it again and earns
    // another round. Ten slider steps during one request therefore lead to one further request,
    // not ten.
    run.isStale = false;
    // `data` is changed in place by the handlers, so a copy is needed to know afterwards what was
    // asked for.
    const asked = { ...data };
    const frame = await answering(() => frameOf(dialog));
    // Another choice was made meanwhile, and its frame is next.
    if (!isSame(asked, data)) continue;
    if (frame.ok) Object.assign(control<HTMLImageElement>(dialog, 'frame'), { src: frame.dataUrl, alt: data.view });
    tellInPicture(dialog, frame.ok ? '' : `${FAILED[data.view]}: ${frame.error}`);
  }
  // Nothing is awaited between the last test of `isStale` and this line, so no change can slip in
  // unnoticed. A later call finds no entry and starts a new loop.
  asking.delete(dialog);
  stage.ariaBusy = 'false';
}

export function showView(dialog: CompositeDialog, view: View): Promise<void> {
  dialog.data.view = view;
  // Only footage has the original colours to pick from, so any other view puts the eyedropper
  // away.
  if (view !== 'footage') arm(dialog, false);
  for (const button of control(dialog, 'views').querySelectorAll<HTMLElement>('[data-a0]')) {
    button.ariaPressed = String(button.dataset.a0 === `s:${view}`);
  }
  return showFrame(dialog);
}

/** What a choice leads to: the composite as soon as there is one. */
export const showChoice = (dialog: CompositeDialog): Promise<void> => showView(dialog, readKey(dialog) ? 'key' : 'footage');

function vcShow(view: View): void {
  const dialog = compositeDialog();
  const { fg, bg } = dialog.data;
  if (!fg) return toast('Pick a foreground clip first');
  if (view === 'key' && !bg) return toast('Pick a background first');
  void showView(dialog, view);
}

/** Shows what the sliders and colours do while they change. */
function vcKeyChanged(): void {
  const dialog = compositeDialog();
  // The preset buttons are marked even while a clip is missing and no composite can be shown.
  showScreen(dialog);
  if (readKey(dialog)) void showView(dialog, 'key');
}

function showScreen(dialog: CompositeDialog): void {
  const chosen = control(dialog, 'colour').value;
  for (const button of dialog.element.querySelectorAll<HTMLElement>('[data-click=vcPreset]')) {
    // `data-a0` holds the preset's name behind the two characters `s:`, which are cut off before
    // the lookup.
    button.ariaPressed = String(SCREENS[button.dataset.a0!.slice(2) as keyof typeof SCREENS] === chosen);
  }
}

const vcPreset = (kind: keyof typeof SCREENS): void => typeInto(control(compositeDialog(), 'colour'), SCREENS[kind]);

export function arm(dialog: CompositeDialog, isPicking: boolean): void {
  dialog.data.isPicking = isPicking;
  control(dialog, 'eyedropper').ariaPressed = String(isPicking);
  control(dialog, 'stage').classList.toggle('picking', isPicking);
}

function vcToggleEyedrop(): void {
  const dialog = compositeDialog();
  if (!dialog.data.fg) return toast('Load a foreground clip first');
  arm(dialog, !dialog.data.isPicking);
  // `showView` leaves the eyedropper armed for footage, so arming first and switching the view
  // afterwards is fine.
  if (dialog.data.isPicking) void showView(dialog, 'footage');
}

function vcPickColour({ clientX, clientY }: PointerEvent, frame: HTMLImageElement): void {
  const dialog = compositeDialog();
  // The frame from before may still be shown.
  if (!dialog.data.isPicking || frame.alt !== 'footage') return;
  const { left, top, width, height } = frame.getBoundingClientRect();
  const canvas = new OffscreenCanvas(1, 1);
  const pixel = canvas.getContext('2d')!;
  // Converts the click from displayed to natural pixels. With a 1920 pixel wide frame shown 480
  // wide, a click 120 from its left edge gives 120 / 480 * 1920 = 480.
  const [x, y] = [((clientX - left) / width) * frame.naturalWidth, ((clientY - top) / height) * frame.naturalHeight];
  // The canvas holds a single pixel, so the frame is shifted left and up until the wanted pixel
  // lies at 0, 0. Rounding down keeps the shift on whole pixels, so neighbouring colours are not
  // blended in.
  pixel.drawImage(frame, -Math.floor(x), -Math.floor(y));
  const colour = colourOf(pixel.getImageData(0, 0, 1, 1).data.subarray(0, 3));
  arm(dialog, false);
  typeInto(control(dialog, 'colour'), colour);
  toast(`Key colour picked: ${colour} (${screenOf(colour).spillType} screen)`);
}

publish({
  vcShow, vcKeyChanged, vcPreset, vcToggleEyedrop, vcPickColour,
  vcFrameFailed: () => tellInPicture(compositeDialog(), 'This picture can’t be shown. Is its file still there?'),
});
