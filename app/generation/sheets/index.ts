import { join, resolve } from 'node:path';
import { answering, CANCELLED, messageOf, refuse, type Refusal } from '../../core/answers.ts';
import { extensionOf } from '../../core/fileNames.ts';
import { timeStamp } from '../../core/ids.ts';
import { hasExtension, STILL_EXTS } from '../../core/mediaExtensions.ts';
import { textOrEmpty } from '../../core/values.ts';
import { writeFlushed } from '../../files/atomicWrite.ts';
import { isFile } from '../../files/exists.ts';
import { smallJpeg } from '../../files/smallJpeg.ts';
import { copyOf, ensureFolder, newFile } from '../../files/wholeFile.ts';
import type { Job } from '../../jobs/jobs.ts';
import { isNotBegun, isPointless, notBegun, pointless } from '../../net/orders.ts';
import type { Web } from '../../net/web.ts';
import { modelDefForKey, providerForModelKey } from '../../providers/index.ts';
import { modelTakesRefs } from '../../providers/models.ts';
import { imagePrice } from '../../providers/prices.ts';
import { loadApiKey, loadProviderKey } from '../../settings/keyVault.ts';
import type { Film } from '../../project/films.ts';
import type { Machine } from '../../studio.ts';
import { generateAndSave, type StillOrder } from '../imageGen.ts';
import { stillThere, stoppedBy, type Purse } from '../runs/client.ts';
import { buyInTurn, notBegunFor, type Losses, type Piece } from '../runs/inTurn.ts';
import { refuseNowhere } from '../saveResult.ts';
import { charge } from '../shotGen/history.ts';
import { saveGenPatch } from '../shotGen/persist.ts';
import { composeSheet } from './compose.ts';
import { FOLDER, keepSheet } from './kept.ts';
import { writeLook, type Look } from './look.ts';
import type { JoinedSheet, KeptSheet, Sheet, SheetAnswer, SheetKind, SheetProgress, SheetView, SheetWish } from './types.ts';
import { labelOf, viewInName, viewsOf } from './views.ts';

/**
 * Pictures of one person, or of one empty room, that agree with each other: all of them are made from the first. They
 * are written into the film's folder; whose they are is for the caller to say.
 */

const BUSY = 'A character or location sheet is already being generated — wait for it to finish or cancel it first.';
const PROJECT_CHANGED = 'Project changed while the character sheet was being generated — nothing was written.';

/** The one sheet that is made at a time: `jobs.stop` lets its view under way be the last. */
export const SHEET_JOB = 'sheet';

const KINDS: Readonly<Record<SheetKind, { prefix: string; nameless: string; title: string; nothing: string }>> = Object.freeze({
  character: { prefix: 'charsheet', nameless: 'character', title: 'MODEL', nothing: 'Describe the character or pick a reference image first.' },
  location: { prefix: 'locsheet', nameless: 'location', title: 'LOCATION', nothing: 'Describe the room/location or pick a reference image first.' },
});

const pathsIn = (results: readonly SheetView[]): string[] => results.flatMap((result) => ('path' in result ? result.path : []));

/** More of a shot's code does not get into the name of its still, and this one must, or a later sheet would lose its views. */
const CODE_LENGTH = 40;

/** How the names of all pictures of one run begin. */
function codeOf(kind: SheetKind, name: string): string {
  const { prefix, nameless } = KINDS[kind];
  const run = timeStamp();
  const room = CODE_LENGTH - prefix.length - run.length - 2;
  const slug = name.toLowerCase().replace(/[^a-z0-9]+/g, '-').slice(0, room).replace(/^-|-$/g, '');
  return `${prefix}-${slug || nameless}-${run}`;
}

type Painter = { ok: true; apiKey: string; modelKey: string };

const FRONT = { none: 'front image model', unknown: 'image model' };
const REFERENCE = { none: 'reference/edit image model', unknown: 'reference model' };

type Keys = Pick<Machine, 'platform' | 'userData'>;
type Desk = Keys & Pick<Machine, 'web'>;

/** Whether a model can be ordered from. */
function painterFor(studio: Keys, modelKey: string, words: typeof FRONT): Painter | Refusal {
  if (!modelKey) return refuse(`No ${words.none} selected.`);
  const provider = providerForModelKey(modelKey);
  if (!provider || !modelDefForKey(modelKey)) return refuse(`Unknown ${words.unknown}: ${modelKey}`);
  const apiKey = loadProviderKey(studio, provider.id);
  return apiKey ? { ok: true, apiKey, modelKey } : refuse(`No ${provider.label} key set (for image generation).`);
}

type Order = {
  ok: true;
  kind: SheetKind;
  film: string;
  claudeKey: string;
  concept: string;
  views: [first: string, ...others: string[]];
  size?: string;
  /** The picture that is the first view. */
  seed?: string;
  /** Makes the first view where there is none yet. */
  front?: Painter;
  /** Makes the other views. */
  reference?: Painter;
  keeper?: Keeper;
  onNoted?: Keeper;
  purse?: Purse;
  lost?: Losses;
  joins?: JoinedSheet;
};

