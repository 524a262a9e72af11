import { answering } from '../../../../core/answers.ts';
import { count } from '../../../../core/count.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { withoutExtension } from '../../../../core/fileNames.ts';
import { clock } from '../../../../core/lengths.ts';
import type { SplitClip, SplitProgress, SplitSegment, SplitWish } from '../../../../generation/types.ts';
import { api } from '../../common/api.ts';
import { openDialog, topDialog, type Dialog } from '../../common/dialog.ts';
import { assetUrl } from '../../common/mediaAddresses.ts';
import { publish } from '../../common/operations.ts';
import { paidWork } from '../../common/paidWork.ts';
import { keepArrows, letGo } from '../../common/playing.ts';
import { progressToast, toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { shotSeconds } from '../clipFrames.ts';
import { cardOf, reveal } from '../drawing/index.ts';
import { edit } from '../edit.ts';
import { createShotFromImagePath } from '../importing/index.ts';
import { findLayer } from '../lookups.ts';
import type { BoardLayer } from '../state.ts';
import { sceneStrip, splitFooter, splitForm } from './markup.ts';

/** A finished edit becomes shots, one for each of its scenes. */

type Splitting = { layerId: string; clip?: { path: string; name: string }; player?: HTMLVideoElement };

const NAME_LENGTH = 18;
const LAYER_GONE = 'Layer not found.';
const SHOTS = {
  title: 'A clip is still being split. Leave the board?',
  message: 'Its scenes would not become shots, and it would have to be split again.',
};

/** The dialog whose request is under way; it may be closed by now. */
let asking: Dialog<Splitting> | undefined;
const notice = progressToast();

const control = ({ element }: Dialog, name: string): HTMLInputElement => element.querySelector(`#cs-${name}`)!;

function openClipSplit(layerId: string): void {
  if (!findLayer(layerId)) return toast(LAYER_GONE);
  openDialog<Splitting>({
    title: 'SPLIT LONG CLIP INTO SHOTS',
    body: splitForm,
    footer: splitFooter,
    size: 'wide',
    data: { layerId },
  });
}

/** What was found no longer holds for what is chosen now. */
function csForget(dialog = topDialog<Splitting>()!): void {
  tellResult(dialog, '');
  control(dialog, 'scenes').replaceChildren();
}

function tellResult(dialog: Dialog, words: Markup | string, tone = ''): void {
  const result = control(dialog, 'result');
  result.dataset.tone = tone;
  result.innerHTML = html`${words}`.toString();
}

/** Marks the scene that is played. */
function follow(dialog: Dialog<Splitting>): void {
  const { currentTime } = dialog.data.player!;
  const scenes = [...control(dialog, 'scenes').children] as HTMLElement[];
  const now = scenes.findLast(({ dataset }) => Number(dataset.start) <= currentTime + 0.01);
  for (const scene of scenes) scene.toggleAttribute('aria-current', scene === now);
}

function showClip(dialog: Dialog<Splitting>, path: string): void {
  const { data } = dialog;
  if (data.player) letGo(data.player);
  const player = document.createElement('video');
  Object.assign(player, { className: 'picture', controls: true, playsInline: true, src: assetUrl(path) });
  player.addEventListener('timeupdate', () => follow(dialog));
  player.addEventListener('error', () => {
    if (data.player !== player || !dialog.isOpen()) return;
    player.replaceWith(Object.assign(document.createElement('p'), {
      className: 'picture', textContent: 'This clip can’t be played here. It may still be possible to split it.',
    }));
  });
  keepArrows(player);
  data.player = player;
  control(dialog, 'clip').replaceChildren(player);
}

async function csPickClip(): Promise<void> {
  const dialog = topDialog<Splitting>()!;
  const clip = await api.pickVideo();
  if (!clip || !dialog.isOpen()) return;
  dialog.data.clip = clip;
  Object.assign(control(dialog, 'name'), { textContent: clip.name, title: clip.path });
  csForget(dialog);
  showClip(dialog, clip.path);
}

function csPlayScene(start: number): void {
  const { player } = topDialog<Splitting>()!.data;
  if (!player) return;
  player.currentTime = start;
  player.play().catch(() => undefined);
}

function progressWords({ stage, done, total }: SplitProgress): string {
  if (stage === 'probe') return 'Reading clip…';
  if (stage === 'detect') return `Detecting cuts… ${Math.round((100 * done) / total)}% (this scans the whole clip once)`;
  return `Cutting segment ${Math.min(done + 1, total)} / ${total}…`;
}

api.onClipSplitProgress((progress) => {
  if (!asking) return;
  if (!asking.isOpen()) return notice.tell(progressWords(progress));
  const box = control(asking, 'progress');
  box.hidden = false;
  box.querySelector('output')!.textContent = progressWords(progress);
  Object.assign(box.querySelector('progress')!, { max: progress.total, value: progress.done });
});

/** One at a time, of both buttons: they share the clip and the place for what they tell. */
async function ask(dialog: Dialog<Splitting>, button: HTMLButtonElement, words: string, wish: Partial<SplitWish>): Promise<SplitClip | undefined> {
  const { clip } = dialog.data;
  if (!clip) return void toast('Choose a clip first.');
  if (asking === dialog) return undefined;
  asking = dialog;
  csForget(dialog);
  const [threshold, minLen] = ['threshold', 'shortest'].map((name) => Number(control(dialog, name).value));
  const answer = await working(button, words, answering<SplitClip>(() => api.splitClipToShots({ src: clip.path, threshold, minLen, ...wish })));
  if (asking === dialog) {
    asking = undefined;
    notice.end();
  }
  control(dialog, 'progress').hidden = true;
  if (!answer.ok) tellResult(dialog, `✕ ${answer.error}`, 'danger');
  return answer;
}

async function csDetect(button: HTMLButtonElement): Promise<void> {
  const dialog = topDialog<Splitting>()!;
  const found = await ask(dialog, button, '⏳ Detecting…', { detectOnly: true });
  if (!found?.ok) return;
  const { count: shots, totalDuration, segments } = found;
  tellResult(dialog, html`✓ <b>${count(shots, 'shot')}</b> detected in ${clock(totalDuration)} min — adjust
    sensitivity/length and re-detect, or split now.`);
  control(dialog, 'scenes').innerHTML = sceneStrip(segments).toString();
}

function addShots(layer: BoardLayer, clipName: string, segments: readonly SplitSegment[]): void {
  const base = withoutExtension(clipName).toUpperCase().slice(0, NAME_LENGTH) || 'CLIP';
  for (const [index, { video = '', poster = '', duration }] of segments.entries()) {
    // Shots are named after files; without an ending, a dot in the clip's own name would be taken for its.
    const name = `${base} ${String(index + 1).padStart(2, '0')}.mp4`;
    createShotFromImagePath(layer, { path: poster, name, duration: shotSeconds(duration) }, video);
  }
}

async function csSplit(button: HTMLButtonElement): Promise<void> {
  const dialog = topDialog<Splitting>()!;
  const { layerId, clip } = dialog.data;
  if (clip && !findLayer(layerId)) return toast(LAYER_GONE);
  const made = await paidWork(SHOTS, () => ask(dialog, button, '⏳ SPLITTING…', {}));
  if (!made) return;
  if (!made.ok) return dialog.isOpen() ? undefined : toast(`✕ ${clip!.name} was not split: ${made.error}`);
  const layer = findLayer(layerId);
  if (!layer) return toast(`${LAYER_GONE} The clips are in ${made.dir}.`, 8000);
  const first = layer.shots.length;
  edit('Split clip into shots', () => addShots(layer, clip!.name, made.segments));
  dialog.close();
  reveal(cardOf(layer.shots[first]!.id));
  toast(`✓ ${made.count} SHOTS CREATED from ${clip!.name}`, 4000);
}

publish({ openClipSplit, csPickClip, csForget: () => csForget(), csPlayScene, csDetect, csSplit });
