/*
 * Shows the project's mood pictures in a sheet that is built on opening and removed on closing.
 * The project's list is what counts: adding, removing and typing change it through one function,
 * which also puts off the save until the changes pause. Adding and removing then draw the screen,
 * and so does each render of the board. Drawing matches the list's elements with the items by id
 * and then applies the filter. While the board is closed, drawing does nothing.
 */
import { answering, CANCELLED } from '../../../../core/answers.ts';
import { count } from '../../../../core/count.ts';
import { html } from '../../../../core/escape.ts';
import { folded } from '../../../../core/values.ts';
import type { MoodBoardItem } from '../../../../project/records.ts';
import { api } from '../../common/api.ts';
import { isTyping, showIn } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { addSheet, openSurface } from '../../common/surfaces.ts';
import { toast } from '../../common/toast.ts';
import { afterRender } from '../drawing/index.ts';
import { endStep } from '../history.ts';
import { highlight } from '../importing/highlight.ts';
import { telling } from '../importing/progress.ts';
import { carriesFiles, droppedFiles } from '../importing/sources.ts';
import { toSrc } from '../media.ts';
import { save } from '../persistence/index.ts';
import { KEYS } from '../keys/shortcutTable.ts';
import { showPictures } from '../smallPictures.ts';
import { openProject } from '../state.ts';
import { mood, MOOD_BOARD, nothing } from './markup.ts';

/** Pictures for the feel of the film. They fill the window; nothing of the screen stays once it is closed. */

const READING_MS = 6000;
/**
 * Every change starts the wait again: changes at 0, 200 and 500 ms lead to one save at 1100 ms.
 */
const REST_MS = 600;

/**
 * These are names of item properties and also the names of the textareas, which fill relies on.
 */
type Field = 'tags' | 'note';

/**
 * Set exactly while the board is on screen; drawing, opening and closing all go by it.
 */
let open: { screen: HTMLElement; leave(): void } | undefined;

/**
 * The template begins with white space, so the first element is taken and not the first node.
 */
function elementOf(item: MoodBoardItem): Element {
  const made = document.createElement('ul');
  made.innerHTML = mood(item).toString();
  return made.firstElementChild!;
}

/** Moves no more than it must: somebody may be typing into one of the fields. */
function fill(list: HTMLElement, items: readonly MoodBoardItem[]): void {
  const shown = new Map([...list.querySelectorAll<HTMLElement>('li')].map((element) => [element.dataset.mood!, element]));
  const staying = new Set(items.map(({ id }) => id));
  // Goes first, so that the places below line up. If B goes from A, B, C, then A and C already
  // stand right and neither is moved.
  for (const [id, element] of shown) if (!staying.has(id)) element.remove();
  for (const [place, item] of items.entries()) {
    const element = shown.get(item.id) ?? elementOf(item);
    const before = list.children[place];
    // Moving an element would take the focus from a field inside it. Past the end there is no
    // element before which to insert, and null appends.
    if (element !== before) list.insertBefore(element, before ?? null);
    for (const field of element.querySelectorAll('textarea')) {
      const text = item[field.name as Field];
      // Writing even the same text could move the caret, so an equal field is not touched.
      if (field.value !== text) field.value = text;
    }
  }
}

function showFound(screen: HTMLElement, items: readonly MoodBoardItem[]): void {
  const query = folded(screen.querySelector('input')!.value.trim());
  // An empty query is contained in every text and so finds all. The name is searched too, and a
  // missing one counts as empty.
  const found = items.filter(({ tags, note, name = '' }) => [tags, note, name].some((text) => folded(text).includes(query)));
  const ids = new Set(found.map(({ id }) => id));
  for (const element of screen.querySelectorAll('li')) element.hidden = !ids.has(element.dataset.mood!);
  showIn(screen.querySelector('.empty-state')!, found.length ? '' : nothing(query !== ''));
}

function draw(): void {
  if (!open) return;
  const { screen } = open;
  const items = openProject().moodBoard;
  fill(screen.querySelector('ul')!, items);
  // Comes after fill, since it hides or shows the elements that exist by then, new ones included.
  showFound(screen, items);
  screen.querySelector('[role=status]')!.textContent = count(items.length, 'image');
  void showPictures(screen);
}

afterRender(draw);

let saving: ReturnType<typeof setTimeout>;

