/*
 * Takes a script from a chosen file to a film of its own. newFilm picks the file and the film in
 * it, read has the missing parts broken down and keeps the draft after each success, and
 * saveNewFilmDraft turns the draft into a project. Until then the draft lies in S.newFilmDraft,
 * where the offer sheet, discarding and reading the rest find it. It is let go when a film was
 * made of it or its user agrees to drop it.
 */
import { joinedParts, unread } from '../../../../ai/storyboard/breakDown.ts';
import { answering, CANCELLED } from '../../../../core/answers.ts';
import { html } from '../../../../core/escape.ts';
import { api } from '../../common/api.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { holdsUnsaved } from '../../common/surfaces.ts';
import { tellUntilRead } from '../../common/toast.ts';
import { openProject } from '../films/opening.ts';
import { hasTextKey } from '../keySetup.ts';
import { loadProjects } from '../navigation.ts';
import { render } from '../render.ts';
import { closeSheet, openSheet, type Sheet } from '../sheets/frame.ts';
import { S } from '../state.ts';
import { T, zemroLang } from '../texts/index.ts';
import { isBusy, tellFailure, toast, whileBusy, workStep } from '../work.ts';
import { holdDraft, inHand, keepDraft, mayForgetDraft, partsMissing, putOffDraft, type Draft } from './draft.ts';
import { filmIn } from './films.ts';
import { partsOf, readMissing } from './reading.ts';

/** From a script to a film of its own. */

const UNKEPT = '⚠ Die Shots ließen sich nicht beiseitelegen. Sichere sie in einem Film, bevor du ZEMRO schließt.';

/**
 * Set while the warning stands, and takes it off the screen when called.
 */
let takeBackWarning: (() => void) | undefined;

/**
 * Does not throw, so a failed save never stops the reading of further parts. A later success
 * withdraws the warning.
 */
async function keep(draft: Draft | undefined): Promise<void> {
  try {
    await keepDraft(draft);
    takeBackWarning?.();
    takeBackWarning = undefined;
  } catch (error) {
    console.error('[create] the script could not be kept:', error);
    // One warning is enough, however many parts fail to be kept. When the record was merely to be
    // cleared, there is nothing to lose and the log suffices.
    if (draft) takeBackWarning ??= tellUntilRead(T(UNKEPT));
  }
}

let offer: Sheet | undefined;

/** What the user is offered as long as a script that was paid for is in no film. */
export function showNewFilmDraft(): void {
  const draft = S.newFilmDraft;
  if (!draft) return;
  const missing = partsMissing(draft).length;
  offer = openSheet({
    title: 'STORYBOARD BEREIT',
    isShort: true,
    body: [html`
      ${missing > 0 && html`<p class="warning">${missing} von ${draft.storyboards.length} Teilen des Skripts sind noch nicht aufgeteilt.</p>`}
      <p class="note">Die Shots sind fertig. Wähle einen anderen oder leeren Ordner. Das Skript wird nicht erneut aufgeteilt.</p>
      <p class="note">Der Entwurf bleibt auf diesem Rechner, bis er in einem Film ist.</p>`],
    keys: [
      { label: 'SPÄTER', icon: 'x', act: 'closeSheet' },
      { label: 'VERWERFEN', icon: 'x', act: 'discardNewFilmDraft' },
      ...(missing ? [{ label: 'REST AUFTEILEN', icon: 'refresh', act: 'readRestOfScript', paid: true } as const] : []),
      { label: 'ORDNER WÄHLEN', icon: 'folder', act: 'saveNewFilmDraft', hot: true },
    ],
    onClose: putOffDraft,
  });
}

/** Shows the draft in place of whatever would leave it behind, once. */
function holdNewFilmDraft(): boolean {
  // After the sheet was closed once, a kept draft no longer holds anybody up. One that could not
  // be kept is offered again at every attempt.
  if (mayForgetDraft()) return false;
  showNewFilmDraft();
  return true;
}

