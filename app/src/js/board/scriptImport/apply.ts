/*
 * Puts a finished breakdown into a film: as a new project, added to the open one, or in place of
 * its acts. applyAi asks and catches up first, then picks the bible and runs one of the two
 * writers, which answer with an empty string on success and an error text otherwise. Only success
 * drops the kept run and closes the dialog, so after a refusal or a cancel the result is still
 * there to be added.
 */
import { bibleIn } from '../../../../ai/storyboard/bible.ts';
import { joinedParts } from '../../../../ai/storyboard/breakDown.ts';
import { answering, CANCELLED } from '../../../../core/answers.ts';
import type { ApplyMode } from '../../../../ai/types.ts';
import { oneLine } from '../../../../core/values.ts';
import { api } from '../../common/api.ts';
import { topDialog } from '../../common/dialog.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { callOperation, publish } from '../../common/operations.ts';
import { paidWork } from '../../common/paidWork.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { theScript } from '../../common/film/asked.ts';
import { flushPendingSave, goProjects, save } from '../persistence/index.ts';
import { writeThroughMain } from '../persistence/throughMain.ts';
import { openProject } from '../state.ts';
import { chooseCutStyle } from '../stills/cutStyle.ts';
import { rememberChoices, settle, styleOfFilm } from './input.ts';
import { isBibleUnderWay, readInput } from './inputStep.ts';
import { catchUp, isStillWanted } from './otherDoors.ts';
import { contextOf, currentRun, keepRun, scriptOf, type Run } from './run.ts';

/** The way of a finished breakdown into a film. */

const READING_MS = 800;
const CAUGHT_UP_MS = 6000;

const STORYBOARD = {
  title: 'The storyboard is still being added. Leave the board?',
  message: 'It is paid for. Left now, it may be added without the board knowing, and would be offered again.',
};

/** Answers the refusal, if there was one. */
async function intoNewProject(run: Run, bible: string): Promise<string> {
  const storyboard = joinedParts(run);
  // The bible goes in as the character context, beside whatever else the image settings hold.
  // Without one, the empty string spreads to nothing below and the storyboard's own ai stays as it
  // is.
  const ai = { ...storyboard.ai, image: { ...storyboard.ai?.image, characterContext: bible } };
  const answer = await answering(() =>
    api.aiCreateNewFromStoryboard({ ...storyboard, ...(bible && { ai }), cutGenre: run.input.cutStyle || styleOfFilm() }, scriptOf(run.input)),
  );
  return answer.ok ? '' : answer.error;
}

async function intoThisFilm(run: Run, bible: string, mode: ApplyMode): Promise<string> {
  // A replace waits until pending edits are saved, and gives up with the error if that fails. An
  // append goes on without this.
  const free = mode === 'replace' ? await flushPendingSave('replacing the storyboard') : undefined;
  if (free?.ok === false) return free.error;
  const known = new Set<string>();
  const answer = await writeThroughMain(mode === 'append' ? 'Append AI script' : 'Replace board with AI script', theScript, async () => {
    const told = await api.aiApplyToProject(joinedParts(run), mode, scriptOf(run.input));
    for (const { id } of openProject().acts) known.add(id);
    return told;
  });
  if (!answer.ok) return answer.error;
  // Asked for after the write, so that style and bible go into the project as it is open by then.
  const { ai } = openProject();
  // Empty means that no other style was chosen, so the film keeps its own.
  if (run.input.cutStyle) {
    chooseCutStyle(run.input.cutStyle);
    void save();
  }
  // An empty bible never clears the film's own, and an unchanged one causes no further save.
  if (bible && oneLine(bible) !== oneLine(ai.image?.characterContext)) {
    ai.image = { ...ai.image, characterContext: bible };
    void save();
  }
  // The known ids were collected inside the callback. If those were a and b, and the project now
  // has a, b and c, then c is the act to show.
  const added = openProject().acts.find(({ id }) => !known.has(id));
  if (added) callOperation('showAct', added.id);
  return '';
}

const isReplacing = (): Promise<boolean> =>
  ask({
    title: 'Replace the current project’s acts/shots with this script?',
    message:
      'The existing acts, shots and the timeline edit will be lost. Your cast, mood board, budget, workspace layout and voice ' +
      'settings are kept.',
    yes: 'Replace',
    danger: true,
  });

const applyAi = oneAtATime(async (mode: ApplyMode, button: HTMLButtonElement): Promise<void> => {
  // Both are taken before the first wait: the questions below open dialogs of their own.
  const [run, dialog] = [currentRun(), topDialog()];
  if (!run || (mode === 'replace' && !(await isReplacing())) || (mode === 'append' && !(await isStillWanted(run)))) return;
  // If catching up brought something in, nothing is added yet. The result is drawn again, and the
  // user decides on what is there now.
  if (mode !== 'newProject' && (await catchUp(run))) {
    callOperation('renderAiRun');
    return toast('More of this script has been read since, and is here now. Look it through, then add it.', CAUGHT_UP_MS);
  }
  const form = readInput(dialog!.element);
  // Whatever was written or corrected since it was read counts too.
  const isInForm = scriptOf(form) === scriptOf(run.input);
  // A form that has gone on to another script needn't wait, because that bible isn't for this run.
  if (isInForm && isBibleUnderWay()) return toast('The bible of this script is still being written. Wait for it, and the film gets both.');
  const bible = bibleIn(contextOf(isInForm ? form : run.input));
  const isNew = mode === 'newProject';
  dialog!.element.inert = true;
  const work = paidWork(STORYBOARD, () => (isNew ? intoNewProject(run, bible) : intoThisFilm(run, bible, mode)));
  const error = await working(button, '⏳ ONE MOMENT…', work).finally(() => {
    dialog!.element.inert = false;
  });
  if (error === CANCELLED) return;
  if (error) return toast(`ERROR: ${error}`);
  void keepRun(undefined);
  // Settled before the close, whose handler would otherwise keep this form as a draft. A form with
  // another script stays unsettled, so its text is kept.
  if (isInForm) {
    rememberChoices(form);
    settle(form);
  }
  dialog!.close();
  // Closed in the middle and opened again, it still offers what is in the film by now.
  if (document.querySelector('#ai-run:not([hidden])')) callOperation('renderAiImportStep1');
  toast(isNew ? '✓ NEW PROJECT CREATED — opening…' : mode === 'append' ? '✓ APPENDED' : '✓ REPLACED');
  if (isNew) setTimeout(goProjects, READING_MS);
});

publish({ applyAi });
