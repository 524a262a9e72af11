/*
 * Runs the first step's form: it reads the fields into an Input and keeps what depends on them up
 * to date. A change of script goes through updateAiStats, which renews the film picker, then the
 * counts, then the ticks for the parts, and ends with the cost line. The fields themselves are the
 * state; beside them there is only a flag for a bible being written. That request can outlast the
 * dialog, so its answer goes into the form on the page or else into the draft.
 */
import { bibleIn, withBible } from '../../../../ai/storyboard/bible.ts';
import { answering } from '../../../../core/answers.ts';
import { hasLook, impliesLook } from '../../../../film/looks/filmLook.ts';
import { detectFilms } from '../../../../intake/script/script-chunker.ts';
import { api } from '../../common/api.ts';
import { topDialog } from '../../common/dialog.ts';
import { byId } from '../../common/elements.ts';
import { withKeyFor } from '../../common/neededKeys.ts';
import { publish } from '../../common/operations.ts';
import { paidWork } from '../../common/paidWork.ts';
import { tell } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { openProject } from '../state.ts';
import { isOpenai } from './choices.ts';
import { keepDraft, readDraft, styleOfFilm, type Input, type Offer } from './input.ts';
import { filmPicker, partTick, privacyNote, promptButton } from './markup.ts';
import { ALL_FILMS, countTokens, countWords, formatSec, parseTargetSec, partsNamed } from './rules.ts';
import { currentRun, partsOf, scriptOf } from './run.ts';

/** The first step: the script, and how it is to be read. */

const READING_MS = 7000;
const SHORTEST_FOR_BIBLE = 200;

/**
 * Typed as an input for convenience, though some of these are wrappers or text lines: use only
 * what the element at hand really has.
 */
const field = (name: string): HTMLInputElement => byId(`ai-${name}`);
const valueOf = (name: string): string => field(name).value;

/** What the fields hold, also once their dialog has left the page. */
export function readInput(within: ParentNode = document): Input {
  const inside = (name: string): HTMLInputElement | null => within.querySelector(`#ai-${name}`);
  // A field that isn't there reads as empty. The film picker, for one, exists only while the
  // script holds films, and its absence then means all films.
  const value = (name: string): string => inside(name)?.value ?? '';
  // Two values are turned into "nothing of one's own": a read-only prompt becomes null, and a cut
  // style equal to the film's becomes empty, so that applying the result doesn't count it as a
  // choice.
  return {
    script: value('script'),
    film: value('film') || ALL_FILMS,
    withApproach: inside('film-ctx')?.checked ?? false,
    isSplit: inside('autosplit')!.checked,
    preset: value('preset'),
    customPrompt: inside('prompt')!.readOnly ? null : value('prompt'),
    model: value('model'),
    lang: value('lang'),
    detail: value('detail'),
    angles: value('angles'),
    length: value('targetlen'),
    cutStyle: value('cutgenre') === styleOfFilm() ? '' : value('cutgenre'),
    notes: value('ctx'),
  };
}

const presetOf = (id: string) => topDialog<Offer>()?.data.presets.find((preset) => preset.id === id);

// Films

/** Follows the script, and keeps the choice while it holds the same films. */
export function showFilms(chosen = ALL_FILMS): void {
  const wrap = field('film-wrap');
  const { films, preamble } = detectFilms(valueOf('script'));
  const titles = films.map(({ title }) => title).join('|');
  // The joined titles, such as "A|B", tell whether the picker has to be rebuilt. While they are
  // the same it is left alone, so openAiImport can pass the stored film first and the later call
  // without an argument doesn't reset it.
  if (titles !== (wrap.dataset.films ?? '')) {
    wrap.innerHTML = films.length ? filmPicker(films, preamble, chosen).toString() : '';
    wrap.dataset.films = titles;
    wrap.hidden = !films.length;
  }
}

