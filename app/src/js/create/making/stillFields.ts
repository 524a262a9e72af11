/*
 * Draws the fields for a still's model, aspect and size, and keeps them in step with the
 * `StillChoice` in the opened sheet. `usualStill` makes the first choice, and the pick operations
 * change it through `choose`. `showChoice` then works out the order anew and rewrites the labels
 * together with the list of what would be ordered. The aspect isn't stored: it is read from the
 * size, so picking one means picking a size.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import { stillSizeOf } from '../../../../film/shape.ts';
import { listedAs } from '../../../../providers/modelChoice.ts';
import { sizeChosen } from '../../../../providers/sizes.ts';
import type { ImageModelEntry } from '../../../../providers/types.ts';
import { byId, showIn } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { alsoRender } from '../render.ts';
import { openedSheet } from '../sheets/frame.ts';
import { openPick, pickHTML, pickLabel } from '../sheets/pickList.ts';
import { S } from '../state.ts';
import { toast } from '../work.ts';
import { imRatioOf, imRatios, imSizeEntry, imSizesFor } from './sizes.ts';
import { orderOf, orderTold, usualMaking, type Making, type Ordered } from './stillOrder.ts';

/** The model that makes stills, and their aspect and size: never one that the model would refuse. */

export type StillChoice = Making & { size: string };

const imModelDef = (key: string): ImageModelEntry | undefined => S.models.find((model) => model.key === key);

function labelsOf({ modelKey, makers, size }: StillChoice, { orders }: Ordered) {
  // The models of a film share a batch until the user names one for all.
  const shared = makers.mayLeaveFamily ? orders.map(({ model }) => model.key) : [];
  const model = imModelDef(modelKey);
  const entry = model && imSizeEntry(model, size);
  // Each model is named once: orders for A, A and B read "A + B". Keys that no model has are
  // dropped, and a size that the model doesn't list reads as "STANDARD".
  return {
    model: [...new Set(shared.length ? shared : [modelKey])].flatMap((key) => imModelDef(key) ?? []).map(listedAs).join(' + ') || 'KEIN MODELL',
    ratio: (entry && imRatioOf(entry)) || 'STANDARD',
    size: entry?.t ?? 'STANDARD',
  };
}

/** The size that a model calls the film's shape. */
function filmSize(modelKey: string, chosen = ''): string {
  const model = imModelDef(modelKey);
  // Empty without a model or a film; `orderOf` then passes no size on.
  return model && S.project ? sizeChosen(model, chosen, stillSizeOf(S.project, S.usualSize)) : '';
}

export async function usualStill(ids: readonly string[], isBatch = false): Promise<StillChoice> {
  const making = await usualMaking(ids, isBatch);
  return { ...making, size: filmSize(making.modelKey) };
}

export function stillFields(choice: StillChoice): Markup {
  const { model, ratio, size } = labelsOf(choice, orderOf(choice));
  return html`
    <p class="label">MODELL</p>${pickHTML('sh-model', model, 'pickImModel')}
    <div class="pair">
      <div><p class="label">BILDFORMAT</p>${pickHTML('sh-ratio', ratio, 'pickImRatio')}</div>
      <div><p class="label">GRÖSSE</p>${pickHTML('sh-size', size, 'pickImSize')}</div>
    </div>`;
}

const chosen = (): StillChoice => openedSheet<StillChoice>()!.data;

function showChoice(): void {
  // This also runs on renders, when no sheet for stills may be open. Without the check, `chosen`
  // would fail or return the data of another sheet.
  if (!document.getElementById('sh-told')) return;
  const ordered = orderOf(chosen());
  const { model, ratio, size } = labelsOf(chosen(), ordered);
  pickLabel('sh-model', model);
  pickLabel('sh-ratio', ratio);
  pickLabel('sh-size', size);
  showIn(byId('sh-told'), orderTold(ordered));
}
// Others may give a shot more to go by while the sheet is open.
alsoRender(showChoice);

function choose(choice: Partial<StillChoice>): void {
  Object.assign(chosen(), choice);
  showChoice();
}

function pickImModel(): void {
  const models = S.models.map((model) => ({ value: model.key, text: listedAs(model), isNamed: true }));
  // Sizes belong to their model.
  openPick('MODELL', models, chosen().modelKey, (modelKey) => choose({ modelKey, makers: { modelKey }, size: filmSize(modelKey, chosen().size) }));
}

function pickImRatio(): void {
  const { modelKey, size } = chosen();
  const model = imModelDef(modelKey);
  const ratios = model ? imRatios(model) : [];
  // A model may list sizes of which none has a readable shape; there is no aspect to offer then.
  if (!model || !ratios.length) return toast('Dieses Modell kennt nur sein eigenes Bildformat.');
  const entry = imSizeEntry(model, size);
  const options = ratios.map((ratio) => ({ value: ratio, text: ratio }));
  // The aspects come from the model's own sizes, so at least one size fits and `[0]` exists.
  // Picking takes the first: with 2848*1600 and 4096*2304 under 16:9, picking 16:9 again sets
  // 2848*1600 even if the larger one was chosen.
  openPick('BILDFORMAT', options, entry ? imRatioOf(entry) : '', (ratio) => choose({ size: imSizesFor(model, ratio)[0]!.v }));
}

function pickImSize(): void {
  const { modelKey, size } = chosen();
  const model = imModelDef(modelKey);
  if (!model?.sizes.length) return toast('Dieses Modell kennt nur seine eigene Größe.');
  const entry = imSizeEntry(model, size);
  // A size that is unknown or has no shape gives an empty aspect. That finds the sizes without a
  // shape, or all of them if each has one.
  const sizes = imSizesFor(model, entry ? imRatioOf(entry) : '');
  if (sizes.length === 1) return toast('In diesem Bildformat gibt es nur eine Größe.');
  openPick('GRÖSSE', sizes.map(({ v, t }) => ({ value: v, text: t })), size, (size) => choose({ size }));
}

publish({ showChoice, pickImModel, pickImRatio, pickImSize });
