/*
 * Opens a dialog that orders a changed version of a picture, then a second one that asks where the
 * result goes. The dialog's data carries the shot's id, the models and the base, while
 * instruction, model and size are read from the controls at the moment of ordering. Shots are
 * looked up by id again after each longer wait, since the film may have changed. Presets live in a
 * preference and are parsed anew whenever they are needed.
 */
import { answering, messageOf } from '../../../../../core/answers.ts';
import { castPhotos } from '../../../../../film/prompts/shotReferences.ts';
import { refCapFor } from '../../../../../film/prompts/refSlots.ts';
import { filmsModel } from '../../../../../generation/shotGen/orders.ts';
import { modelOf, refModels } from '../../../../../providers/modelChoice.ts';
import type { ImageModelEntry } from '../../../../../providers/types.ts';
import { api } from '../../../common/api.ts';
import { isBusy, whenFree } from '../../../common/busy.ts';
import { closeDialog, openDialog, topDialog, type Dialog } from '../../../common/dialog.ts';
import { showIn, typeInto } from '../../../common/elements.ts';
import { oneAtATime } from '../../../common/oneAtATime.ts';
import { publish } from '../../../common/operations.ts';
import { readPreference, writePreference } from '../../../common/preferences.ts';
import { askText } from '../../../common/questions.ts';
import { toast } from '../../../common/toast.ts';
import { editCard } from '../../editCard.ts';
import { bringHome } from '../../homeless.ts';
import { findShot } from '../../lookups.ts';
import { reloadProjectFromDisk } from '../../persistence/index.ts';
import { openProject, type BoardShot } from '../../state.ts';
import { tellGenError } from '../../../common/failures.ts';
import { offerWithKey } from '../opening.ts';
import { filmSize, followModel, sizeOfPicture } from '../pickers.ts';
import { readPicture } from '../readPicture.ts';
import { whileMaking } from '../running.ts';
import { presetOptions, rebuildFooter, rebuildForm, variantBody, variantFooter } from './markup.ts';
import { presetsIn, withPreset } from './presets.ts';

/** Changes in a picture only what an instruction names. The shot stays as it is until its user puts the result somewhere. */

const PRESETS = 'zemroEditPresets';
/**
 * Counted after trimming, so two letters and a space are still too short.
 */
const SHORTEST = 3;
const READING_MS = 8000;

type Rebuilding = {
  shotId: string;
  models: readonly ImageModelEntry[];
  /** A path or a data address in place of the shot's still. */
  base: string;
};

/**
 * A data address goes before a path where both are given; the origin line below keeps the same
 * order.
 */
type Given = { baseDataUrl?: string; baseImage?: string; instruction?: string };

/**
 * The prefix “ie-” ties these names to the ids in the form's markup. A control that the form left
 * out comes back as null in spite of the type, which is why some callers check.
 */
const controlOf = <T extends HTMLElement = HTMLInputElement>({ element }: Dialog, name: string): T =>
  element.querySelector<T>(`#ie-${name}`)!;

/** Beside the base, which takes one of a model's places. */
const roomFor = (models: readonly ImageModelEntry[], key: string): number => refCapFor(modelOf(models, key)!) - 1;

/**
 * Without a limit it serves for counting; with one it yields no more photos than the model has
 * places for.
 */
const castPhotosOf = (shot: BoardShot, room = Infinity): string[] => castPhotos(openProject(), shot, room).map(({ path }) => path);

function originOf({ baseDataUrl, baseImage }: Given, { src }: BoardShot): string {
  if (baseDataUrl) return 'Using the 3D viewport render as the base — locked camera/composition.';
  if (baseImage) return 'Using the selected earlier version as the base.';
  return src ? "Using the shot's current image." : '⚠ This shot has no image yet — upload one to rebuild.';
}

/**
 * Leaves quietly when there is no key or the shot is gone, but says so when no model can edit. The
 * base stays empty in the dialog's data if nothing was given, so that the order later takes the
 * still that the shot has by then. The size is measured from the base picture, and the film's size
 * stands in where that picture can't be shown.
 */
