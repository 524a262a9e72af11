/*
 * Opens the dialog that makes a still or a clip's first or last frame, orders the picture and
 * reports where it went. While the dialog is open its fields follow the film, and what the user
 * typed is written back to the film before the order goes out. The dialog's data holds the shot,
 * the framing and the words as the film last had them, by which typed words are told from
 * inherited ones. Shots are looked up anew after waits.
 */
import { CANCELLED, refuse } from '../../../../../core/answers.ts';
import { taggedCast } from '../../../../../film/cast/presence.ts';
import { hadBy } from '../../../../../generation/shotGen/history.ts';
import { usualModel } from '../../../../../generation/shotGen/orders.ts';
import { api } from '../../../common/api.ts';
import { closeDialog, openDialog, topDialog } from '../../../common/dialog.ts';
import { isTyping } from '../../../common/elements.ts';
import { acceptsLostRefs } from '../../../common/lostRefs.ts';
import { oneAtATime } from '../../../common/oneAtATime.ts';
import { publish } from '../../../common/operations.ts';
import { toast } from '../../../common/toast.ts';
import { offerToStop } from '../../../common/underWay.ts';
import { working } from '../../../common/working.ts';
import { theLookOf } from '../../../common/film/asked.ts';
import { workOn } from '../../drawing/index.ts';
import { tellGone } from '../../goneWithStill.ts';
import { bringHome } from '../../homeless.ts';
import { findShot } from '../../lookups.ts';
import { save } from '../../persistence/index.ts';
import { writeThroughMain } from '../../persistence/throughMain.ts';
import { openProject } from '../../state.ts';
import { writeInto } from '../../writing/intoField.ts';
import { tellGenError } from '../../../common/failures.ts';
import { withKeyFor } from '../../../common/neededKeys.ts';
import { filmWide, keepWords } from '../filmLook.ts';
import { followFilm, stillSays } from '../following.ts';
import { lookForFiles, missingFiles, usableRefs } from '../missingFiles.ts';
import { offerWithKey } from '../opening.ts';
import { filmSize, sizeOfPicture } from '../pickers.ts';
import { openEditImageGen } from '../rebuild/index.ts';
import { whileMaking } from '../running.ts';
import { showAnew } from '../versions/commit.ts';
import { controlOf, readForm, WORDS, wordsNow, type Asking, type Framing } from './form.ts';
import { stillFooter, stillForm } from './markup.ts';
import { offeredModels, showSending } from './showSending.ts';
import './tray.ts';

/** One new still for one shot, or a frame that its clip begins or ends with. */

const READING_MS = 7000;
const LONG_NOTICE_MS = 12_000;

const TITLES: Readonly<Record<Framing, string>> = Object.freeze({ image: 'IMAGE', first: 'FIRST FRAME', last: 'LAST FRAME' });

/**
 * Slot names as the caller passes them; any other, or none, means the plain still.
 */
const FRAMINGS = new Map<string | undefined, Framing>([['srcFirst', 'first'], ['srcLast', 'last']]);

const openSingleImageGen = oneAtATime(async (shotId: string, slot?: string): Promise<void> => {
  const running = workOn('still', shotId);
  // A shot has one still in the making at a time, so a second call offers to stop the first and
  // opens no new form.
  if (running) return offerToStop(running);
  const offer = await offerWithKey();
  const shot = offer && findShot(shotId);
  if (!shot) return;
  const film = openProject();
  const { image = {} } = film.ai;
  // Has to finish before references are counted and a model is proposed, as both go by which files
  // are missing.
  await lookForFiles(film, [shot]);
  const framing = FRAMINGS.get(slot) ?? 'image';
  const isLastFrame = framing === 'last';
  // Decides which models are offered, so it is settled before the form is drawn.
  const hasRefs = usableRefs(film, shot, isLastFrame) > 0;
  const { models, settings } = offer;
  const dialog = openDialog<Asking>({
    title: `GENERATE ${TITLES[framing]} — ${shot.code}`,
    body: stillForm({
      shot, framing, image,
      cast: taggedCast(film, shot),
      models: offeredModels(models, hasRefs),
      modelKey: usualModel(film, [shot], { models, missing: missingFiles, usual: settings.defaultImageModel, isLastFrame })?.key ?? '',
      size: (isLastFrame && shot.src && (await sizeOfPicture(shot.src))) || filmSize(settings),
    }),
    footer: stillFooter(shot),
    size: 'wide',
    data: { shotId, framing, models },
  });
  // Needs the open dialog, whose fields it keeps in step with the film. The summary of what is
  // sent is refreshed through the callback, and once directly below for the first view.
  followFilm(dialog, WORDS, () => wordsNow(shotId, framing), () => showSending(dialog));
  showSending(dialog);
});

/**
 * The order of steps matters: questions first, then the user's words into the film, then the
 * order, which may still be called off right before it goes out.
 */
