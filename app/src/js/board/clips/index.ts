/*
 * Makes one clip for one shot through a dialog and tells how it went. openSingleVideoGen gathers
 * the models, the length of the line and the missing files before the dialog appears, and
 * showPictures redraws what the chosen model gets to see. generateClip sends the request, while
 * progress events find its dialog through the waiting map. writeMotion fills the prompt from the
 * still or from the user's notes. Both compare the field with opened, the film's words it was
 * filled with, to tell an untouched prompt from one the user wrote.
 */
import { CANCELLED, refuse } from '../../../../core/answers.ts';
import { USUAL_SECONDS } from '../../../../core/lengths.ts';
import { motionOf } from '../../../../film/prompts/shotPrompt.ts';
import type { VideoModelEntry } from '../../../../providers/types.ts';
import { api } from '../../common/api.ts';
import { openDialog, topDialog, type Dialog } from '../../common/dialog.ts';
import { showIn } from '../../common/elements.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { offerToStop } from '../../common/underWay.ts';
import { working } from '../../common/working.ts';
import { theLookOf } from '../../common/film/asked.ts';
import { workOn } from '../drawing/index.ts';
import { bringHome } from '../homeless.ts';
import { findShot } from '../lookups.ts';
import { writeThroughMain } from '../persistence/throughMain.ts';
import { openProject } from '../state.ts';
import { tellGenError } from '../../common/failures.ts';
import { withKeyFor } from '../../common/neededKeys.ts';
import { followFilm, readFields, stillSays, type Fields } from '../stills/following.ts';
import { lookForFiles, missingFiles } from '../stills/missingFiles.ts';
import { whileMaking } from '../stills/running.ts';
import { writeInto } from '../writing/intoField.ts';
import './batch.ts';
import { suggestedMode } from './choice.ts';
import { clipFooter, clipForm, clipPictures } from './markup.ts';
import { clipModels, linesOf } from './opening.ts';
import { sentToClip } from './sending.ts';
import { controlOf, modelIn, readSettings, showClipSettings, type Choosing } from './settings.ts';

/** One clip for one shot. */

type Asking = Choosing & {
  /**
   * The id and not the shot itself: the film can change while the dialog is open, so the functions
   * below look the shot up when they need it.
   */
  shotId: string;
  /** The film's own words, as the field for the prompt was filled with them. */
  opened?: Words;
};

type Words = { prompt: string };

/**
 * Shared by followFilm, readFields and stillSays, so that they speak of the same field.
 */
const WORDS: Fields<Words> = Object.freeze({ prompt: '#vg-prompt' });

function wordsNow(shotId: string): Words | undefined {
  const shot = findShot(shotId);
  return shot ? { prompt: motionOf(shot) } : undefined;
}

const READING_MS = 7000;
const LONG_NOTICE_MS = 12_000;
const NEEDS_STILL = 'This mode needs the storyboard still — generate the image first or use Text → Video.';

function showPictures(dialog: Dialog, model: VideoModelEntry): void {
  const shot = findShot((dialog.data as Asking).shotId);
  if (!shot) return;
  // A function, because showIn redraws the place where the box stands; an element kept from before
  // would no longer be the one on the page.
  const last = (): HTMLInputElement | null => controlOf(dialog, 'last');
  // True only for a box that is there and unticked. Without a box the comparison is with
  // undefined, and a new one keeps the tick it is drawn with.
  const isUnwanted = last()?.checked === false;
  showIn(controlOf(dialog, 'pictures'), clipPictures(shot, model, sentToClip(openProject(), shot, model, missingFiles)));
  if (isUnwanted && last()) last()!.checked = false;
}

const lineOf = async (shotId: string): Promise<number> => (await linesOf([shotId]))[shotId] ?? 0;

const openSingleVideoGen = oneAtATime(async (shotId: string): Promise<void> => {
  const running = workOn('clip', shotId);
  // A clip that is already being made for this shot can be stopped, but a second dialog is not
  // opened beside it.
  if (running) return offerToStop(running);
  const models = await clipModels();
  // Looked up after the wait for the models, since the shot may be gone by then.
  const shot = findShot(shotId);
  if (!models.length || !shot) return;
  const film = openProject();
  // The files have to be looked for before the dialog opens, because showPictures reads
  // missingFiles. Neither task needs the other, so they run side by side.
  const [line] = await Promise.all([lineOf(shotId), lookForFiles(film, [shot])]);
  const dialog = openDialog<Asking>({
    title: `VIDEO GENERATE — ${shot.code}`,
    body: clipForm(models, suggestedMode(models, shot.src !== ''), motionOf(shot)),
    footer: clipFooter(),
    size: 'wide',
    data: { models, timed: { duration: shot.duration, line }, tellsMinimum: true, onModel: showPictures, shotId },
  });
  followFilm(dialog, WORDS, () => wordsNow(shotId), () => showPictures(dialog, modelIn(dialog)));
  showClipSettings(dialog);
});

