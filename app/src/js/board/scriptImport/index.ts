import { joinedParts, unread } from '../../../../ai/storyboard/breakDown.ts';
import { api } from '../../common/api.ts';
import { openDialog, type Dialog } from '../../common/dialog.ts';
import { byId } from '../../common/elements.ts';
import { hasKeyFor } from '../../common/neededKeys.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { endStep } from '../history.ts';
import { save } from '../persistence/index.ts';
import { openProject } from '../state.ts';
import { followFilm } from '../stills/following.ts';
import './apply.ts';
import { isOpenai } from './choices.ts';
import { keepTyped, newInput, readDraft, rememberChoices, settle, styleOfFilm, type Input, type Offer } from './input.ts';
import { chosenParts, readInput, showFilms, takeOverBible, updateAiStats } from './inputStep.ts';
import { inputFooter, inputForm } from './markup.ts';
import { outcomeView, progressView, shotsOf, tick, type View } from './outcome.ts';
import { catchUp, countInFilm, hasComeIn, isStillWanted, isWantedTwice, readBefore } from './otherDoors.ts';
import { readAnew } from './rules.ts';
import {
  currentRun, findRun, keepRun, missingParts, partsOf, partUnderWay, readMissing, scriptOf, stopReading, unreadParts, waitForOthers, type Run,
} from './run.ts';
import './storyboardPdf.ts';

/** From a script to a storyboard: what to read and how, the reading, and what has come of it. */

const SHORTEST_SCRIPT = 20;
const READING_MS = 6000;
const TICK_MS = 1000;

type Asking = Offer & { opened?: { cutStyle: string } };

let dialog: Dialog<Asking> | undefined;

// The two faces of the dialog. What is typed into the first stays there.

function show(isInput: boolean, { title, footer, body }: Partial<View>): void {
  if (!dialog?.isOpen()) return;
  byId('ai-input').hidden = !isInput;
  byId('ai-run').hidden = isInput;
  if (body) byId('ai-run').innerHTML = body.toString();
  dialog.update({ title, footer });
}

function renderAiImportStep1(): void {
  show(true, { title: 'SCRIPT → STORYBOARD (Step 1/3 — Input + Director)', footer: inputFooter(currentRun() !== undefined) });
  updateAiStats();
}

function renderAiRun(): void {
  const [run, part] = [currentRun(), partUnderWay()];
  if (run) show(false, part ? progressView(run, part) : outcomeView(run));
}

/** What was typed is there again, whatever closes the dialog. What has been read is kept with its run. */
const keepForm = (): void => keepTyped(readInput(dialog!.element));

window.addEventListener('pagehide', () => {
  if (dialog?.isOpen()) keepForm();
});

const openAiImport = oneAtATime(async (): Promise<void> => {
  const [settings, run] = await Promise.all([api.getSettings(), findRun()]);
  if (!run && !(await hasKeyFor('scripts'))) return;
  if (run && !partUnderWay()) await takeUp(run);
  const [presets, styles] = await Promise.all([api.listPrompts(), api.listCutStyles().catch(() => [])]);
  const offer: Offer = { presets, styles, settings };
  const draft = readDraft();
  const input = draft ?? run?.input ?? newInput(offer);
  dialog = openDialog<Asking>({ title: '', body: inputForm(input, offer), footer: inputFooter(false), size: 'wide', data: offer, onClose: keepForm });
  showFilms(input.film);
  renderAiImportStep1();
  if (!draft) settle(readInput());
  // Left as it was, it would count as chosen once others have given the film another one.
  if (!input.cutStyle) followFilm(dialog, { cutStyle: '#ai-cutgenre' }, () => ({ cutStyle: styleOfFilm() }), () => undefined);
  // A newer script has come to the form since: its way goes on there, and the last result is offered beside it.
  if (run && (partUnderWay() || scriptOf(run.input) === scriptOf(input))) renderAiRun();
});

// The run

function tellOutcome(run: Run, isStopped: boolean): void {
  const made = run.storyboards.filter(Boolean).length;
  if (isStopped && made) toast(`■ Cancelled — kept ${made} part(s)`);
  if (dialog?.isOpen()) return renderAiRun();
  const where = 'AI → Script → Storyboard';
  const shots = made && shotsOf(joinedParts(run)).length;
  if (missingParts(run).length) toast(`⚠ Your storyboard is not complete. See ${where}`, READING_MS);
  else toast(`✓ Your storyboard is ready: ${shots} shots. Look through it in ${where}`, READING_MS);
}

/** Shows that time passes while a part is read. */
function ticking<T>(reading: Promise<T>): Promise<T> {
  const clock = setInterval(tick, TICK_MS);
  return reading.finally(() => clearInterval(clock));
}

