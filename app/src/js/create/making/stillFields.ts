import { html, type Markup } from '../../../../core/escape.ts';
import { filesToSend } from '../../../../film/prompts/sending.ts';
import { stillSizeOf } from '../../../../film/shape.ts';
import { batchModel, ordersFor, usualModel } from '../../../../generation/shotGen/orders.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { sizeChosen } from '../../../../providers/sizes.ts';
import type { ImageModelEntry } from '../../../../providers/types.ts';
import { api } from '../../common/api.ts';
import { publish } from '../../common/operations.ts';
import { openedSheet } from '../sheets/frame.ts';
import { openPick, pickHTML, pickLabel } from '../sheets/pickList.ts';
import { S } from '../state.ts';
import { toast } from '../work.ts';
import { imRatioOf, imRatios, imSizeEntry, imSizesFor } from './sizes.ts';

/** The model that makes stills, and their aspect and size: never one that the model would refuse. */

export type StillChoice = {
  modelKey: string;
  /** The models that make these shots between them, until the user names one for all. */
  shared?: readonly string[];
  size: string;
};

const imModelDef = (key: string): ImageModelEntry | undefined => S.models.find((model) => model.key === key);

const imModelLabel = ({ label, key, requiresReference }: ImageModelEntry): string => `${label || key}${requiresReference ? ' · REF' : ''}`;

function labelsOf({ modelKey, shared = [modelKey], size }: StillChoice) {
  const model = imModelDef(modelKey);
  const entry = model && imSizeEntry(model, size);
  return {
    model: shared.flatMap((key) => imModelDef(key) ?? []).map(imModelLabel).join(' + ') || 'KEIN MODELL',
    ratio: (entry && imRatioOf(entry)) || 'STANDARD',
    size: entry?.t ?? 'STANDARD',
  };
}

/** The size that a model calls the film's shape. */
function filmSize(modelKey: string, chosen = ''): string {
  const model = imModelDef(modelKey);
  return model && S.project ? sizeChosen(model, chosen, stillSizeOf(S.project, S.usualSize)) : '';
}

/** What these shots are made with when nobody chooses. */
export async function usualStill(ids: readonly string[]): Promise<StillChoice> {
  const film = S.project!;
  const { models, usualModel: usual } = S;
  const shots = boardShots(film).filter(({ id }) => ids.includes(id));
  const missing = new Set(await api.missingFiles(filesToSend(film, shots)).catch(() => []));
  const modelKey = usualModel(film, shots, { models, missing, usual })?.key ?? '';
  const size = filmSize(modelKey);
  const { modelKey: first, mayLeaveFamily } = batchModel(film, { models, usual }, modelKey);
  const model = imModelDef(first);
  if (shots.length < 2 || !model) return { modelKey, size };
  const orders = ordersFor(film, shots, { models, missing, model, mayLeaveFamily, size });
  return { modelKey, shared: [...new Set(orders.map(({ model }) => model.key))], size };
}

export function stillFields(choice: StillChoice): Markup {
  const { model, ratio, size } = labelsOf(choice);
  return html`
    <p class="label">MODELL</p>${pickHTML('sh-model', model, 'pickImModel')}
    <div class="pair">
      <div><p class="label">BILDFORMAT</p>${pickHTML('sh-ratio', ratio, 'pickImRatio')}</div>
      <div><p class="label">GRÖSSE</p>${pickHTML('sh-size', size, 'pickImSize')}</div>
    </div>`;
}

const chosen = (): StillChoice => openedSheet<StillChoice>()!.data;

function choose(choice: Partial<StillChoice>): void {
  const { model, ratio, size } = labelsOf(Object.assign(chosen(), choice));
  pickLabel('sh-model', model);
  pickLabel('sh-ratio', ratio);
  pickLabel('sh-size', size);
}

function pickImModel(): void {
  const models = S.models.map((model) => ({ value: model.key, text: imModelLabel(model), isNamed: true }));
  // Sizes belong to their model.
  openPick('MODELL', models, chosen().modelKey, (modelKey) => choose({ modelKey, shared: undefined, size: filmSize(modelKey, chosen().size) }));
}

function pickImRatio(): void {
  const { modelKey, size } = chosen();
  const model = imModelDef(modelKey);
  const ratios = model ? imRatios(model) : [];
  if (!model || !ratios.length) return toast('Dieses Modell kennt nur sein eigenes Bildformat.');
  const entry = imSizeEntry(model, size);
  const options = ratios.map((ratio) => ({ value: ratio, text: ratio }));
  openPick('BILDFORMAT', options, entry ? imRatioOf(entry) : '', (ratio) => choose({ size: imSizesFor(model, ratio)[0]!.v }));
}

function pickImSize(): void {
  const { modelKey, size } = chosen();
  const model = imModelDef(modelKey);
  if (!model?.sizes.length) return toast('Dieses Modell kennt nur seine eigene Größe.');
  const entry = imSizeEntry(model, size);
  const sizes = imSizesFor(model, entry ? imRatioOf(entry) : '');
  if (sizes.length === 1) return toast('In diesem Bildformat gibt es nur eine Größe.');
  openPick('GRÖSSE', sizes.map(({ v, t }) => ({ value: v, text: t })), size, (size) => choose({ size }));
}

publish({ pickImModel, pickImRatio, pickImSize });