async function generateStill(): Promise<void> {
  const dialog = topDialog<Asking>()!;
  const { shotId, framing, models } = dialog.data;
  const { modelKey, size, noRefs, words, typed } = readForm(dialog);
  const isLastFrame = framing === 'last';
  const before = findShot(shotId);
  if (!before) return;
  // Asked only when references are to be sent; whoever chose to go without them has nothing to
  // lose.
  if (!noRefs && !(await acceptsLostRefs(models, modelKey, usableRefs(openProject(), before, isLastFrame)))) return;
  // The question may have stood open for long, so both the shot and the dialog are checked again.
  const shot = findShot(shotId);
  if (!shot || !dialog.isOpen()) return;

  // Undefined means that the user left a field alone, and the film's words stay. An emptied
  // staging or camera field is an empty string and removes the entry from the shot.
  const { action, staging, cine, followsSketch } = typed;
  // For a last frame, action and staging are not written to the shot, because its own words
  // describe the beginning. Camera words and the sketch lock are kept for each framing.
  keepWords(filmWide(typed), shot, {
    ...(action !== undefined && !isLastFrame && { desc: action }),
    ...(staging !== undefined && !isLastFrame && { blocking: staging || undefined }),
    ...(cine !== undefined && { cine: cine || undefined }),
    ...(followsSketch !== undefined && { compositionLock: followsSketch || undefined }),
  });
  // All of it is in the film now, but for how a clip ends: the words of its shot say how it begins.
  dialog.data.opened = { ...words, ...(isLastFrame && { action: dialog.data.opened!.action, staging: '' }) };
  // Noted before the order, to be compared at the end with what the shot has then.
  const had = hadBy(shot);
  const slot = isLastFrame ? 'srcLast' : 'src';
  const made = await whileMaking(dialog, { making: 'still', shotId, caption: 'GENERATING...', footer: stillFooter(shot) }, (isWanted) =>
    writeThroughMain(isLastFrame ? 'Generate last frame' : 'Generate image', theLookOf(shotId), async () => {
      // Cancel can be pressed while the film is still being saved. Asked here, at the last moment,
      // it ends the run before anything is ordered.
      if (!isWanted()) return refuse(CANCELLED);
      // The film may have been changed during the save as well; if the form no longer agrees with
      // it, that answer is returned and no picture is ordered.
      const shown = stillSays(dialog, WORDS, words);
      // Staging for a last frame is not in the film, so it has to travel with the order.
      const customBlocking = isLastFrame ? words.staging : undefined;
      if (!shown.ok) return shown;
      const isFirstFrame = framing === 'first';
      return api.generateImage({ shotId, modelKey, size, slot, isFirstFrame, noRefs, customPrompt: action, promptIsActionOnly: true, customBlocking });
    }),
  );
  // The dialog stays open with its usual footer, so the user can try again with the same words.
  if (!made.ok) return tellGenError(made.error, `${words.action} ${words.cine}`);
  dialog.close();
  showAnew(shotId);
  // Without a warning the picture was saved with the shot. With one, it counts as saved only if
  // the bought picture could be brought there afterwards.
  const isHome = !made.persistWarning || (made.bought && bringHome(shotId, made.bought));
  const now = findShot(shotId);
  if (!isHome) toast(`⚠ ${made.persistWarning}`, LONG_NOTICE_MS);
  else if (now && now[slot] !== made.relativePath) toast(`✓ ${shot.code} was given another picture in the meantime. The new still is in its Image versions.`, READING_MS);
  else toast(`✓ ${TITLES[framing]} GENERATED — ${made.modelLabel}`);
  // Without references the answer can name another model than the one chosen, and the user is told
  // which one it was.
  if (noRefs && made.effectiveModelKey !== modelKey) {
    toast(`ℹ Modell auf ${made.modelLabel} gewechselt — ein Referenz-Modell braucht ein Bild, also text-only gerendert.`, READING_MS);
  }
  tellGone(had, now);
}

/** A whole sheet in place of single photos, for everything that the film's cast is in. */
function useCharacterSheets(): void {
  const dialog = topDialog<Asking>()!;
  // Unticked is stored as undefined and not as false. The setting holds for the whole film, so it
  // is kept at once and doesn't wait for the order.
  keepWords({ useCharacterSheet: controlOf(dialog, 'use-sheet').checked || undefined });
  showSending(dialog);
}

/** The vision model reads the film from disk. */
async function craftPrompt(shotId: string, button: HTMLButtonElement): Promise<void> {
  const field = controlOf(topDialog()!, 'prompt');
  // Kept to compare with later: the crafted prompt is handed over together with the text it was
  // made from, and nothing more happens if it isn't written.
  const before = field.value;
  const request = withKeyFor('texts', async () => {
    await save(true);
    return api.craftShotPrompt(shotId, before.trim());
  });
  const crafted = await working(button, 'liest Skizze…', request);
  if (!crafted) return;
  if (!crafted.ok) return toast(`Prompt-Schmiede: ${crafted.error || 'fehlgeschlagen'}`);
  if (!writeInto(field, before, crafted.prompt)) return;
  // Whoever types elsewhere meanwhile goes on there.
  if (!isTyping()) field.focus();
  toast(`✨ Prompt aus ${crafted.from === 'sketch' ? 'der Skizze' : 'dem Bild'} geschrieben`);
}

/**
 * Closes this dialog first, since the rebuild opens its own and starts from the shot's current
 * still.
 */
function rebuildInstead(shotId: string): Promise<void> {
  closeDialog();
  return openEditImageGen(shotId);
}

publish({ rebuildInstead, openSingleImageGen, generateStill, useCharacterSheets, craftPrompt });
