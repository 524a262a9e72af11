/*
 * Shows the film's backgrounds in the composite dialog, lets one be chosen and has new ones
 * generated from a text. Every choice goes through `chooseBackground`, which stores it in the
 * dialog's data, redraws the cards and asks for a preview. `loadModels` fills the model and size
 * fields after the dialog has opened, and generating reads them. A generated picture is put on the
 * board first and only then offered to the dialog, so it is kept even if the dialog has been
 * closed meanwhile.
 */
import { answering, CANCELLED, refuse } from '../../../../core/answers.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { isBackgrounds } from '../../../../project/film-order.ts';
import { newShot } from '../../../../project/newShot.ts';
import { modelForStill } from '../../../../providers/modelChoice.ts';
import type { ImageModelEntry } from '../../../../providers/types.ts';
import { api } from '../../common/api.ts';
import { showIn } from '../../common/elements.ts';
import { loadOffer } from '../../common/modelOffer.ts';
import { hasKeyFor } from '../../common/neededKeys.ts';
import { publish } from '../../common/operations.ts';
import { option } from '../../common/options.ts';
import { paidWork } from '../../common/paidWork.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { nothing } from '../../common/film/asked.ts';
import { edit } from '../edit.ts';
import { toThumbSrc } from '../media.ts';
import { writeThroughMain } from '../persistence/throughMain.ts';
import { openProject, type BoardLayer, type BoardShot } from '../state.ts';
import { tellGenError } from '../../common/failures.ts';
import { filmSize, followModel, modelOptions } from '../stills/pickers.ts';
import { newLayer } from '../structure/structure.ts';
import { showChoice } from './preview.ts';
import { compositeDialog, control, type Background, type CompositeDialog } from './state.ts';

/** The film's own backgrounds: a layer of shots like any other, to which new ones are added. */

const SHORTEST_PROMPT = 3;
const LONGEST_DESC = 200;
const LONG_NOTICE_MS = 12_000;
/**
 * Goes to `paidWork` along with the order, as the question for someone who leaves the board before
 * the picture is there.
 */
const PLATE = {
  title: 'A background is still being generated. Leave the board?',
  message: 'It is paid for, and would not come to the board. The picture will lie in the project folder, in ai-generated.',
};

/**
 * Looked up anew at each use, through all acts; the first match counts. It is undefined until a
 * film has such a layer.
 */
const backgroundLayer = (): BoardLayer | undefined =>
  openProject()
    .acts.flatMap(({ layers }) => layers)
    .find(isBackgrounds);

/** A clip of the card moves; its still does not. */
const backgroundOf = ({ code, src, video }: BoardShot): Background => ({ path: video || src, name: code || 'BG', isImage: !video });

/**
 * The picture is the still even where the card stands for its clip. Whether it is pressed is told
 * by the path, so a background chosen as a file is marked too if a card has the same path.
 */
function card(shot: BoardShot, chosen: string): Markup {
  const { path, name, isImage } = backgroundOf(shot);
  return html`<button class="thumb" aria-pressed="${String(path === chosen)}" data-click="vcPickBoardBg" data-a0="s:${shot.id}">
    ${shot.src ? html`<img src="${toThumbSrc(shot)}" alt="" decoding="async">` : html`<i></i>`}<span>${name} · ${isImage ? 'image' : 'video'}</span></button>`;
}

function showBackgrounds(dialog: CompositeDialog): void {
  const { bg } = dialog.data;
  control(dialog, 'bg-name').textContent = bg ? `${bg.name} (${bg.isImage ? 'image' : 'video'})` : 'none selected';
  // Cards with neither still nor clip have nothing to put behind the footage and are left out.
  const shots = backgroundLayer()?.shots.filter(({ src, video }) => src || video) ?? [];
  showIn(control(dialog, 'board'), html`${shots.map((shot) => card(shot, bg?.path ?? ''))}`);
}

/**
 * The choice is stored before drawing, since `showBackgrounds` reads it from the dialog. Without a
 * background the cards are still drawn, but no preview is asked for.
 */
export function chooseBackground(dialog: CompositeDialog, bg: Background | undefined): void {
  dialog.data.bg = bg;
  showBackgrounds(dialog);
  if (bg) void showChoice(dialog);
}

function vcPickBoardBg(shotId: string): void {
  const shot = backgroundLayer()?.shots.find(({ id }) => id === shotId);
  if (shot) chooseBackground(compositeDialog(), backgroundOf(shot));
}