export const openEditImageGen = oneAtATime(async (shotId: string, given: Given = {}): Promise<void> => {
  const offer = await offerWithKey();
  const shot = offer && findShot(shotId);
  if (!shot) return;
  const models = refModels(offer.models);
  if (!models.length) return toast('No edit-capable model available — check your provider/key.');
  const base = given.baseDataUrl || given.baseImage || '';
  openDialog<Rebuilding>({
    title: `REBUILD IMAGE — ${shot.code}`,
    body: rebuildForm({
      base: base || shot.src,
      origin: originOf(given, shot),
      instruction: given.instruction ?? '',
      models,
      modelKey: filmsModel(openProject(), { models: offer.models, usual: offer.settings.defaultImageModel }, true)!.key,
      size: (await sizeOfPicture(base || shot.src)) || filmSize(offer.settings),
      photos: castPhotosOf(shot).length,
      presets: presetsIn(readPreference(PRESETS)),
    }),
    footer: rebuildFooter,
    size: 'wide',
    data: { shotId, models, base },
  });
});

/** Follows the model with its sizes, and with how many pictures it looks at. */
function showRebuild(): void {
  const dialog = topDialog<Rebuilding>()!;
  const { shotId, models } = dialog.data;
  const key = controlOf(dialog, 'model').value;
  followModel(controlOf(dialog, 'size'), models, key);
  const shot = findShot(shotId);
  const fit = controlOf(dialog, 'fit');
  // The line about fitting is in the form only if the shot had cast photos at opening, and the
  // tick box stands and falls with it. Leaving here keeps the next lines from reading a box that
  // isn't there.
  if (!shot || !fit) return;
  // One place is already the base's: a model that takes 4 pictures has room for 3, so a shot with
  // 5 photos gets the warning with a 3 in it.
  const room = roomFor(models, key);
  const isTooFew = controlOf(dialog, 'cast').checked && room < castPhotosOf(shot).length;
  fit.textContent = isTooFew ? `⚠ This model takes only ${room} of them beside the base image.` : '';
}

/**
 * The file input itself is hidden; this opens its chooser from the visible button.
 */
const chooseRebuildBase = (): void => topDialog()!.element.querySelector<HTMLElement>('input[type=file]')!.click();

async function takeRebuildBase({ files }: HTMLInputElement): Promise<void> {
  const dialog = topDialog<Rebuilding>()!;
  const [file] = files ?? [];
  if (!file) return;
  try {
    // Assigned only once the file has proved to be a picture, so a failed upload leaves the
    // earlier base in place.
    dialog.data.base = await readPicture(file);
  } catch (error) {
    return toast(`✕ ${messageOf(error)}`);
  }
  controlOf<HTMLImageElement>(dialog, 'base').src = dialog.data.base;
  controlOf(dialog, 'origin').textContent = `Uploaded: ${file.name}`;
  const size = await sizeOfPicture(dialog.data.base);
  // Measuring takes a moment in which the dialog can be closed; its pickers are then left alone.
  if (!dialog.isOpen()) return;
  const picker = controlOf(dialog, 'size');
  // Emptied on purpose: a size that is still chosen would win over the shape of the new picture.
  // With no choice left, the measured size in data-usual decides, and it goes on deciding when the
  // model is changed later.
  Object.assign(picker, { value: '' }).dataset.usual = size;
  followModel(picker, dialog.data.models, controlOf(dialog, 'model').value);
}

/**
 * Checks the wish, orders it and shows the result in a dialog of its own. The shot's still is not
 * replaced here; that waits for a button in the second dialog.
 */
