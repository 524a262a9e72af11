import { html, type Markup } from '../../../../../core/escape.ts';
import { refCapFor, type TakesRefs } from '../../../../../film/refSlots.ts';
import { castPhotos, stillReferences, type Reference } from '../../../../../film/shotReferences.ts';
import type { Project, Shot } from '../../../../../project/records.ts';
import { attachedRefs, castOf } from '../references.ts';

/** What a model will get to see of a shot's references, and whose photos it won't. */
export type Sending = {
  /** In their order. */
  sent: Reference[];
  attached: number;
  cap: number;
  /** Those of the cast that are sent, by name. */
  covered: string[];
  /** One photo of everybody for whom there is no room. */
  noRoom: Reference[];
  /** Those who have photos, but are not to be seen by the words of the shot. */
  unseen: string[];
  /** Some of them have photos that nobody will look at. */
  isCut: boolean;
  /** Those whom the model knows by their description alone. */
  unpictured: string[];
  /** Files that are not where the film says. */
  lost: string[];
};

const namesOf = (references: readonly Reference[]): string[] => [...new Set(references.flatMap(({ name }) => name ?? []))];

/** Without a model nothing is sent. `missing` names the files that could not be found. */
export function sendingOf(film: Project, shot: Shot, model?: TakesRefs, missing: ReadonlySet<string> = new Set()): Sending {
  const isThere = (path: string): boolean => !missing.has(path);
  const sent = model ? stillReferences(film, shot, model, isThere) : [];
  const covered = namesOf(sent);
  const everybody = castPhotos(film, shot, Infinity, isThere);
  const noRoom = everybody.filter(({ name }, index) => !covered.includes(name!) && everybody.findIndex((one) => one.name === name) === index);
  const seen = namesOf(missing.size ? castPhotos(film, shot, Infinity) : everybody);
  const cast = castOf(film, shot);
  const photos = cast.filter(({ name }) => covered.includes(name)).flatMap(({ references }) => references).filter(isThere);
  return {
    sent,
    attached: attachedRefs(film, shot),
    cap: model ? refCapFor(model) : 0,
    covered,
    isCut: photos.some((path) => !sent.some((one) => one.path === path)),
    noRoom,
    unpictured: cast.filter(({ references }) => !references.some(isThere)).map(({ name }) => name),
    lost: [...shot.references, ...cast.flatMap(({ references }) => references)].filter((path) => missing.has(path)),
    unseen: cast.filter(({ name, references }) => references.length && !seen.includes(name)).map(({ name }) => name),
  };
}

type SendingStatus = { tone: 'success' | 'warning' | 'danger'; words: Markup | string };

type Choice = {
  noRefs: boolean;
  followsSketch: boolean;
  ignoresRefs: boolean;
  /** The chosen model in the form that takes references. */
  twin?: { key: string; label: string };
  /** What makes the picture without references, where the chosen model can't. */
  instead?: { label: string };
};

function whatOfTheRest({ cap, covered, isCut, noRoom, unseen, sent, lost }: Sending): Markup {
  const names = (list: readonly string[]): Markup => html`<b>${list.join(', ')}</b>`;
  const missing = namesOf(noRoom);
  const fit = sent.length < cap ? '' : `this model takes ${cap}. One photo per character first, so `;
  const rest = missing.length
    ? html`${names(missing)} ${missing.length > 1 ? 'do' : 'does'} NOT fit.`
    : covered.length
      ? html`${names(covered)} ${covered.length > 1 ? 'are all' : 'is'} included${isCut && '; the extra photos are dropped'}.`
      : unseen.length === 0 && lost.length === 0 && 'everyone is covered; the extra photos are dropped.';
  return html`${fit}${rest}${unseen.length > 0 && html` The action doesn't show ${names(unseen)}.`}
    ${lost.length > 0 && `${lost.length} file(s) not found.`}`;
}

const TEXT_ONLY =
  '⚠ No reference images → text-only generation (consistency not guaranteed). Tag characters on the shot, or add a shot reference below.';

/** Says before anything is paid what becomes of the references. */
export function statusOf(sending: Sending, { noRefs, followsSketch, ignoresRefs, twin, instead }: Choice): SendingStatus {
  const { attached, sent, covered } = sending;
  if (noRefs) {
    const words = attached
      ? `Reference images OFF — the ${attached} attached image(s) are NOT sent for this generation (text only).`
      : 'Referenzbilder AUS — text-only.';
    return { tone: 'warning', words: html`${words}${instead && ` ${instead.label} makes it.`}` };
  }
  const { length: lost } = sending.lost;
  if (attached === lost) return { tone: 'warning', words: html`${TEXT_ONLY}${lost > 0 && ` ${lost} file(s) not found.`}` };
  if (ignoresRefs) {
    const words = html`⚠ This model is TEXT-TO-IMAGE — your ${attached} reference image(s) will be DISCARDED.
      ${twin && html`<button class="link" data-click="useRefTwin" data-a0="s:${twin.key}">→ Use “${twin.label}” instead</button>`}`;
    return { tone: 'danger', words };
  }
  const own = sent.filter(({ shows }) => shows === 'own' || shows === 'person').length;
  const isMissing = sending.noRoom.length > 0 || sending.lost.length > 0;
  const count = own === attached ? html`✓ All ${attached} sent — the model can use them.` : html`✓ ${own} of ${attached} sent — ${whatOfTheRest(sending)}`;
  if (!followsSketch) return { tone: isMissing ? 'warning' : 'success', words: count };
  const people = covered.length ? ` (${covered.length} character${covered.length > 1 ? 's' : ''})` : '';
  const lock = html`Composition lock: the sketch drives the layout (reference #1), all character photos are still sent${people}.`;
  return isMissing ? { tone: 'warning', words: html`${lock} ${count}` } : { tone: 'success', words: lock };
}