/** Everything that can be found out before anything is paid for. */
async function readOrder(studio: Keys, film: string, wish: SheetWish): Promise<Order | Refusal> {
  const kind = wish.kind === 'location' ? 'location' : 'character';
  const claudeKey = loadApiKey(studio);
  if (!claudeKey) return refuse('No Anthropic key — set one in Settings → API Keys.');
  const given = textOrEmpty(wish.seedImage).trim();
  const seed = given ? resolve(film, given) : undefined;
  if (seed && (!hasExtension(seed, STILL_EXTS) || !(await isFile(seed)))) {
    return refuse(`Reference image not found or not an image: ${given}`);
  }
  const concept = textOrEmpty(wish.concept).trim();
  if (!concept && !seed) return refuse(KINDS[kind].nothing);

  const views = viewsOf(kind, wish.views);
  const modelKey = textOrEmpty(wish.modelKey);
  const front = seed ? undefined : painterFor(studio, modelKey, FRONT);
  if (front?.ok === false) return front;
  const reference = views.length > 1 ? painterFor(studio, textOrEmpty(wish.editModelKey) || modelKey, REFERENCE) : undefined;
  if (reference?.ok === false) return reference;
  const others = reference && modelDefForKey(reference.modelKey)!;
  if (others && !modelTakesRefs(others)) {
    return refuse(`${others.label} can't see the first view, so every other view would show something else. Choose a model that takes references.`);
  }
  return { ok: true, kind, film, claudeKey, concept, views, size: wish.size, seed, front, reference };
}

/** Why a sheet can't be ordered so, for whoever tells before somebody agrees to it. */
export async function objectionToSheet(studio: Keys, film: string, wish: SheetWish): Promise<string | undefined> {
  const order = await readOrder(studio, film, wish);
  return order.ok ? undefined : order.error;
}

async function lookOf(web: Web, { kind, claudeKey, concept, views, seed }: Order, signal: AbortSignal): Promise<({ ok: true } & Look) | Refusal> {
  const read = async () => ({ ok: true as const, jpeg: seed && (await smallJpeg(seed, 1024, 82)) });
  const picture = await answering(read, 'Could not read the reference image: ');
  if (!picture.ok) return picture;
  const order = { apiKey: claudeKey, kind, concept, views, picture: picture.jpeg || undefined, signal };
  return answering(async () => ({ ok: true as const, ...(await writeLook(web, order)) }));
}

type Tell = (step: SheetProgress) => void;

/** Whoever gives a sheet to somebody of the film as it grows; a power cut then loses no view that is paid for. */
export type Keeper = (sheet: KeptSheet) => Promise<void>;

/** Fails only where whoever the sheet is for is gone, so that no further view is bought. */
async function keep({ film, keeper, onNoted }: Order, { name, description }: Look, references: string[], isFinished: boolean): Promise<void> {
  const sheet = { name, description, references };
  const note = (): Promise<void> =>
    keepSheet(film, sheet, isFinished).then(() => onNoted?.(sheet)).catch((error: unknown) => console.warn('[sheets]', messageOf(error)));
  if (!keeper) return note();
  await keeper(sheet).catch(async (error: unknown) => {
    // What can't be given to anybody is noted down like a sheet that nobody has yet.
    await note();
    if (!isFinished && isPointless(error)) throw error;
  });
}

type Painted = Pick<Sheet, 'results' | 'endedBy'>;

/** Makes the first view, then all others from it; fails only without the first one. */
async function paintViews(studio: Desk, order: Order, look: Look, code: string, job: Job, tell: Tell): Promise<Painted> {
  const { film, views, seed, front, reference, size, purse, lost = { inARow: 0 }, joins } = order;
  const [first, ...others] = views;
  const made: SheetView[] = [];
  const telling = (view: string): void => tell({ phase: 'generating', view, current: views.indexOf(view) + 1, total: views.length });
  const pieceOf = (view: string, { modelKey }: Painter, references: Partial<StillOrder> = {}): Piece<SheetView> => ({
    async prepare() {
      if (made.length) await keep(order, look, pathsIn(made), false);
      const { apiKey } = stillThere(painterFor(studio, modelKey, REFERENCE));
      const still = { apiKey, modelKey, ...references, prompt: look.promptOf(view), projectFolder: film, shotCode: code, shotId: view, size };
      const model = modelDefForKey(modelKey)!;
      return {
        price: imagePrice(model),
        async buy(run) {
          telling(view);
          const { relativePath: path, modelLabel } = await generateAndSave(studio.web, still, run);
          await saveGenPatch(film, (project) => charge(project, modelLabel, model.cost));
          const result = { view, path };
          made.push(result);
          return result;
        },
      };
    },
  });

  if (front) {
    const { outcomes: [outcome], end } = await buyInTurn([pieceOf(first, front)], job, purse, lost);
    if (!outcome || outcome === 'left out') throw notBegun();
    if ('error' in outcome) {
      const { error } = outcome;
      throw typeof end === 'object' && end.error !== error ? pointless(`${messageOf(error)} — ${messageOf(end.error)}`) : error;
    }
  } else if (joins) {
    made.push({ ...joins.views[0]!, fromSeed: true });
  } else {
    telling(first);
    const name = await newFile(join(film, FOLDER), code, `_${viewInName(first)}${extensionOf(seed!)}`, copyOf(seed!));
    made.push({ view: first, path: `${FOLDER}/${name}`, fromSeed: true });
  }
  const [anchor] = made;
  const references = { referenceImagePaths: [join(film, pathsIn(made)[0]!)], refMaxDim: 1536, refQuality: 92 };
  const ran = await buyInTurn(others.map((view) => pieceOf(view, reference!, references)), job, purse, lost);
  const rest = notBegunFor(ran) ?? CANCELLED;
  const results = others.map((view, index): SheetView => {
    const outcome = ran.outcomes[index];
    if (!outcome || outcome === 'left out') return { view, error: rest };
    return 'made' in outcome ? outcome.made : { view, error: messageOf(outcome.error) };
  });
  return { results: [anchor!, ...results], ...(typeof ran.end === 'object' && { endedBy: messageOf(ran.end.error) }) };
}

