import { messageOf } from '../../../core/answers.ts';
import { html, type Markup } from '../../../core/escape.ts';
import type { KeyTest } from '../../../providers/types.ts';
import type { SettingsSnapshot } from '../../../settings/types.ts';
import { byId } from '../common/elements.ts';
import { isKeyStored } from '../common/neededKeys.ts';
import { publish } from '../common/operations.ts';
import { ask } from '../common/questions.ts';
import { takeWantedKey } from '../common/wayBack.ts';
import { loadImageModels } from './defaults.ts';
import { KEY_CARDS, type KeyCard } from './keyCards.ts';
import { card, line, outsideLink, type Section } from './section.ts';
import { readSettings } from './snapshot.ts';

/** The one key that makes pictures and clips; whoever has none is led to it. */
const FIRST_KEY = 'atlas';
const STORED = '••••••••••••••• (stored)';

const pill = (id: string): Markup => html`<span class="pill" id="${id}-pill">Not set</span>`;

const keyCard = ({ id, title, about, page, hint, words }: KeyCard): Markup =>
  card(
    { title, icon: id === 'elevenlabs' ? 'mic' : 'key', words, end: pill(id) },
    line(html`${about} Get a key at ${outsideLink(page, new URL(page).hostname.replace('www.', ''))}.`),
    html`
      <label class="field">
        <span>API Key</span>
        <input
          class="input" id="${id}-key" type="password" placeholder="${hint}" autocomplete="off" spellcheck="false"
          data-keydown="saveKey" data-key="Enter" data-a0="s:${id}"
        >
      </label>
      <div class="buttons">
        <button class="button danger" data-click="deleteKey" data-a0="s:${id}">DELETE</button>
        <button class="button" data-click="testKey" data-a0="s:${id}">TEST SAVED KEY</button>
        <button class="button accent" data-click="saveKey" data-a0="s:${id}">SAVE</button>
      </div>
      <p class="notice" id="${id}-status" role="status" hidden></p>`,
  );

export const keys: Section = {
  id: 'api-keys',
  label: 'API Keys',
  icon: 'key',
  words: 'api keys anthropic claude atlas cloud image generation',
  title: 'API Keys',
  line: "Encrypted with a master key in your system's key store. A key goes to the service it belongs to, and nowhere else.",
  badge: html`<span class="pill" id="core-keys">0/2</span>`,
  content: html`
    <aside class="first-key" id="first-key" hidden>
      <h3>Your first picture needs one key: Atlas Cloud</h3>
      <ol>
        <li>Get it at ${outsideLink('https://www.atlascloud.ai', 'atlascloud.ai')}.</li>
        <li>Paste it into the field below and press SAVE.</li>
      </ol>
      <p>All other keys can wait.</p>
    </aside>
    ${KEY_CARDS.map(keyCard)}`,
};

const fieldOf = ({ id }: KeyCard): HTMLInputElement => byId<HTMLInputElement>(`${id}-key`);

function showPill(id: string, isSet: boolean, text: string): void {
  byId(id).classList.toggle('set', isSet);
  byId(id).textContent = text;
}

const makesPictures = ({ providers }: SettingsSnapshot): boolean => Object.values(providers).includes(true);

export async function updateKeyPills(): Promise<void> {
  const settings = await readSettings();
  for (const key of KEY_CARDS) {
    const isStored = isKeyStored(settings, key.id);
    showPill(`${key.id}-pill`, isStored, isStored ? 'Configured' : 'Not set');
    fieldOf(key).placeholder = isStored ? STORED : key.hint;
  }
  const core = [settings.apiKeySet, settings.atlasKeySet].filter(Boolean).length;
  showPill('core-keys', core === 2, `${core}/2`);
  byId('first-key').hidden = makesPictures(settings);
}

/** Before anything is typed: a card that moves under the hand would be lost. */
export async function showKeys(): Promise<void> {
  await updateKeyPills();
  const guide = byId('first-key');
  const wantedId = takeWantedKey();
  const wanted = KEY_CARDS.find(({ id }) => id === wantedId);
  if (!guide.hidden) guide.after(fieldOf(cardOf(FIRST_KEY)).closest('.panel')!);
  if (!wanted) return;
  guide.before(fieldOf(wanted).closest('.panel')!);
  fieldOf(wanted).focus();
}

const cardOf = (id: string): KeyCard => KEY_CARDS.find((key) => key.id === id)!;

type Look = '' | 'success' | 'danger';

function tell({ id }: KeyCard, message: string, look: Look): void {
  const status = byId(`${id}-status`);
  status.hidden = false;
  status.className = `notice ${look}`;
  status.textContent = message;
}

async function changed(key: KeyCard, message: string): Promise<void> {
  tell(key, message, 'success');
  // The list of image models follows the keys.
  await Promise.all([updateKeyPills(), loadImageModels()]);
}

function passed({ model, requestId, note, voices }: Extract<KeyTest, { ok: true }>): string {
  const seen = [
    model && `Model: ${model}`,
    note,
    voices !== undefined && `${voices} voices available`,
    requestId && `Request ID: ${requestId}`,
  ].find(Boolean);
  return seen ? `✓ Connected — ${seen}` : '✓ Connected (key valid)';
}

publish({
  updateKeyPills,

  async saveKey(id: string) {
    const key = cardOf(id);
    const field = fieldOf(key);
    const typed = field.value.trim();
    if (!typed) return tell(key, 'Key is empty', 'danger');
    const answer = await key.store(typed);
    if (!answer.ok) return tell(key, `Error: ${answer.error}`, 'danger');
    field.value = '';
    await changed(key, '✓ Saved (encrypted)');
  },

  async deleteKey(id: string) {
    const key = cardOf(id);
    const message = 'It is removed from this computer. The service itself still knows it.';
    if (!(await ask({ title: `Delete the key of ${key.title}?`, message, yes: 'Delete', danger: true }))) return;
    const answer = await key.store('');
    if (!answer.ok) return tell(key, `✕ NOT deleted — ${answer.error}`, 'danger');
    await changed(key, '✓ Deleted');
  },

  async testKey(id: string) {
    const key = cardOf(id);
    if (fieldOf(key).value.trim()) return tell(key, 'Save this key first, then test the saved key.', 'danger');
    tell(key, 'Testing saved key…', '');
    try {
      const answer = await key.test();
      if (answer.ok) tell(key, passed(answer), 'success');
      else tell(key, `Test failed: ${answer.error || 'No response'}`, 'danger');
    } catch (error) {
      tell(key, `Test failed: ${messageOf(error)}`, 'danger');
    }
  },
});