/** What is done here is no step of the board, and no undo there takes it back. */
function change(work: (items: MoodBoardItem[]) => void): void {
  // The work changes the project's own array in place; what the callback returns is ignored.
  endStep();
  work(openProject().moodBoard);
  // Not at every key: a long film takes a moment.
  clearTimeout(saving);
  saving = setTimeout(save, REST_MS);
}

function openMoodBoard(): void {
  if (open) return;
  const screen = addSheet('viewer mood-board', 'Mood board', MOOD_BOARD);
  // In a field, the first Escape only moves the focus to the screen, and the next one closes the
  // board.
  open = { screen, leave: openSurface({ element: screen, onEscape: () => (isTyping() ? screen.focus() : closeMoodBoard()), keys: KEYS.moodBoard }) };
  draw();
}

function closeMoodBoard(): void {
  open?.screen.remove();
  open?.leave();
  open = undefined;
}

async function add(paths?: string[]): Promise<void> {
  const adding = answering(() => api.pickMoodBoardImages(paths && { paths }));
  const answer = await telling(adding, paths && `Adding ${count(paths.length, 'image')}…`);
  // Cancelling is no failure and ends without a message.
  if (!answer.ok) return answer.error === CANCELLED ? undefined : toast(`ADD FAILED: ${answer.error}`);
  const { added, failed } = answer;
  change((items) => items.push(...added));
  draw();
  toast(`✓ Added ${count(added.length, 'image')}`);
  // Some files can fail while others are added, so both messages may appear, this one for longer.
  if (failed.length) toast(`⚠ Not added:\n${failed.map(({ name, error }) => `${name}: ${error}`).join('\n')}`, READING_MS);
}

async function dropMoods(event: DragEvent): Promise<void> {
  if (!carriesFiles(event)) return;
  // Must happen before the first await, or the browser would handle the drop itself. The files are
  // also read before it, since a drop's data is open only during the event.
  event.preventDefault();
  highlight();
  const dropped = droppedFiles(event);
  const paths = (await Promise.all(dropped.map(({ file }) => api.getFilePath(file)))).filter(Boolean);
  // Files without a path were filtered out: five dropped with three paths give "2 of 5 dropped
  // items".
  const unread = dropped.length - paths.length;
  if (unread) {
    toast(`${unread} of ${count(dropped.length, 'dropped item')} could not be read — only real files from Explorer/Finder work here.`, READING_MS);
  }
  await add(paths.length ? paths : undefined);
}

/**
 * Does not draw: the field already holds the text. The filter therefore takes the new words into
 * account only at the next drawing.
 */
function updateMood(id: string, field: Field, text: string): void {
  change((items) => {
    const item = items.find((item) => item.id === id);
    if (item) item[field] = text;
  });
}

async function deleteMood(id: string): Promise<void> {
  const message = '(The file stays on disk in mood-board/ folder — you can re-add it later.)';
  if (!(await ask({ title: 'Remove this image from the mood board?', message, yes: 'Remove', danger: true }))) return;
  // Looked up after the answer, as the list may have changed while the question stood. Without the
  // check below, -1 would make splice remove the last picture.
  const place = openProject().moodBoard.findIndex((item) => item.id === id);
  if (place < 0) return;
  change((items) => items.splice(place, 1));
  draw();
  // Whoever goes by keys stays where the picture was.
  const buttons = open?.screen.querySelectorAll<HTMLElement>('.mood-remove') ?? [];
  // The next picture has moved up to this place. After removing the last of three, place 2 is
  // empty and the button at 1 gets the focus.
  (buttons[place] ?? buttons[place - 1])?.focus();
}

function viewMood(src: string): void {
  const viewer = addSheet('viewer mood-viewer', 'Image', html`<img src="${toSrc(src)}" alt="">`);
  // Uses leave before its line is reached, which works because close runs only on a later click or
  // Escape.
  const close = (): void => {
    viewer.remove();
    leave();
  };
  viewer.addEventListener('click', close);
  const leave = openSurface({ element: viewer, onEscape: close });
}

publish({
  openMoodBoard, closeMoodBoard, dropMoods, updateMood, deleteMood, viewMood,
  searchMoods: draw,
  // Wrapped so that nothing the caller passes can land in paths.
  addMoods: () => add(),
});
