/*
 * Runs the dialog that puts a shot's footage before another background. Opening it sets up the
 * dialog's data, and the handlers then fill in a foreground and a background, from which `readKey`
 * makes what is rendered. A foreground comes from a file, from the shot's own clip or from a paid
 * cutout, and each way ends in `chooseForeground`. Most handlers wait for something, so they check
 * afterwards that the dialog is still open before they touch it. Rendering writes through the main
 * process and closes the dialog when it succeeds.
 */
import { answering } from '../../../../core/answers.ts';
import { lastPathPart } from '../../../../core/fileNames.ts';
import { hasExtension, STILL_EXTS } from '../../../../core/mediaExtensions.ts';
import { api } from '../../common/api.ts';
import { openDialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { paidWork } from '../../common/paidWork.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { theLookOf } from '../../common/film/asked.ts';
import { storedPath } from '../importing/importedShots.ts';
import { telling } from '../importing/progress.ts';
import { findShot } from '../lookups.ts';
import { writeThroughMain } from '../persistence/throughMain.ts';
import { board } from '../state.ts';
import { failureOf, tellGenError } from '../../common/failures.ts';
import { hasKeyFor } from '../../common/neededKeys.ts';
import { chooseBackground, loadModels } from './backgrounds.ts';
import './improve.ts';
import { compositeFooter, compositeForm } from './markup.ts';
import './merge.ts';
import { arm, showChoice, showView } from './preview.ts';
import { compositeDialog, control, readKey, type Composite, type CompositeDialog, type Foreground } from './state.ts';

/** Footage before a new background becomes the clip of a shot. */

const READING_MS = 12_000;
const MATTE = {
  title: 'A subject is still being cut out. Leave the board?',
  message: 'It is paid for, and this dialog alone waits for it.',
};
/**
 * Containers that can carry an alpha channel. The ending doesn't prove that a file has one, so
 * another ending brings a warning and no refusal.
 */
const WITH_ALPHA = ['mov', 'webm', 'mkv'];

const isStill = (path: string): boolean => hasExtension(path, STILL_EXTS);

function openVideoComp(shotId: string): void {
  const shot = findShot(shotId);
  if (!shot) return;
  const { code, video, compBg } = shot;
  const dialog = openDialog<Composite>({
    title: `COMPOSITE / BG REPLACE — ${code}`,
    body: compositeForm(shotId, video !== ''),
    footer: compositeFooter,
    size: 'wide',
    data: { shotId, shotCode: code, view: 'footage', isPicking: false },
  });
  // Called even without an earlier background, since this also draws the cards of the board's
  // backgrounds.
  chooseBackground(dialog, compBg ? { path: compBg, name: 'last used', isImage: isStill(compBg) } : undefined);
  void loadModels(dialog);
}

/** A foreground that is see-through already needs no key, but has a matte to look at. */
function chooseForeground(dialog: CompositeDialog, fg: Foreground): void {
  dialog.data.fg = fg;
  arm(dialog, false);
  control(dialog, 'fg-name').textContent = fg.name;
  // Disabling the fieldset disables the colour, the sliders and the spill tick in one go.
  control<HTMLFieldSetElement>(dialog, 'key').disabled = fg.preKeyed;
  control(dialog, 'key-note').textContent = fg.preKeyed ? '✓ cut out already — no key needed' : 'the screen behind the subject';
  // The button is found by its `data-a0`, which has to stay as the form writes it. The form hides
  // it until a see-through foreground is chosen.
  control(dialog, 'views').querySelector<HTMLElement>('[data-a0="s:matte"]')!.hidden = !fg.preKeyed;
}

async function pickForeground(preKeyed: boolean): Promise<void> {
  const dialog = compositeDialog();
  const clip = await api.pickVideo();
  // Covers both a picker closed without a choice and a dialog closed while the picker was open.
  if (!clip || !dialog.isOpen()) return;
  const { path, name } = clip;
  if (preKeyed && !hasExtension(path, WITH_ALPHA)) {
    toast('⚠ That format usually has no alpha. Use ProRes4444 (.mov) or VP9 (.webm) with alpha.');
  }
  chooseForeground(dialog, { path, name: preKeyed ? `${name} (external alpha)` : name, preKeyed });
  // Whether it is see-through is seen there at once.
  await (preKeyed ? showView(dialog, 'matte') : showChoice(dialog));
}

function vcUseShotAsFg(): void {
  const dialog = compositeDialog();
  // The clip is looked up at the click, as the shot may have changed since the dialog was opened.
  const path = findShot(dialog.data.shotId)?.video;
  if (!path) return toast('No video on this shot');
  chooseForeground(dialog, { path, name: 'shot clip', preKeyed: false });
  void showChoice(dialog);
}

/** Where the subject of each clip lies that was cut out since the board was opened. */
const cutOut = new Map<string, string>();

const chooseIt = (path: string): string => `It is at ${path}: choose it as an external alpha clip.`;

/**
 * Checks for a foreground and a key, asks about the cost, has the subject cut out and makes the
 * result the new foreground. Each check comes before the paid call, so that stopping early costs
 * nothing.
 */
async function vcAiMatte(button: HTMLButtonElement): Promise<void> {
  const dialog = compositeDialog();
  const { fg, shotCode } = dialog.data;
  if (!fg) return toast('Pick a foreground clip first');
  if (!(await working(button, '⏳ …', hasKeyFor('matte')))) return;
  const sending = `“${fg.name}” is sent to fal, which finds the subject and removes everything else. It takes a few minutes and costs credits.`;
  // What is a shot's clip at first is chosen as a file once its composite has taken that place.
  const clip = storedPath(fg.path, board.projectFolder);
  // A clip that was cut out before gets another question, which names the earlier result so that
  // it needn't be paid for twice. That question has no `skipKey`, which the first one has.
  const known = cutOut.get(clip);
  const isWanted = await ask(
    known
      ? { title: 'Cut the subject out once more?', message: `“${fg.name}” is cut out already. ${chooseIt(known)}\n\nOtherwise ${sending}`, yes: 'Cut out again' }
      : { title: 'Cut the subject out?', message: sending, yes: 'Cut out', skipKey: 'zemro-matte-unasked' },
  );
  if (!isWanted || !dialog.isOpen()) return;
  const made = await working(button, '⏳ matting… (up to a few min)', paidWork(MATTE, () => answering(() => api.aiMatte({ fgPath: fg.path, shotCode }))));
  if (!made.ok) return tellGenError(made.error, '', 'AI matte');
  const { mattePath: path } = made;
  // Noted before the dialog is checked, so that a result that arrives too late for it is still
  // known the next time.
  cutOut.set(clip, path);
  // Compares the object, not the path: choosing even the same file again makes a new foreground,
  // and the late result doesn't replace it.
  if (!dialog.isOpen() || dialog.data.fg !== fg) {
    return toast(`✓ “${fg.name}” is cut out. ${chooseIt(path)}`, READING_MS);
  }
  chooseForeground(dialog, { path, name: 'AI-matted clip', preKeyed: true });
  await showView(dialog, 'matte');
}

function vcUseShotVideoBg(): void {
  const dialog = compositeDialog();
  const path = findShot(dialog.data.shotId)?.video;
  if (path) chooseBackground(dialog, { path, name: "this shot's AI video", isImage: false });
}

async function vcPickBg(): Promise<void> {
  const dialog = compositeDialog();
  const file = await telling(api.pickImage());
  if (!file || !dialog.isOpen()) return;
  if (file.problem) return toast(`✕ ${file.problem}`);
  // An image and a clip come from the same picker, so the ending of the file decides which it is.
  chooseBackground(dialog, { path: file.path, name: lastPathPart(file.path), isImage: isStill(file.path) });
}

async function vcRender(button: HTMLButtonElement): Promise<void> {
  const dialog = compositeDialog();
  const { shotId, shotCode, fg } = dialog.data;
  const key = readKey(dialog);
  // There is no key until both parts are chosen; the message names the one that is missing, the
  // foreground first.
  if (!key) return toast(fg ? 'Pick a background first' : 'Pick a foreground clip first');
  const keepAudio = control(dialog, 'audio').checked;
  const made = await working(button, '⏳ rendering…', writeThroughMain('Composite', theLookOf(shotId), () => api.compositeRender({ ...key, shotId, shotCode, keepAudio })));
  // The dialog stays open after a failure, so the choices needn't be made again.
  if (!made.ok) return toast(failureOf('Composite', made.error), READING_MS);
  dialog.close();
  toast('✓ Composite saved to the shot', 4000);
}

publish({
  openVideoComp, vcUseShotAsFg, vcAiMatte, vcUseShotVideoBg, vcPickBg, vcRender,
  // Both buttons share one method and differ in whether the clip is taken as cut out already.
  vcPickFg: () => pickForeground(false),
  vcExternalAlpha: () => pickForeground(true),
});
