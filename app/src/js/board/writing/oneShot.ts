/*
 * Has a language model write into the open shot editor: a description from an image or a name, a
 * rewritten description, or a camera type. The two description actions check their input and hand
 * a Writing to write, which runs the request and then types the answer in or, when the user has
 * typed meanwhile, offers it behind a link. The text behind that link sits in the shared variable
 * other, which _undoRefine uses up. The camera suggestion goes its own way but keeps the same
 * rule: a field that has changed since the click keeps its value.
 */
import { answering, type Answer } from '../../../../core/answers.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { api } from '../../common/api.ts';
import { topDialog, type Dialog } from '../../common/dialog.ts';
import { typeInto } from '../../common/elements.ts';
import { ic } from '../../common/icons.ts';
import { withKeyFor } from '../../common/neededKeys.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { openProject } from '../state.ts';

/** What a language model can write into the open shot editor. It reaches the shot with the rest of the form. */

const SHORTEST_DESC = 5;
const TOO_SHORT = 'Write a description first — at least 5 characters.';
const RING_MS = 800;

/** What the button beside the status would put into the description: the text before, or one that is new. */
let other: { text: string; isNew: boolean } | undefined;

/**
 * The id is put together here, so 'desc' finds #sf-desc. The input type is a cast: refine-status
 * is reached this way too, for its className and innerHTML.
 */
const field = ({ element }: Dialog, name: string): HTMLInputElement => element.querySelector(`#sf-${name}`)!;
const valueOf = (editor: Dialog, name: string): string => field(editor, name).value.trim();

function tellStatus(editor: Dialog, words: Markup | string, isError = false): void {
  const status = field(editor, 'refine-status');
  status.hidden = false;
  status.className = isError ? 'error-text' : '';
  // Replacing the content also takes away an earlier USE IT or UNDO link.
  status.innerHTML = html`${words}`.toString();
}

/** Says what was done, with the way to the other description. */
function offer(editor: Dialog, words: string, next: NonNullable<typeof other>): void {
  other = next;
  tellStatus(editor, html`✓ ${words}
    <button class="link" data-click="_undoRefine">${next.isNew ? html`${ic('check')} USE IT` : html`${ic('undo')} UNDO`}</button>`);
}

type Writing = { button: string; busy: string; status: string; ask: () => Promise<Answer<{ text: string; done: string }>> };

/** Has the description written. Whoever has typed meanwhile keeps that, and is offered the other. */
async function write(editor: Dialog, { button, busy, status, ask }: Writing): Promise<void> {
  const desc = field(editor, 'desc');
  // The raw value is kept, not the trimmed one from valueOf, because it is compared with the raw
  // value below; a trailing space would otherwise pass for typing.
  const before = desc.value;
  const request = withKeyFor('texts', () => {
    tellStatus(editor, status);
    return answering(ask);
  });
  const answer = await working(editor.element.querySelector(`#sf-${button}-btn`)!, busy, request);
  // By now another shot may be open, with words of its own to go back to.
  if (!answer || !editor.isOpen()) return;
  if (!answer.ok) return tellStatus(editor, `✕ ${answer.error || 'failed'}`, true);
  const { text, done } = answer;
  // With 'A' at the start, 'AB' typed meanwhile and 'C' answered, the field stays 'AB' and USE IT
  // would put 'C' there.
  if (desc.value !== before) return offer(editor, `${done}, but you have typed meanwhile.`, { text, isNew: true });
  typeInto(desc, text);
  offer(editor, done, { text: before, isNew: false });
}

async function describeShot(): Promise<void> {
  // Taken before the first await, so the answer goes to the editor that was on top at the click.
  const editor = topDialog()!;
  const [src, code] = [valueOf(editor, 'src'), valueOf(editor, 'code')];
  // With an image attached the name may be empty; without one it needs two characters.
  if (!src && code.length < 2) return toast('Attach an image or type a shot name first.');
  const { preset, customPrompt } = openProject().ai;
  await write(editor, {
    button: 'describe',
    busy: src ? '⏳ LOOKING…' : '⏳ WRITING…',
    status: src ? 'Claude is looking at the image…' : 'Claude is writing…',
    async ask() {
      const answer = await api.describeShot({ src, code, style: preset || customPrompt || '' });
      return answer.ok ? { ok: true, text: answer.desc, done: answer.fromImage ? 'Described from image' : 'Generated from name' } : answer;
    },
  });
}

async function refineShotDesc(): Promise<void> {
  const editor = topDialog()!;
  const [desc, direction] = [valueOf(editor, 'desc'), valueOf(editor, 'refine-dir')];
  if (desc.length < SHORTEST_DESC) return toast(TOO_SHORT);
  await write(editor, {
    button: 'refine',
    busy: '⏳ THINKING…',
    status: 'Claude is rewriting…',
    async ask() {
      const answer = await api.refineShotDesc({ desc, direction });
      return answer.ok ? { ok: true, text: answer.refined, done: 'Refined' } : answer;
    },
  });
}

function _undoRefine(): void {
  const editor = topDialog();
  if (!editor || !other) return;
  const { text, isNew } = other;
  const desc = field(editor, 'desc');
  const before = desc.value;
  typeInto(desc, text);
  // Cleared before offer runs, since offer stores the next text here. After UNDO it stays empty,
  // and a further call returns at the check above.
  other = undefined;
  if (isNew) offer(editor, 'In its place.', { text: before, isNew: false });
  else tellStatus(editor, 'Restored original.');
  desc.focus();
}

async function autoSuggestCameraType(): Promise<void> {
  const editor = topDialog()!;
  const desc = valueOf(editor, 'desc');
  if (desc.length < SHORTEST_DESC) return toast(TOO_SHORT);
  const list = field(editor, 'cameratype');
  const before = list.value;
  const request = withKeyFor('texts', () => answering(() => api.suggestCameraType(desc)));
  const answer = await working(editor.element.querySelector('#sf-cam-suggest')!, '⏳ …', request);
  if (!answer || !editor.isOpen()) return;
  if (!answer.ok) return toast(`SUGGEST FAILED: ${answer.error}`);
  // What was chosen meanwhile stays.
  if (list.value === before) {
    typeInto(list, answer.code);
    list.animate([{ boxShadow: '0 0 0 3px var(--accent)' }, { boxShadow: '0 0 0 3px transparent' }], RING_MS);
  }
  toast(`✓ Suggested: ${answer.code}${answer.fallback ? ' (fallback)' : ''}`);
}

// The link in offer calls _undoRefine by this name, so the two must change together.
publish({ describeShot, refineShotDesc, _undoRefine, autoSuggestCameraType });
