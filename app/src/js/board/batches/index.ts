/*
 * Opens the dialog that orders many stills, keeps its list of orders up to date, and starts the
 * batch. The state lives in the data of the dialog: the shots, the models on offer and who makes
 * the stills. Both the list and the start go through `batchOf`, which works the batch out anew
 * from the open project, so what is sent follows the same rules as what was shown. The operations
 * published at the end are those that the markup names.
 */
import { count } from '../../../../core/count.ts';
import { shownBy } from '../../../../generation/shotGen/history.ts';
import { batchOrder, filmsMakers, usualModel, type Makers } from '../../../../generation/shotGen/orders.ts';
import { isEmpty, NOTHING_TO_DRAW } from '../../../../film/shots/paidWork.ts';
import type { Shown } from '../../../../generation/types.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { api } from '../../common/api.ts';
import { changesSince } from '../../common/changesSince.ts';
import { openDialog, topDialog, type Dialog } from '../../common/dialog.ts';
import { showIn } from '../../common/elements.ts';
import { acceptsLostRefs } from '../../common/lostRefs.ts';
import type { Offer } from '../../common/modelOffer.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { findShots } from '../lookups.ts';
import { selectedShots } from '../selection/index.ts';
import { openProject, type BoardShot } from '../state.ts';
import { filmWide, filmWords, keepWords } from '../stills/filmLook.ts';
import { followFilm, readFields, type Fields } from '../stills/following.ts';
import { lookForFiles, missingFiles } from '../stills/missingFiles.ts';
import { offerWithKey } from '../stills/opening.ts';
import { filmSize, followModel } from '../stills/pickers.ts';
import { batchFooter, batchForm, batchOrders } from './markup.ts';
import { runBatch } from './running.ts';

/** Stills for many shots in one go. */

type Words = { look: string; stylePrefix: string; characterContext: string };

type Asking = Pick<Offer, 'models'> & {
  shots: Shown[];
  /** The model that the picker shows, and who makes the batch: until somebody picks one, those of the film. */
  shown: string;
  makers: Makers;
  /** The fields as the film filled them in. */
  opened?: Words;
};

/**
 * A shot can count as missing although it has a `src`, if its status says so.
 */
const isMissing = ({ status, src }: BoardShot): boolean => status === 'missing' || !src;

/**
 * Takes the id without its prefix, so `size` finds `#bg-size`, and searches this dialog alone.
 */
const controlOf = ({ element }: Dialog, name: string): HTMLInputElement & HTMLSelectElement => element.querySelector(`#bg-${name}`)!;

const valueOf = (dialog: Dialog, name: string): string => controlOf(dialog, name).value.trim();

const WORDS: Fields<Words> = Object.freeze({ look: '#bg-look', stylePrefix: '#bg-style', characterContext: '#bg-char' });

/** The batch as it would be ordered now. */
function batchOf(dialog: Dialog<Asking>) {
  // The dialog keeps the shots as they were when it opened. They are looked up again by id, so
  // that edits made on the board since then count.
  const { shots, makers, models } = dialog.data;
  const size = valueOf(dialog, 'size');
  return batchOrder(openProject(), findShots(shots.map(({ id }) => id)), makers, { models, missing: missingFiles, size });
}

/**
 * A change in the form calls this without a dialog and means the topmost one; `followFilm` gets a
 * callback bound to its own.
 */
function showBatchOrders(dialog = topDialog<Asking>()!): void {
  const { data } = dialog;
  const modelKey = valueOf(dialog, 'model');
  // Has to come before `batchOf`, which reads the size from this very control.
  followModel(controlOf(dialog, 'size'), data.models, modelKey);
  // A new size alone leaves the makers as they are. Once another model is picked, it makes the
  // whole batch; going back to the first one then orders that model for all shots, and does not
  // bring back the makers of the film.
  if (modelKey !== data.shown) Object.assign(data, { shown: modelKey, makers: { modelKey } });
  const { orders, lost } = batchOf(dialog);
  showIn(controlOf(dialog, 'orders'), batchOrders(orders, lost, openProject().characters.length > 0));
}

/** For the given shots, or for all that have no still yet. */
const openBatchImageGen = oneAtATime(async (chosen: readonly BoardShot[] = []): Promise<void> => {
  const offer = await offerWithKey();
  if (!offer) return;
  const film = openProject();
  const isChosen = chosen.length > 0;
  // An empty list means the same as none: all shots without a still.
  const wanted = isChosen ? chosen : boardShots(film).filter(isMissing);
  if (!wanted.length) return toast('NO MISSING SHOTS');
  const empty = wanted.filter((shot) => isEmpty(shot));
  // Of five wanted shots with two empty ones, three are ordered, and the form names the other two.
  // If all are empty, no dialog opens.
  const shots = wanted.filter((shot) => !empty.includes(shot));
  if (!shots.length) return toast(`${count(empty.length, 'shot')}: ${NOTHING_TO_DRAW}`);
  const { models, settings } = offer;
  const { image = {} } = film.ai;
  // Must be done before the usual model is chosen and the orders are first listed, as both take
  // `missingFiles` into account.
  await lookForFiles(film, shots);
  const usual = settings.defaultImageModel;
  // This key only sets the picker. Who makes the stills comes from `filmsMakers` until another
  // model is picked.
  const modelKey = usualModel(film, shots, { models, missing: missingFiles, usual })?.key ?? '';
  const dialog = openDialog<Asking>({
    title: `BATCH GENERATION — ${count(shots.length, `${isChosen ? 'selected' : 'missing'} shot`).toUpperCase()}`,
    body: batchForm({ stills: shots.length, isChosen, models, modelKey, size: filmSize(settings), image, empty }),
    footer: batchFooter(shots.length),
    size: 'wide',
    data: { models, shown: modelKey, makers: filmsMakers(film, { models, usual }), shots: shots.map(shownBy) },
  });
  followFilm(dialog, WORDS, filmWords, () => showBatchOrders(dialog));
  // The form opens with an empty place for the orders, so the first list is drawn here.
  showBatchOrders(dialog);
});

function generateSelectedShots(): void {
  const shots = selectedShots();
  // An empty selection has to stop here: passed on, it would open the dialog for all missing shots
  // instead.
  if (shots.length) void openBatchImageGen(shots);
  else toast('NO SHOTS SELECTED');
}

async function startBatchGen(): Promise<void> {
  const dialog = topDialog<Asking>()!;
  const { models, shots } = dialog.data;
  const { batch, lost } = batchOf(dialog);
  // Whoever declines keeps the dialog as it is: no words have been stored and nothing has been
  // ordered yet.
  if (!(await acceptsLostRefs(models, batch.modelKey, lost))) return;
  const words = readFields<Words>(dialog, WORDS);
  // Stores only what was changed in the fields. Without `opened` the words are compared with
  // themselves, which yields no change.
  keepWords(filmWide(changesSince(dialog.data.opened ?? words, words)));
  await runBatch('still', dialog, shots, () => api.generateBatch({ shots, ...batch }));
}

publish({
  // The wrapper passes no arguments on, so whatever the caller hands over can't be taken for a
  // list of shots. `showBatchOrders` below is wrapped for the same reason.
  openBatchImageGen: () => openBatchImageGen(),
  generateSelectedShots,
  showBatchOrders: () => showBatchOrders(),
  startBatchGen,
});