/** Composes the views into the sheet that stands before them; nothing when that fails, since the views are what was paid for. */
async function cover({ film, kind }: Order, results: readonly SheetView[], name: string, code: string): Promise<string[]> {
  const views = results.flatMap((result) => ('path' in result ? { path: join(film, result.path), label: labelOf(kind, result.view) } : []));
  try {
    const sheet = await composeSheet(views, `${name} — ${KINDS[kind].title} SHEET`);
    return sheet ? [`${FOLDER}/${await newFile(join(film, FOLDER), code, '_SHEET.jpg', (path) => writeFlushed(path, sheet))}`] : [];
  } catch (error) {
    console.warn('[sheets]', messageOf(error));
    return [];
  }
}

type Client = {
  /** Lets no further view begin. */
  signal?: AbortSignal;
  keeper?: Keeper;
  /** Hears of a sheet that is nobody's yet, as it grows. */
  onNoted?: Keeper;
  /** Pays for each view. */
  purse?: Purse;
  /** Shared by sheets that are ordered together. */
  lost?: Losses;
  /** Where only some views of a sheet that is there are wanted. */
  joins?: JoinedSheet;
};

async function make(studio: Desk, { folder }: Film, wish: SheetWish, job: Job, tell: Tell, client: Client): Promise<SheetAnswer> {
  const read = await readOrder(studio, folder, wish);
  if (!read.ok) return read;
  const order: Order = { ...read, keeper: client.keeper, onNoted: client.onNoted, purse: client.purse, lost: client.lost, joins: client.joins };
  const { film, kind, joins } = order;
  // What they look like is written for money as well.
  const nowhere = await refuseNowhere({ projectFolder: film }, FOLDER).then(() => undefined, messageOf);
  if (nowhere !== undefined) return { ...refuse(nowhere), endedBy: nowhere };
  tell({ phase: 'thinking' });
  const look = await lookOf(studio.web, order, job.signal);
  if (job.signal.aborted) return refuse(PROJECT_CHANGED);
  // Nothing is bought for whoever has thought better of it.
  if (job.isStopping()) return refuse(CANCELLED);
  if (!look.ok) return look;

  const { name, description } = look;
  const code = joins?.sheet ?? codeOf(kind, name);
  await ensureFolder(join(film, FOLDER));
  let painted: Painted;
  try {
    painted = await paintViews(studio, order, look, code, job, tell);
  } catch (error) {
    if (isNotBegun(error)) return refuse(CANCELLED);
    return { ...refuse(`Front view failed: ${messageOf(error)}`), ...(isPointless(error) && { endedBy: messageOf(error) }) };
  }
  const results = joins ? painted.results.slice(1) : painted.results;
  const all = [...(joins?.views ?? []), ...results];
  const references = [...(await cover(order, all, name, code)), ...pathsIn(all)];
  const sheet: Sheet = { kind, name, description, references, ...painted, results };
  await keep(order, look, references, true);
  job.tell({ notices: results.flatMap((result) => ('error' in result ? `${result.view}: ${result.error}` : [])) });
  tell({ phase: 'done' });
  return { ok: true, ...sheet };
}

/** Makes a sheet. Views that fail are told among the results, and cost the others nothing. */
export const makeSheet = (studio: Desk, film: Film, wish: SheetWish, onProgress: Tell, client: Client = {}): Promise<SheetAnswer> =>
  answering<SheetAnswer>(() => film.jobs.run(SHEET_JOB, BUSY, (job) => {
    const tell: Tell = (step) => {
      if (step.phase === 'generating') job.tell({ current: step.current, total: step.total });
      onProgress(step);
    };
    return make(studio, film, wish, stoppedBy(job, client.signal), tell, client);
  }, { what: 'sheet', stop: 'after piece' }));
