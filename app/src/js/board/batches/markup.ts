/*
 * Builds the markup of the batch dialog in two parts. `batchForm` and `batchFooter` are made once,
 * from what is known when it opens; `batchOrders` is made again whenever the orders may have
 * changed, and fills the `bg-orders` element that the form leaves empty. The list sums the orders
 * up by model, adds warnings, and shows one tile for each order. Index.ts finds the controls by
 * their `bg-` ids.
 */
import { count, someOf } from '../../../../core/count.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { NOTHING_TO_DRAW } from '../../../../film/shots/paidWork.ts';
import { byPerson, sharesOf, shownFor, type Order } from '../../../../generation/shotGen/orders.ts';
import type { ImageSettings, Shot } from '../../../../project/records.ts';
import { knownAs } from '../../../../project/shotNames.ts';
import type { ImageModelEntry } from '../../../../providers/types.ts';
import { ic } from '../../common/icons.ts';
import { toThumbSrc } from '../media.ts';
import { bibleField } from '../stills/filmLook.ts';
import { lookOptions, modelOptions, sizePicker } from '../stills/pickers.ts';

/**
 * The stills are made in sequence, so their times add up, and the sum is rounded up to whole
 * minutes: 7 stills take 210 s, or 3.5 min, and are announced as 4.
 */
const SECONDS_A_STILL = 30;

/**
 * What the form shows at its opening. A later change of model does not draw it again, only the
 * orders beside it.
 */
type Asked = {
  stills: number;
  /** The user chose the shots; otherwise they are those without a still. */
  isChosen: boolean;
  models: readonly ImageModelEntry[];
  modelKey: string;
  size: string;
  image: ImageSettings;
  /** Shots that are left out, since there is nothing in them. */
  empty: readonly Shot[];
};

const names = (shots: readonly Shot[]): string => shots.map(knownAs).join(', ');

/**
 * Model and size name `showBatchOrders`, since the orders depend on them. Look and style prefix do
 * not: they are read when the batch starts.
 */
export const batchForm = ({ stills, isChosen, models, modelKey, size, image, empty }: Asked): Markup => html`
  <div class="batch-form with-picture">
    <div>
      <p class="notice warning">⚠ <b>${count(stills, 'image')}</b> will be generated sequentially${isChosen && ' (your selection — existing images get re-generated)'}.
        Duration: ~${Math.ceil((stills * SECONDS_A_STILL) / 60)} min (~${SECONDS_A_STILL}s per image).</p>
      ${empty.length > 0 && html`<p class="hint warning">Left out: ${names(empty)} (${NOTHING_TO_DRAW})</p>`}
      <div class="fields">
        <label class="field whole"><span>Model</span>
          <select class="input" id="bg-model" data-change="showBatchOrders" autofocus>${modelOptions(models, modelKey)}</select></label>
        ${sizePicker('bg-size', models, modelKey, size, 'showBatchOrders')}
        <label class="field"><span data-tip="Genre cinematography for all shots">Visual look</span>
          <select class="input" id="bg-look">${lookOptions(image.lookStyle)}</select></label>
      </div>
      <label class="field"><span>Style prefix for ALL shots</span>
        <input class="input" id="bg-style" value="${image.stylePrefix}" placeholder="cinematic still, dark sci-fi horror,..."></label>
      ${bibleField('bg-char', image.characterContext)}
    </div>
    <div id="bg-orders"></div>
  </div>`;

/**
 * The number is that of the shots to be made, without the empty ones that the form lists as left
 * out.
 */
export const batchFooter = (stills: number): Markup => html`
  <button class="button" data-click="closeDialog">Cancel</button>
  <button class="button danger" data-click="startBatchGen">⚠ GENERATE ${count(stills, 'image').toUpperCase()}</button>`;

/**
 * Without `most` no limit is handed on, as for the shots that lack a reference; the lines about
 * people pass 3 to stay short.
 */
const codes = (orders: readonly Order[], most?: number): string => someOf(orders.map(({ shot }) => knownAs(shot)), most);

/** Several people stand in one line, each with the first of their shots. */
const people = (orders: readonly Order[], namesOf: (order: Order) => readonly string[]): Markup[] =>
  byPerson(orders, namesOf).map(([name, own], index) => html`${index > 0 && ', '}<b>${name}</b> (${codes(own, 3)})`);

/**
 * The keys are the answers of `shownFor`, and the words end the sentence "… makes 3 shots".
 * `modelLines` asks only the first order of a share, so all orders in a share must have the same
 * model and the same answer.
 */
const SHOWN = Object.freeze({
  people: 'with photos of their people',
  others: 'with pictures, but nobody’s photos',
  nothing: 'by their words alone',
});

/** Which model gets how many shots, and what it gets to see of them. */
const modelLines = (orders: readonly Order[]): Markup[] =>
  sharesOf(orders).map((own) => html`
    <li><b>${own[0]!.model.label}</b> makes ${count(own.length, 'shot')} ${SHOWN[shownFor(own[0]!)]}</li>`);

/**
 * Counts shots, not people: of five shots, one with three people and one with a single person give
 * "2 shots with people tagged · 3 without".
 */
function peopleLine(orders: readonly Order[]): Markup {
  const tagged = orders.filter(({ shot }) => shot.characters.length).length;
  return html`<li>${count(tagged, 'shot')} with people tagged · ${orders.length - tagged} without</li>`;
}

/**
 * Each concern adds one line or none, so orders without any trouble give an empty list. Lost
 * references silence the line about untagged people, but not the other two.
 */
function warnings(orders: readonly Order[], lostRefs: number): Markup[] {
  const hopeless = orders.filter(({ isHopeless }) => isHopeless);
  const noRoom = people(orders, (order) => order.noRoom);
  // Tags would bring no photo to a model that sees none.
  const untagged = lostRefs ? [] : people(orders, (order) => order.untagged);
  // Every entry is an array of one or no line, and spreading drops the empty ones. The sign and
  // the list item are added at the end, for all alike.
  return [
    ...(lostRefs ? [html`This model is TEXT-TO-IMAGE: ${lostRefs} reference image(s) are not sent.`] : []),
    ...(noRoom.length ? [html`No room among the references for ${noRoom}`] : []),
    ...(untagged.length ? [html`Named, but not tagged, so no photo goes along: ${untagged}`] : []),
    ...(hopeless.length ? [html`This model needs a reference, and ${codes(hopeless)} have none.`] : []),
  ].map((words) => html`<li class="warning">⚠ ${words}</li>`);
}

/**
 * A shot without a picture shows its description instead, or its title if that is empty too. The
 * icon with the number appears only if the model gets to see at least one reference.
 */
const tile = ({ shot, references }: Order): Markup => {
  const address = toThumbSrc(shot);
  return html`
    <figure class="thumb">
      ${address ? html`<img alt="" loading="lazy" src="${address}">` : html`<p>${shot.desc || shot.title}</p>`}
      <span><b>${shot.code}</b> ${references > 0 && html`${ic('image')} ${references}`}</span>
    </figure>`;
};

/**
 * `hasCast` is false for a film without characters, which leaves out the line about tagged people.
 */
export const batchOrders = (orders: readonly Order[], lostRefs: number, hasCast: boolean): Markup => html`
  <ul class="batch-models" role="status">${modelLines(orders)}${hasCast && peopleLine(orders)}${warnings(orders, lostRefs)}</ul>
  <div class="thumbs">${orders.map(tile)}</div>`;
