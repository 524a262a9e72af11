import { html, type Markup } from '../../../../core/escape.ts';
import { filesToSend, type Missing } from '../../../../film/prompts/sending.ts';
import { batchOrder, filmsMakers, sharesOf, usualModel, type Makers, type Order } from '../../../../generation/shotGen/orders.ts';
import { api } from '../../common/api.ts';
import { shotNo } from '../naming.ts';
import { S, type DeskShot } from '../state.ts';

/** What the sheets for stills are going to order, told before anything is paid. */

export type Making = {
  readonly ids: readonly string[];
  /** References whose files are gone. */
  readonly missing: Missing;
  modelKey: string;
  /** Who makes a batch: until the user names a model, those of the film as it was when the sheet opened. */
  makers: Makers;
};

const shotsOf = ({ ids }: Pick<Making, 'ids'>): DeskShot[] => S.shots.filter(({ id }) => ids.includes(id));

/** What these shots are made with when nobody chooses. */
export async function usualMaking(ids: readonly string[], isBatch: boolean): Promise<Making> {
  const film = S.project!;
  const shots = shotsOf({ ids });
  const missing = new Set(await api.missingFiles(filesToSend(film, shots)).catch(() => []));
  const offer = { models: S.models, usual: S.usualModel };
  const modelKey = usualModel(film, shots, { ...offer, missing })?.key ?? '';
  return { ids, missing, modelKey, makers: isBatch ? filmsMakers(film, offer) : { modelKey } };
}

/** What would be ordered now. */
export const orderOf = (making: Making & { size: string }) =>
  batchOrder(S.project!, shotsOf(making), making.makers, { models: S.models, missing: making.missing, size: making.size || undefined });

const LONGEST_CODE = 24;

const named = (orders: readonly Order[]): Markup =>
  html`<span translate="no">${orders.map(({ shot }) => shotNo(S.shots.indexOf(shot), LONGEST_CODE)).join(', ')}</span>`;

function warnings(orders: readonly Order[], lost: number): Markup[] {
  const crowded = orders.filter(({ noRoom }) => noRoom.length);
  const hopeless = orders.filter(({ isHopeless }) => isHopeless);
  return [
    ...(lost ? [html`Dieses Modell sieht keine Bilder. Vorlagen, die nicht mitgehen: ${lost}`] : []),
    ...crowded.map((order) => html`<span translate="no">${order.noRoom.join(', ')}</span> <span>passt nicht mehr unter die Vorlagen von</span> ${named([order])}`),
    ...(hopeless.length ? [html`<span>Dieses Modell braucht eine Vorlage. Ohne sind:</span> ${named(hopeless)}`] : []),
  ];
}

/** Which model makes how many of these, and what it doesn't get to see. */
export function orderTold(making: Making & { size: string }): Markup {
  const { orders, lost } = orderOf(making);
  const shares = orders.length > 1 ? sharesOf(orders) : [];
  return html`
    ${shares.map((own) => html`
      <li><b translate="no">${own[0]!.model.label}</b> <span>${own.length}× ${own[0]!.references ? 'mit Vorlagen' : 'nur nach dem Text'}</span></li>`)}
    ${warnings(orders, lost).map((words) => html`<li class="warning">⚠ ${words}</li>`)}`;
}