/** Keeps a new background on the board, where a clip can be made of it too. */
function addToBoard(src: string, prompt: string): boolean {
  // The layer has to lie in an act. Without one nothing is changed, and false lets the caller tell
  // where the picture is.
  const [firstAct] = openProject().acts;
  if (!firstAct) return false;
  edit('Add background', () => {
    let layer = backgroundLayer();
    if (!layer) {
      layer = { ...newLayer(firstAct), title: 'BG', name: 'BACKGROUNDS', note: 'composite backgrounds' };
      firstAct.layers.push(layer);
    }
    // With 8 shots in the layer the next code is “BG 09”, with 12 it is “BG 13”.
    const code = `BG ${String(layer.shots.length + 1).padStart(2, '0')}`;
    layer.shots.push(newShot({ src, code, desc: prompt.slice(0, LONGEST_DESC), model: 'BG', status: 'wip' }));
  });
  return true;
}

/**
 * Shared by `loadModels`, which replaces the list, and `showSizes`, which also runs when another
 * model is picked later.
 */
let models: readonly ImageModelEntry[] = [];

/** The dialog doesn't wait for them. */
export async function loadModels(dialog: CompositeDialog): Promise<void> {
  const offer = await answering(async () => ({ ok: true as const, ...(await loadOffer()) }));
  // The dialog may have been closed while the offer was loading.
  if (!offer.ok || !dialog.isOpen()) return;
  // Only a text is sent from here, so models that insist on a picture can't be used.
  models = offer.models.filter(({ requiresReference }) => !requiresReference);
  const { defaultImageModel, providers } = offer.settings;
  const wanted = [openProject().ai.image?.modelAnchor?.key ?? '', defaultImageModel];
  const hasKey = Object.values(providers).includes(true);
  const model = control(dialog, 'bg-model');
  // The notices have an empty value, which `vcBgGenerate` takes as no model and for which no sizes
  // are shown.
  model.innerHTML = (
    hasKey && models.length
      ? modelOptions(models, modelForStill({ models, wanted, withPictures: false })!.key)
      : option('', hasKey ? 'No text-to-image model available' : 'No image key set — see Settings', '')
  ).toString();
  control(dialog, 'bg-size').dataset.usual = filmSize(offer.settings);
  if (model.value) showSizes(dialog);
}

const showSizes = (dialog: CompositeDialog): void => followModel(control(dialog, 'bg-size'), models, control(dialog, 'bg-model').value);

async function vcBgGenerate(button: HTMLButtonElement): Promise<void> {
  const dialog = compositeDialog();
  // Compared after the wait, to see whether another background was chosen in the meantime.
  const before = dialog.data.bg;
  const [prompt, modelKey, size] = ['bg-prompt', 'bg-model', 'bg-size'].map((name) => control(dialog, name).value.trim()) as [string, string, string];
  if (prompt.length < SHORTEST_PROMPT) return toast('Describe the background first.');
  // The key is asked for before the model is checked: without a key there may be no model either,
  // and the missing key is what the user can act on.
  if (!(await working(button, '⏳ …', hasKeyFor('stills')))) return;
  if (!modelKey) return toast('No text-to-image model available.');
  // Whether the dialog is open is asked when the order's turn comes, so one closed by then is
  // refused before anything is generated.
  const order = paidWork(PLATE, () =>
    writeThroughMain('Generate background', nothing, async () =>
      dialog.isOpen() ? api.generateAsset({ prompt, modelKey, size, kind: 'bg' }) : refuse(CANCELLED),
    ),
  );
  const made = await working(button, '⏳ generating… (30 s to 2 min)', order);
  const path = 'relativePath' in made ? made.relativePath : undefined;
  // A failure is told but doesn't end the work: if the answer carries a path all the same, the
  // picture still goes to the board.
  if (!made.ok) tellGenError(made.error, prompt, 'Generation');
  if (!path) return;
  const isOnBoard = addToBoard(path, prompt);
  if (isOnBoard) toast('✓ Background added to the BACKGROUNDS layer');
  else toast(`⚠ There is no act for the new background. It is at ${path}.`, LONG_NOTICE_MS);
  if (!dialog.isOpen()) return;
  // Whoever has chosen another one meanwhile keeps that.
  if (dialog.data.bg === before) chooseBackground(dialog, { path, name: 'generated background', isImage: true });
  else showBackgrounds(dialog);
}

publish({ vcPickBoardBg, vcBgGenerate, vcBgSizes: () => showSizes(compositeDialog()) });