async function follow(run: Run, since: number): Promise<void> {
  run.error = await ticking(waitForOthers(run, since));
  await catchUp(run);
  if (!hasComeIn(run, await countInFilm(run.input))) {
    await keepRun(run);
    return tellOutcome(run, false);
  }
  // What was read here may be another telling than the one in the film.
  await keepRun(run.storyboards.some(Boolean) ? { ...run, wanted: [] } : undefined);
  if (dialog?.isOpen()) renderAiImportStep1();
  toast('✓ This script has come into the film meanwhile.', READING_MS);
}

/** What has become of a script since the board was left. Whatever is in hand is shown until it has come. */
async function takeUp(run: Run): Promise<void> {
  const { since, error } = await api.scriptInHand(scriptOf(run.input));
  await catchUp(run);
  run.error ||= error;
  if (since && missingParts(run).length) void follow(run, since);
}

/** Reads what is missing. Where nothing of it comes, the result stays that was to be replaced. */
async function read(run: Run, last?: Run): Promise<void> {
  const missing = missingParts(run);
  run.error = '';
  // Whoever leaves the board meanwhile finds what was asked for now, and not what became of it before.
  void keepRun(run);
  const isStopped = await ticking(readMissing(run, renderAiRun));
  if (last && missing.every((index) => !run.storyboards[index])) {
    await keepRun({ ...last, error: run.error });
    renderAiRun();
    return toast(`⚠ Nothing new has come, so the last result stays: ${run.error}`, READING_MS);
  }
  // Whoever stops it goes on with what there is.
  if (isStopped && run.storyboards.some(Boolean)) run.wanted = [];
  await keepRun(run);
  tellOutcome(run, isStopped);
}

/** The film remembers how it was broken down. */
function keepChoices({ detail, angles, length }: Input): void {
  endStep();
  Object.assign(openProject().ai, { detail, angleCoverage: angles, targetLen: length.trim() });
  void save(true);
}

/** What there is of this script, as the user has seen it. */
function seenOf(input: Input): Run | undefined {
  const seen = currentRun();
  return seen?.storyboards.some(Boolean) && scriptOf(seen.input) === scriptOf(input) ? seen : undefined;
}

const isWantedAnew = (): Promise<boolean> =>
  ask({
    title: 'Read it anew?',
    message: 'Parts of this script that are read already would be replaced, and paid for again. The last result has them, and offers to read only what is missing.',
    yes: 'Read anew',
    no: 'Show the last result',
  });

const runAiGeneration = oneAtATime(async (): Promise<void> => {
  const input = readInput();
  if (scriptOf(input).length < SHORTEST_SCRIPT) return toast('SCRIPT TOO SHORT');
  const { presets } = dialog!.data;
  const parts = partsOf(input).length;
  const wanted = chosenParts(parts);
  const seen = seenOf(input);
  // Whoever hasn't seen all there is can't want another one.
  const unseen = seen ? (await catchUp(seen)) && seen : await readBefore(input, presets);
  if (unseen) {
    if (!seen) takeOverBible(unseen.input.notes);
    void keepRun(unseen);
    renderAiRun();
    return toast('This script was read before, and is not in this film yet: nothing was ordered now. To have all of it read anew, go BACK and press GENERATE again.', READING_MS);
  }

  const inFilm = await countInFilm(input);
  const isInFilm = seen ? hasComeIn(seen, inFilm) : inFilm > 0;
  if (isInFilm && !(await isWantedTwice())) return;
  const canStay = !isInFilm && seen?.input.detail === input.detail && seen.storyboards.length === parts;
  const { storyboards, isAskedFirst } = readAnew(seen?.storyboards ?? [], { parts, wanted, canStay });
  if (isAskedFirst && !(await isWantedAnew())) return renderAiRun();
  if (!input.preset && !input.customPrompt) return toast('Choose a director style first: the one this film names is not on this computer.', READING_MS);
  if (!(await hasKeyFor(isOpenai(input.model) ? 'gptTexts' : 'texts'))) return;
  if (partUnderWay()) return toast('A script is already being read. Wait for it, or cancel it first.');
  rememberChoices(input);
  keepChoices(input);
  settle(input);
  const prompt = presets.find(({ id }) => id === input.preset)?.systemPrompt;
  await read({ ...unread([]), storyboards, input, prompt, wanted, begunAt: Date.now(), inFilm }, seen);
});

function cancelChunkGen(): void {
  stopReading();
  toast('CANCELLING — finishing current part…');
}

const retryFailedChunks = oneAtATime(async (): Promise<void> => {
  const run = currentRun();
  if (!run || partUnderWay() || !(await isStillWanted(run))) return;
  // The result names those that failed, else all that it lacks.
  if (!missingParts(run).length) run.wanted = unreadParts(run);
  await catchUp(run);
  await read(run);
});

function finishChunkGen(): void {
  const run = currentRun();
  if (!run) return;
  void keepRun({ ...run, wanted: [] });
  renderAiRun();
}

publish({ openAiImport, renderAiImportStep1, renderAiRun, runAiGeneration, cancelChunkGen, retryFailedChunks, finishChunkGen });
