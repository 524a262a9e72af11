import { hundredths } from '../core/rounding.ts';
import { readNumber } from '../core/values.ts';
import { mayBeBilled } from '../net/orders.ts';
import type { Step } from '../net/web.ts';
import type { Budget, Project, Shot } from '../project/records.ts';
import { codesIn } from '../project/shotNames.ts';
import { imagePrice, clipPrice } from '../providers/prices.ts';
import { allModels, allVideoModels, modelDefForKey, providerForModelKey, videoModelDefForKey, videoProviderForModelKey } from '../providers/index.ts';
import type { ImageModel, VideoModel, VideoModelEntry } from '../providers/types.ts';
import { loadProviderKey } from '../settings/keyVault.ts';
import { payableImageModels } from '../settings/modelLists.ts';
import type { Machine } from '../studio.ts';

/** The guard before the user's money: what agents may spend as long as this process runs, and the plan before each run. */

const USUAL_CAP = 5;

/** The limit in dollars as the user set it; 0: none. */
export function capFrom(setting: string | undefined): number {
  const cap = setting?.trim() ? readNumber(setting) : NaN;
  return cap >= 0 ? cap : USUAL_CAP;
}

export type Purse = {
  /** In dollars; 0: nothing limits spending. */
  readonly cap: number;
  /** The cap as agents read it. */
  readonly limit: number | 'none';
  readonly spent: number;
  left(): number;
  /** Whether an amount may still be spent. One that takes all that is left may. */
  covers(amount: number): boolean;
  book(amount: number): void;
  /**
   * Buys one piece. It counts from the moment a service has taken the order, whatever becomes of the result, and also when
   * the service may have taken it and never answered. `buy` tells its steps, as every order does.
   */
  pay<T>(amount: number, buy: (onProgress: (step: Pick<Step, 'phase'>) => void) => Promise<T>): Promise<T>;
};

/** Sums of decimal prices miss what they mean by less than this. */
const MILLIONTH = 1e-6;

export function createPurse(cap: number): Purse {
  let spent = 0;
  const left = (): number => (cap === 0 ? Infinity : Math.max(0, cap - spent));
  const book = (amount: number): void => void (spent += amount);
  return {
    cap,
    limit: cap || 'none',
    get spent() {
      return spent;
    },
    left,
    covers: (amount) => amount <= left() + MILLIONTH,
    book,
    async pay(amount, buy) {
      let isTaken = false;
      try {
        const bought = await buy(({ phase }) => void (isTaken ||= phase === 'submitted'));
        isTaken = true;
        return bought;
      } catch (error) {
        isTaken ||= mayBeBilled(error);
        throw error;
      } finally {
        if (isTaken) book(amount);
      }
    },
  };
}

/** How the purse stands, as agents are told. */
export const standOf = (purse: Purse) => ({ spentThisSession: hundredths(purse.spent), spendCap: purse.limit });

/** An answer, and no failure: the agent may ask its user for more. */
export const beyondCap = ({ limit }: Purse, what: string) => ({
  ok: false,
  blocked: true,
  note: `${what} would cross the session spend cap (${limit}); nothing spent.`,
});

export type PaidKind = 'image' | 'video';
type ModelOf = { image: ImageModel; video: VideoModel };

/** What a clip costs that is as long as its model makes it unasked. */
export const usualClipPrice = (model: VideoModelEntry): number => clipPrice({ ...model, defaultDuration: model.defaultDuration ?? undefined });

/** A film books what was made for it by the catalogues' figures. Some services charge ten times as much. */
export function budgetTold({ total, byModel }: Budget): Budget & { estPaid: number } {
  const prices = [
    ...allModels().map((model) => ({ ...model, price: imagePrice(model) })),
    ...allVideoModels().map((model) => ({ ...model, price: usualClipPrice(model) })),
  ];
  const estPaid = prices.reduce((sum, { label, cost, price }) => sum + (readNumber(byModel[label]) || 0) * (price / cost - 1), total);
  return { total, byModel, estPaid: hundredths(estPaid) };
}

/** A model and what one piece by it costs; a clip by its length in seconds. */
export function unitCostFor<Kind extends PaidKind>(kind: Kind, modelKey: string, seconds?: number): { def: ModelOf[Kind]; cost: number } {
  const unknown = new Error(`Unknown ${kind} model: ${modelKey} — call zemro_list_models for the valid keys.`);
  if (kind === 'video') {
    const def = videoModelDefForKey(modelKey);
    if (!def) throw unknown;
    return { def: def as ModelOf[Kind], cost: clipPrice(def, seconds) };
  }
  const def = modelDefForKey(modelKey);
  if (!def) throw unknown;
  return { def: def as ModelOf[Kind], cost: imagePrice(def) };
}

/** Keys that the user has given are as good as none where the key store stays closed, and must not be asked for again. */
export const noKey = ({ platform }: Machine, whose: string): string =>
  platform.secrets.available
    ? `No ${whose} key configured in the ZEMRO app (Settings → API Keys).`
    : `The ${whose} key can’t be read, since this computer’s key store is closed or can’t be reached. Ask the user to unlock it and try again, or to let you ` +
      'work through the running ZEMRO app (Settings → AI Agents).';

export function apiKeyFor(machine: Machine, kind: PaidKind, modelKey: string): string {
  const provider = kind === 'video' ? videoProviderForModelKey(modelKey) : providerForModelKey(modelKey);
  if (!provider) throw new Error(`Unknown provider for ${kind} model: ${modelKey}`);
  const key = loadProviderKey(machine, provider.id);
  if (!key) throw new Error(noKey(machine, provider.label || provider.id));
  return key;
}

/** Whatever can't be ordered, since no provider of stills has a key, or a name means none of their models. */
export const noImageModel = (machine: Machine, name: string): { error: string } => ({
  error: payableImageModels(machine).length
    ? `No image model matches "${name}". Call zemro_list_models, then pass an exact key.`
    : noKey(machine, 'image-provider'),
});

const LISTED = 40;

/** In dollars: of the dearest piece, and of all together. */
type Price = { unit: number; total?: number };

/** What a run would make and cost; `more` is what its tool adds. Nothing is spent. */
export function dryRunPlan(purse: Purse, film: Pick<Project, 'acts'>, kind: PaidKind, shots: readonly Shot[], { unit, total = shots.length * unit }: Price, more: object = {}) {
  const estCost = hundredths(total);
  return {
    dryRun: true,
    op: kind,
    shots: shots.length,
    codes: codesIn(film, shots.slice(0, LISTED)),
    unitCost: unit,
    estCost,
    ...standOf(purse),
    withinCap: purse.covers(total),
    ...more,
    note: shots.length
      ? `DRY RUN — nothing was generated. Pass confirm:true to spend ~${estCost} on ${shots.length} shot(s).`
      : 'Nothing to do — no shots match this scope.',
  };
}