async function rebuildStill(): Promise<void> {
  const dialog = topDialog<Rebuilding>()!;
  const { shotId, base } = dialog.data;
  const shot = findShot(shotId);
  if (!shot) return;
  const valueOf = (name: string): string => controlOf(dialog, name).value.trim();
  const instruction = valueOf('instruction');
  if (instruction.length < SHORTEST) return toast('Describe what to change first.');
  // An uploaded or given base comes first, else the still that the shot has now.
  const baseImage = base || shot.src;
  if (!baseImage) return toast('No base image — upload one first.');
  const modelKey = valueOf('model');
  // Cast photos go along only if the box is there and ticked, cut to the places that the chosen
  // model has beside the base.
  const wish = {
    shotId, instruction, baseImage,
    modelKey,
    size: valueOf('size'),
    extraRefs: controlOf(dialog, 'cast')?.checked ? castPhotosOf(shot, roomFor(dialog.data.models, modelKey)) : [],
  };
  const made = await whileMaking(dialog, { making: 'still', shotId, caption: 'REBUILDING…', footer: rebuildFooter }, () =>
    answering(() => api.editImage(wish)),
  );
  // Comes before the search for the picture among the shot's versions, which needs the film as it
  // is after the order.
  await reloadProjectFromDisk();
  const bought = 'bought' in made ? made.bought : undefined;
  // A failed answer can still name a picture that was bought. If that one finds its place with the
  // shot, the run goes on as a success, with path and model taken from the purchase; otherwise the
  // error is told and the dialog stays for another try.
  const isHome = bought && bringHome(shotId, bought);
  if (!made.ok && !isHome) return tellGenError(made.error, instruction);
  const { relativePath, modelLabel } = made.ok ? made : { relativePath: bought!.path, modelLabel: bought!.model };
  // Must be asked before closing, since afterwards this dialog can't be the top one.
  const isAwaited = topDialog() === dialog;
  dialog.close();
  // The user has turned to something else meanwhile, so the result waits until that is finished
  // and doesn't open over it.
  if (!isAwaited && isBusy()) {
    toast(`✓ The rebuilt picture of ${shot.code} is shown once you are done here.`, READING_MS);
    await whenFree();
  }
  openDialog({
    title: `REBUILT — ${shot.code}`,
    body: variantBody(relativePath, modelLabel),
    footer: variantFooter(shotId, relativePath, modelLabel),
    size: 'max',
    // It is paid for, and Escape is pressed quickly.
    onClose: () => isLeftOver(shotId, relativePath) && toast(`The rebuilt picture was not used. It is in the Image versions of ${shot.code}.`, READING_MS),
  });
}

/** Whether a picture is among the shot's versions alone. */
function isLeftOver(shotId: string, path: string): boolean {
  // False as well when the shot is gone, or when the picture already serves as still or last
  // frame.
  const shot = findShot(shotId);
  return shot !== null && shot.src !== path && shot.srcLast !== path && shot.versions.some((version) => version.path === path);
}

function discardRebuilt(shotId: string, path: string): void {
  const shot = findShot(shotId);
  // Takes the version away before closing: the dialog's onClose asks the same question, and would
  // otherwise announce the picture as unused. A picture that is in use somewhere is not touched.
  if (shot && isLeftOver(shotId, path)) editCard('Discard rebuilt image', shot, { versions: shot.versions.filter((version) => version.path !== path) });
  closeDialog();
}

/**
 * Starts from the shot's own still with an empty instruction; neither the last result nor an
 * earlier base is carried over.
 */
function rebuildAgain(shotId: string): Promise<void> {
  closeDialog();
  return openEditImageGen(shotId);
}

function appendPreset(): void {
  const dialog = topDialog()!;
  // The placeholder has an empty value, and Number('') would be 0, the first preset. NaN finds no
  // entry, so nothing is added.
  const preset = presetsIn(readPreference(PRESETS))[Number(controlOf(dialog, 'preset').value || NaN)];
  const field = controlOf(dialog, 'instruction');
  // “make it night” and a preset “foggy” become “make it night, foggy”; an empty field gets the
  // preset without a comma.
  if (preset) typeInto(field, [field.value.trim(), preset.text].filter(Boolean).join(', '));
}

async function savePreset(): Promise<void> {
  const dialog = topDialog()!;
  // Read before the name is asked for, so the preset holds the words that stood there when Save
  // was pressed.
  const text = controlOf(dialog, 'instruction').value.trim();
  if (text.length < SHORTEST) return toast('Type a prompt first, then Save.');
  const name = await askText({ title: 'SAVE PROMPT PRESET', label: 'Preset name', yes: 'Save' });
  if (!name) return;
  writePreference(PRESETS, withPreset(readPreference(PRESETS), { name, text }));
  // The options are drawn anew as a whole because their values are positions in the list, and
  // these shift once the oldest preset drops out.
  showIn(controlOf(dialog, 'preset'), presetOptions(presetsIn(readPreference(PRESETS))));
  toast('✓ Preset saved');
}

publish({ openEditImageGen, showRebuild, chooseRebuildBase, takeRebuildBase, rebuildStill, rebuildAgain, discardRebuilt, appendPreset, savePreset });