function onAiFilmChange(): void {
  // A choice that is no index into the films, or a film without a duration, leaves the target
  // length as it was.
  const seconds = detectFilms(valueOf('script')).films[Number(valueOf('film'))]?.durationSec;
  if (seconds) field('targetlen').value = formatSec(seconds);
  updateAiStats();
}

// Parts

const ticks = (): HTMLInputElement[] => [...field('parts-list').querySelectorAll('input')];

/** The indexes of the parts to read; with none ticked, all of them. */
export function chosenParts(count: number): number[] {
  const isTicked = ticks().map(({ checked }) => checked);
  const all = Array.from({ length: count }, (_, index) => index);
  // With 4 parts and the second and fourth ticked this gives [1, 3]; with none ticked, [0, 1, 2,
  // 3].
  return isTicked.includes(true) ? all.filter((index) => isTicked[index]) : all;
}

function aiUpdatePartsSel(): void {
  const isTicked = ticks().map(({ checked }) => checked);
  const count = isTicked.filter(Boolean).length;
  field('parts-sel').textContent = count ? `→ will generate ${count} of ${isTicked.length} parts` : '→ no parts selected: all will be generated';
  // A script in one piece has no ticks, and still costs one request.
  const requests = chosenParts(isTicked.length || 1).length;
  const service = isOpenai(valueOf('model')) ? 'ChatGPT' : 'Claude';
  // It is read once the script comes into the film.
  const look = service === 'Claude' && impliesLook(valueOf('script')) && !hasLook(openProject()) ? ', and 1 for the film’s look' : '';
  // A blank script leaves the line empty, since nothing would be sent.
  field('cost').textContent = valueOf('script').trim() && `${requests} ${requests > 1 ? 'requests' : 'request'} to ${service}${look}`;
}

function showParts(count: number): void {
  field('parts-wrap').hidden = count < 2;
  const before = ticks();
  // Rebuilt only when the number of ticks changes, so typing doesn't undo a selection. A single
  // part needs no list and counts as 0 here.
  if (before.length !== (count < 2 ? 0 : count)) {
    const isTicked = before.map(({ checked }) => checked);
    // Ticks are carried over by position and new parts start ticked: [on, off] with 3 parts
    // becomes [on, off, on].
    field('parts-list').innerHTML = count < 2 ? '' : Array.from({ length: count }, (_, index) => partTick(index, isTicked[index] ?? true)).join('');
  }
  aiUpdatePartsSel();
}

function aiPartsAll(on: boolean): void {
  // Ticks set by code send no change event, so the lines that depend on them are refreshed by
  // hand. Clearing them all amounts to reading everything, see chosenParts.
  for (const tick of ticks()) tick.checked = on;
  aiUpdatePartsSel();
}

function aiPartsNamed(): void {
  const named = partsNamed(valueOf('parts'), ticks().length);
  // Ticks that aren't named are cleared too: the typed text replaces the selection and doesn't add
  // to it.
  for (const [index, tick] of ticks().entries()) tick.checked = named.includes(index);
  aiUpdatePartsSel();
}

// The script

export function updateAiStats(): void {
  // Has to come first: readInput takes the film from the picker, which must already fit the
  // script.
  showFilms();
  const input = readInput();
  const script = scriptOf(input);
  const count = partsOf(input).length;
  const target = parseTargetSec(input.length);
  field('stats').textContent = script && [
    `${countWords(script)} words`,
    `~${countTokens(script)} tokens`,
    ...(count > 1 ? [`long script → auto-split into ${count} parts`] : []),
    ...(target ? [`target ${formatSec(target)}`] : []),
  ].join(' · ');
  showParts(count);
}

async function pickScriptFile(): Promise<void> {
  // Remembered before the file is chosen. If this dialog has been closed meanwhile, the text is
  // dropped.
  const dialog = topDialog();
  const picked = await api.pickScript();
  if (!dialog?.isOpen() || 'cancelled' in picked) return;
  if (!picked.ok) {
    await tell({
      title: 'Could not parse the script file',
      message: `${picked.name}: ${picked.error}\n\nTip: if it's a PDF, make sure it contains real text (not scanned images). For .doc files, save as .docx first.`,
    });
    return;
  }
  field('script').value = picked.text;
  updateAiStats();
  toast(`✓ ${picked.name} (${picked.stats.words} words)`);
}

