import { someOf } from '../../../../core/count.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { filesToSend, type Missing } from '../../../../film/prompts/sending.ts';
import { batchOrder, byPerson, filmsMakers, sharesOf, shownFor, usualModel, type Makers, type Order } from '../../../../generation/shotGen/orders.ts';
import { api } from '../../common/api.ts';
import { codeOf } from '../naming.ts';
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

/** With the words of a single shot as they stand in its sheet, which go into the film with the order. */
type Ordering = Making & { size: string } & Partial<Pick<DeskShot, 'desc' | 'blocking'>>;

/** What would be ordered now. */
export function orderOf(making: Ordering) {
  const { makers, missing, size, desc, blocking } = making;
  const shots = shotsOf(making).map((shot) => (desc === undefined ? shot : { ...shot, desc, blocking }));
  return batchOrder(S.project!, shots, makers, { models: S.models, missing, size: size || undefined });
}

export type Ordered = ReturnType<typeof orderOf>;

const codes = (orders: readonly Order[], most?: number): string => someOf(orders.map(({ shot }) => codeOf(shot.id)), most);

const SHOWN = Object.freeze({ people: 'mit Fotos der Figuren', others: 'mit Vorlagen, aber ohne Figuren', nothing: 'nur nach dem Text' });

function warnings(orders: readonly Order[], lost: number): Markup[] {
  const hopeless = orders.filter(({ isHopeless }) => isHopeless);
  /** Several people stand in one line; in a batch each with the first of their shots. */
  const about = (words: string, namesOf: (order: Order) => readonly string[]): Markup[] => {
    const people = byPerson(orders, namesOf).map(([name, own], index) => html`${index > 0 && ', '}<b>${name}</b>${orders.length > 1 && ` (${codes(own, 3)})`}`);
    return people.length ? [html`<span>${words}</span> <span translate="no">${people}</span>`] : [];
  };
  return [
    ...(lost ? [html`Dieses Modell sieht keine Bilder. Vorlagen, die nicht mitgehen: ${lost}`] : []),
    ...about('Unter den Vorlagen ist kein Platz mehr für', ({ noRoom }) => noRoom),
    // A choice there would bring no photo to a model that sees none.
    ...(lost ? [] : about('Nicht unter WER IST DRIN gewählt, darum ohne Foto:', ({ untagged }) => untagged)),
    ...(hopeless.length ? [html`<span>Dieses Modell braucht eine Vorlage. Ohne sind:</span> <span translate="no">${codes(hopeless)}</span>`] : []),
  ];
}

/** Which model makes how many of these, and what it does and doesn't get to see. */
export function orderTold({ orders, lost }: Ordered): Markup {
  const isBatch = orders.length > 1;
  const tagged = orders.filter(({ shot }) => shot.characters.length).length;
  return html`
    ${isBatch && sharesOf(orders).map((own) => html`
      <li><b translate="no">${own[0]!.model.label}</b> <span>${own.length}× ${SHOWN[shownFor(own[0]!)]}</span></li>`)}
    ${isBatch && S.project!.characters.length > 0 && html`<li>${tagged}× mit eingetragenen Figuren, ${orders.length - tagged}× ohne</li>`}
    ${warnings(orders, lost).map((words) => html`<li class="warning">⚠ ${words}</li>`)}`;
}

/** Where a sheet tells that; `showChoice` keeps it true. */
export const orderList = (making: Ordering): Markup => html`<ul class="note" id="sh-told">${orderTold(orderOf(making))}</ul>`;