/** The dialogs whose clips are being made, by their shots. */
const waiting = new Map<string, Dialog>();

async function generateClip(): Promise<void> {
  const dialog = topDialog<Asking>()!;
  const { shotId, opened } = dialog.data;
  const settings = readSettings(dialog);
  // Asked at the click, as the still may have come or gone since the dialog opened.
  if (controlOf(dialog, 'mode').value !== 't2v' && !findShot(shotId)?.src) return toast(NEEDS_STILL);
  const words = readFields<Words>(dialog, WORDS);
  const { prompt } = words;
  // Null when no last frame is on offer. useLastFrame is then undefined, which differs from the
  // false of an unticked box.
  const last = controlOf(dialog, 'last') as HTMLInputElement | null;
  // Entered before the request, so that its first progress event finds the dialog; taken out again
  // before the answer is looked at, so success and refusal both clear it.
  waiting.set(shotId, dialog);
  const made = await whileMaking(dialog, { making: 'clip', shotId, caption: 'GENERATING…', footer: clipFooter() }, (isWanted) =>
    writeThroughMain('Generate video', theLookOf(shotId), async () => {
      // The wish may have been withdrawn before this step is reached; nothing is sent then.
      if (!isWanted()) return refuse(CANCELLED);
      // Compares the words read at the click with the film once more. If that is refused, the
      // refusal becomes the answer and no clip is asked for.
      const shown = stillSays(dialog, WORDS, words);
      // An untouched prompt is left out, so that only words of the user's own count as custom.
      const customPrompt = prompt === opened!.prompt ? undefined : prompt;
      return shown.ok ? api.generateVideo({ ...settings, shotId, customPrompt, useLastFrame: last?.checked }) : shown;
    }),
  );
  waiting.delete(shotId);
  if (!made.ok) return tellGenError(made.error, prompt);
  dialog.close();
  // Without a warning the clip is in its place. With one, it still counts if something was bought
  // and bringHome manages to put it there.
  const isHome = !made.persistWarning || (made.bought && bringHome(shotId, made.bought));
  // Looked up anew, since rendering takes minutes. If the shot now shows another clip, the user is
  // told where the new one went; if the shot is gone, the plain notice of success is given.
  const now = findShot(shotId);
  if (!isHome) toast(`⚠ ${made.persistWarning}`, LONG_NOTICE_MS);
  else if (now && now.video !== made.relativePath) toast(`✓ ${now.code} was given another picture in the meantime. The new clip is in its Video versions.`, READING_MS);
  else toast(`✓ VIDEO GENERATED — ${made.modelLabel}`);
}

const STEPS = new Map([['submitted', 'QUEUED…'], ['polling', 'RENDERING…'], ['downloading', 'DOWNLOADING…']]);

api.onVideoProgress(({ shotId, phase, attempt }) => {
  // Clips that were not started from this dialog, such as those of a batch, are not in the map and
  // change no button.
  const button = waiting.get(shotId)?.element.querySelector('.modal-foot .accent');
  const words = STEPS.get(phase);
  // Without an attempt the trim takes off the space at the end; with attempt 3 the button reads "⏳
  // RENDERING… 3".
  if (button && words) button.textContent = `⏳ ${words} ${attempt ?? ''}`.trim();
});

/** Has a model look at the still and write how it moves, or put the user's notes into good words. */
async function writeMotion(button: HTMLButtonElement): Promise<void> {
  const dialog = topDialog<Asking>()!;
  const { shotId, opened, timed } = dialog.data;
  const field = controlOf(dialog, 'prompt');
  const before = field.value;
  const shot = findShot(shotId);
  if (!shot) return;
  const { src, code, cameraType } = shot;
  // Asked without the shot's own motion prompt, so that the description rests on the rest of the
  // shot.
  const desc = motionOf({ ...shot, motionPrompt: undefined });
  // Empty notes mean that the motion is to be written from the still; other text goes along as
  // rough notes.
  const notes = before.trim() === opened!.prompt ? '' : before.trim();
  // The length comes from the settings if they have one, otherwise from the shot. A shot length of
  // 0 falls through to USUAL_SECONDS, which is why that step uses || and not ??.
  const request = withKeyFor('texts', () => api.videoPrompt({
    src, code, desc, cameraType, rough: notes, model: openProject().ai.model, duration: readSettings(dialog).duration ?? (timed.duration || USUAL_SECONDS),
  }));
  const written = await working(button, '⏳ writing…', request);
  if (!written) return;
  if (written.ok) writeInto(field, before, written.prompt);
  else toast(`⚠ Auto-prompt failed: ${written.error || 'unknown error'}`);
}

publish({ openSingleVideoGen, generateClip, writeMotion });