async function discardNewFilmDraft(): Promise<void> {
  if (!S.newFilmDraft || isBusy()) return;
  const isAgreed = await ask({
    title: 'Den ungesicherten Entwurf verwerfen? Zum Wiederherstellen müsste das Skript erneut aufgeteilt werden.',
    yes: 'OK',
    no: 'ABBRECHEN',
    danger: true,
  });
  if (!isAgreed) return;
  // Let go before closing, so that the desk is not asked to hold a draft that no longer exists.
  holdDraft(null);
  await keep(undefined);
  closeSheet();
  render();
}

async function saveNewFilmDraft(): Promise<void> {
  const draft = S.newFilmDraft;
  if (!draft || isBusy()) return;
  const answer = await whileBusy('Lege den Film an — Ordner wählen …', () =>
    inHand(() => answering(() => api.aiCreateNewFromStoryboard(joinedParts(draft), draft.script))),
  );
  // The draft is still held, so a cancelled or failed choice of folder leads back to the offer.
  // Cancelling brings no message.
  if (!answer.ok) {
    render();
    showNewFilmDraft();
    if (answer.error !== CANCELLED) toast(answer.error || 'Anlegen fehlgeschlagen.');
    return;
  }
  // Happens after the film was made and not earlier: until then the kept record is the way back to
  // the paid parts.
  holdDraft(null);
  await keep(undefined);
  offer?.close();
  await loadProjects();
  // The film exists even if it can't be opened; the list read just before already has it.
  if (!(await openProject(answer.id))) render();
}

async function read(draft: Draft): Promise<void> {
  // Counted before reading, because the parts are filled into this same draft. With parts 1 and 3
  // missing the total is 2, and they are reported as steps 1 and 2; a single part shows no steps.
  const missing = partsMissing(draft).length;
  const reading = () =>
    readMissing(draft, {
      read: (wish) => api.aiGenerateStoryboard(wish),
      onPart: (part) => (missing > 1 ? workStep(part) : undefined),
      keep,
    });
  await whileBusy('Zerlege das Skript in Shots …', () => inHand(reading), { kind: 'script', total: missing > 1 ? missing : 0 });
  // A draft without one finished part is not held, as there is nothing paid for to offer. When the
  // rest is read, earlier parts lead past this line.
  if (!draft.storyboards.some(Boolean)) return tellFailure(draft.error || 'Das Aufteilen hat nicht geklappt.');
  // Also undoes an earlier putting off, so the draft is offered again.
  holdDraft(draft);
  render();
  // What is typed meanwhile goes on.
  if (holdsUnsaved()) return toast('Das Storyboard ist bereit. Im Schritt SKRIPT macht NEU daraus einen Film.');
  if (!partsMissing(draft).length) return saveNewFilmDraft();
  showNewFilmDraft();
  if (draft.error) tellFailure(draft.error);
}

async function readRestOfScript(): Promise<void> {
  const draft = S.newFilmDraft;
  if (!draft || isBusy()) return;
  closeSheet();
  // Cleared so that an old failure is not told again after the rest was read well.
  draft.error = '';
  await read(draft);
}

/** While a file is chosen the window stays alive, and a second one would be paid for as well. */
const newFilm = oneAtATime(async (): Promise<void> => {
  if (isBusy()) return;
  // A held draft is saved first, even with parts missing, instead of paying for another script.
  if (S.newFilmDraft) return saveNewFilmDraft();
  if (!(await hasTextKey('scripts', 'Skripte lesen Claude oder ChatGPT. Dafür fehlt noch ein Schlüssel.'))) return;
  const picked = await whileBusy('SKRIPT IMPORTIEREN', () => answering(() => api.pickScript()));
  if (!picked.ok) return 'error' in picked && picked.error ? toast(picked.error) : undefined;
  const text = picked.text.trim();
  if (!text) return toast('In der Datei stand kein lesbarer Text.');
  const film = await filmIn(text);
  if (!film) return;
  // Not held in S yet; read does that once at least one part is there.
  await read({ ...unread(partsOf(film)), ...film, lang: zemroLang(), presetId: S.presetId });
});

publish({ newFilm, holdNewFilmDraft, discardNewFilmDraft, saveNewFilmDraft, readRestOfScript });