const BIBLE = {
  title: 'The bible is still being written. Leave the board?',
  message: 'It is paid for, and would be lost.',
};

/**
 * Kept outside the dialog, so that closing and reopening it can't start a second request, and
 * applyAi can tell that one is running.
 */
let isReadingBible = false;

export const isBibleUnderWay = (): boolean => isReadingBible;

async function aiRunScriptBible(): Promise<void> {
  const input = readInput();
  // Measured on the whole script, while the request carries what scriptOf makes of the form.
  if (input.script.trim().length < SHORTEST_FOR_BIBLE) return toast('LOAD OR PASTE A SCRIPT FIRST');
  if (isReadingBible) return toast('The bible is already being written.');
  isReadingBible = true;
  const request = withKeyFor('texts', () => paidWork(BIBLE, () => answering(() => api.scriptBible({ scriptText: scriptOf(input) }))));
  const answer = await working(field('bible-btn') as unknown as HTMLButtonElement, '⏳ READING SCRIPT…', request);
  isReadingBible = false;
  if (!answer) return;
  if (!answer.ok) return toast(`BIBLE FAILED: ${answer.error}`, READING_MS);
  // The dialog may have been closed, and opened again, since.
  const notes = document.querySelector<HTMLTextAreaElement>('#ai-ctx');
  if (notes) notes.value = withBible(notes.value, answer.bible);
  else {
    // With no form on the page, the bible joins the newest input there is: the draft, else that of
    // the current run, else the one read at the start. As a draft it is found when the dialog
    // opens again.
    const left = readDraft() ?? currentRun()?.input ?? input;
    keepDraft({ ...left, notes: withBible(left.notes, answer.bible) });
  }
  toast(`✓ BIBLE WRITTEN — ${notes ? 'read it, fix anything wrong, then GENERATE' : 'it waits in AI → Script → Storyboard'}`, READING_MS);
}

/** The bible that another door has read a script with, for a form that has none: what goes into the film is what stands here. */
export function takeOverBible(context: string): void {
  const notes = field('ctx');
  // A bible that already stands in the notes is left alone, with any corrections made to it.
  if (!bibleIn(notes.value)) notes.value = withBible(notes.value, bibleIn(context));
}

// The choices

function showPrompt(text: string, isOwn: boolean): void {
  field('prompt').value = text;
  // Being read-only is also the record of whose prompt this is: readInput hands on the text only
  // when it can be edited.
  field('prompt').readOnly = !isOwn;
  field('prompt-btn').textContent = promptButton(isOwn);
}

function onPresetChange(): void {
  // Choosing a preset discards a prompt of one's own. An id that isn't on offer empties both hint
  // and prompt.
  const preset = presetOf(valueOf('preset'));
  field('preset-hint').textContent = preset?.description ?? '';
  showPrompt(preset?.systemPrompt ?? '', false);
}

function toggleAiPromptEdit(): void {
  // readOnly is the state before the switch. Going to one's own prompt starts from the text shown;
  // going back restores the preset's and drops the edits.
  const { readOnly, value } = field('prompt');
  showPrompt(readOnly ? value : (presetOf(valueOf('preset'))?.systemPrompt ?? ''), readOnly);
  if (readOnly) field('prompt').focus();
}

function onAiModelChange(): void {
  field('privacy').innerHTML = privacyNote(valueOf('model')).toString();
  // The cost line names the service, and only for Claude the extra request for the look.
  aiUpdatePartsSel();
}

publish({
  updateAiStats, pickScriptFile, aiRunScriptBible, onAiFilmChange, aiPartsAll, aiPartsNamed, aiUpdatePartsSel,
  onPresetChange, toggleAiPromptEdit, onAiModelChange,
});
