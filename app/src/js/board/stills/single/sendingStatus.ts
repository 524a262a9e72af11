import { count } from '../../../../../core/count.ts';
import { html, type Markup } from '../../../../../core/escape.ts';
import type { Sending } from '../../../../../film/prompts/sending.ts';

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
  const missing = noRoom.flatMap(({ name }) => name ?? []);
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
export function statusOf(sending: Sending, choice: Choice): SendingStatus {
  const { tone, words } = refsStatus(sending, choice);
  const { untagged, toSend } = sending;
  // Tags would bring no photo to a model that is shown none.
  if (!untagged.length || choice.noRefs || (choice.ignoresRefs && toSend)) return { tone, words };
  return {
    tone: tone === 'success' ? 'warning' : tone,
    words: html`${words} <b>${untagged.join(', ')}</b> ${untagged.length > 1 ? 'are' : 'is'} named here, but not tagged: no photo goes along.`,
  };
}

function refsStatus(sending: Sending, { noRefs, followsSketch, ignoresRefs, twin, instead }: Choice): SendingStatus {
  const { attached, toSend, sent, covered } = sending;
  if (noRefs) {
    const words = toSend
      ? `Reference images OFF — the ${toSend} attached image(s) are NOT sent for this generation (text only).`
      : 'Referenzbilder AUS — text-only.';
    return { tone: 'warning', words: html`${words}${instead && ` ${instead.label} makes it.`}` };
  }
  const { length: lost } = sending.lost;
  if (!toSend) return { tone: 'warning', words: html`${TEXT_ONLY}${lost > 0 && ` ${lost} file(s) not found.`}` };
  if (ignoresRefs) {
    const words = html`⚠ This model is TEXT-TO-IMAGE — your ${toSend} reference image(s) will be DISCARDED.
      ${twin && html`<button class="link" data-click="useRefTwin" data-a0="s:${twin.key}">→ Use “${twin.label}” instead</button>`}`;
    return { tone: 'danger', words };
  }
  const isMissing = sending.noRoom.length > 0 || sending.lost.length > 0;
  const counted = sent.length === attached ? html`✓ All ${attached} sent — the model can use them.` : html`✓ ${sent.length} of ${attached} sent — ${whatOfTheRest(sending)}`;
  if (!followsSketch) return { tone: isMissing ? 'warning' : 'success', words: counted };
  const people = covered.length ? `, all character photos are still sent (${count(covered.length, 'character')})` : '';
  const lock = html`Composition lock: the sketch drives the layout (reference #1)${people}.`;
  return isMissing ? { tone: 'warning', words: html`${lock} ${counted}` } : { tone: 'success', words: lock };
}
