import { answering } from '../../../../core/answers.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import type { VoEstimate, VoRun } from '../../../../generation/voices/types.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import type { MediaItem } from '../../../../render/cutItems.ts';
import { api } from '../../common/api.ts';
import { hasKeyFor } from '../../common/neededKeys.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { linesOf, voicesOf } from '../../common/film/asked.ts';
import { saveAll } from '../persistence/index.ts';
import { duringBatch } from '../persistence/throughMain.ts';
import { openProject } from '../state.ts';
import { knownVoices, linesRecorded, linesToSpeak, loadVoices, recordLines, voicelessTold, SPENDS } from '../voices.ts';
import { chosenSpeech, control, idsOf, openedDialog, pickedItems, tellIn, type Speech } from './controls.ts';
import { narratorOptions } from './markup.ts';
import { hideProgress, isStopped, setProgress, showProgress } from './rendering.ts';
import { voiceCoverage } from './shots.ts';
import { failedLines, voicesLacking } from './words.ts';

/** What is spoken in a film: written, checked and recorded from the dialog, and before the film is rendered. */

const COUNT_AFTER_MS = 250;
const READING_MS = 9000;
/** Speaking fills the first part of the bar; the render then begins anew. */
const VOICES_END = 40;
export const STOPPED = '■ EDITING CANCELLED';

let counting: ReturnType<typeof setTimeout> | undefined;

type Lines = { onlyMissing: boolean; model: string; shotIds: string[] };

/** The lines are counted in the film on disk, which must be that of the board. */
async function estimate(lines: Lines): Promise<VoEstimate> {
  const saved = await saveAll();
  return saved.ok ? answering(() => api.estimateVO(lines)) : saved;
}

let onSpoken: ((share: number, words: string) => void) | undefined;

api.onVoProgress(({ current, total, shotCode }) => {
  if (total) onSpoken?.(current / total, `Voice ${current}/${total}${shotCode ? ` · ${shotCode}` : ''}…`);
});

/** Every recording is on its shot as soon as it is made. */
async function speak(lines: Lines, narratorVoiceId: string, onStep: typeof onSpoken): Promise<VoRun> {
  onSpoken = onStep;
  const run = await recordLines(() => duringBatch('Generate voices', voicesOf(lines.shotIds), () => api.generateVoiceOvers({ ...lines, narratorVoiceId })));
  onSpoken = undefined;
  return run;
}

const voicelessIn = ({ shotIds, onlyMissing }: Lines, narratorVoiceId: string): string => voicelessTold(linesToSpeak(shotIds, onlyMissing), narratorVoiceId);

const allVoiced = '✓ all VO already voiced (or no VO text)';

async function fcUpdateVoCost(): Promise<void> {
  const { model } = chosenSpeech();
  const answer = await estimate({ onlyMissing: true, model, shotIds: idsOf(pickedItems()) });
  if (answer.ok) tellIn('fc-vo-cost', answer.lines ? `${answer.lines} new line(s) to voice` : allVoiced);
}

/** Ticking one layer after the other counts once. */
export function countLinesSoon(): void {
  clearTimeout(counting);
  counting = setTimeout(() => {
    if (openedDialog() && knownVoices().length) void fcUpdateVoCost();
  }, COUNT_AFTER_MS);
}

/** Warns before anything is paid for about speakers who would sound alike. */
export function fcRenderCoverage(): void {
  if (!openedDialog()) return;
  const account = new Set(knownVoices().map(({ voice_id }) => voice_id));
  const { unmatched, foreign, voShots } = voiceCoverage(openProject(), new Set(idsOf(pickedItems())), account);
  const warning = (words: string | Markup): Markup => html`<p data-tone="warning">⚠ ${words}</p>`;
  const speakers = unmatched.length
    ? warning(html`${unmatched.length} speaker(s) have lines but <b>no matching character voice</b> — they'll use the narrator:
        ${unmatched.join(', ')}. Add each in <b>Characters</b> (give them a voice) so they sound distinct.`)
    : !foreign.length && html`<p data-tone="success">✓ Every speaking character is matched to a voice.</p>`;
  const { value: narratorId } = control('fc-narrator');
  const lacking = [...foreign, ...(narratorId && !account.has(narratorId) ? ['the narrator'] : [])];
  const elsewhere = lacking.length > 0 && warning(html`This ElevenLabs account lacks the voice of ${lacking.join(', ')}. Recordings stay. For
        new lines choose a voice from the list: it then speaks all of theirs anew.`);
  const narrator = !narratorId && warning(html`Pick a <b>narrator voice</b> — narration + unmatched speakers use it.`);
  const lines = voShots
    ? knownVoices().length > 0 && [speakers, elsewhere, narrator]
    : warning('No shots have a VO line yet — click “Auto-write VO” above (or fill VO per shot), otherwise the voices/subtitles stay empty.');
  control('fc-vo-coverage').innerHTML = html`${lines}`.toString();
}

/** Offers the voices of the user's account, which may take a while to answer. */
export async function offerVoices(): Promise<void> {
  const error = await loadVoices();
  if (!openedDialog()) return;
  const voices = knownVoices();
  const note = control('fc-voice-note');
  // Whoever was handed a spoken film has its recordings, and perhaps no account.
  const isSpoken = boardShots(openProject()).some(({ voAudio }) => voAudio);
  if (voices.length) {
    note.textContent =
      'The narrator voice speaks everything that isn’t a character line; each character uses the voice you gave it in the Characters ' +
      'library. Already-made voices are reused (free); new lines spend ElevenLabs credits.';
  } else {
    const reason = error
      ? `⚠ Could not load your ElevenLabs voices — ${error}. Reopen this dialog to retry.`
      : '⚠ Set your ElevenLabs key in Settings first to enable AI voices.';
    note.innerHTML = html`${reason} <button class="link" data-click="toSettings">Open Settings</button>
      ${isSpoken && 'What is recorded already can be heard all the same.'}`.toString();
  }
  control('fc-narrator').innerHTML = html`${narratorOptions(voices, openProject().narrationVoiceId)}`.toString();
  control<HTMLFieldSetElement>('fc-voice-desk').disabled = !voices.length;
  control('fc-voices').disabled = !voices.length && !isSpoken;
  fcRenderCoverage();
  countLinesSoon();
  offerStop(onSpoken !== undefined);
}

/** The dialog may have been closed meanwhile. */
const offerStop = (isRunning: boolean): void => {
  if (openedDialog()) control('fc-vo-stop').hidden = !isRunning;
};

const fcStopVoices = (button: HTMLButtonElement): Promise<unknown> => working(button, 'Stopping after this line…', api.cancelVoiceOvers());

const fcGenerateVoices = oneAtATime(async (button: HTMLButtonElement, isAgain = false): Promise<void> => {
  const { narratorVoiceId, model } = chosenSpeech();
  const lines: Lines = { onlyMissing: !isAgain, model, shotIds: idsOf(pickedItems()) };
  await linesRecorded();
  const cost = await estimate(lines);
  if (!cost.ok) return tellIn('fc-vo-cost', `✕ ${cost.error || 'estimate failed'}`, 'danger');
  if (!cost.credits) return tellIn('fc-vo-cost', isAgain ? '✓ no VO text to voice' : allVoiced, 'success');
  const isWanted = await ask({
    title: `${isAgain ? `RE-MAKE all ${cost.lines}` : `Generate ${cost.lines}`} voice line(s)?`,
    message:
      (isAgain ? 'This REPLACES the existing voices (e.g. to apply new voice settings) and spends credits.' : SPENDS) +
      voicelessIn(lines, narratorVoiceId),
    yes: isAgain ? 'Re-make' : 'Generate',
  });
  if (!isWanted) return;
  const words = isAgain ? '⏳ Re-making all voices…' : '⏳ Generating voices…';
  tellIn('fc-vo-cost', words);
  offerStop(true);
  const run = await working(button, words, speak(lines, narratorVoiceId, (_, step) => tellIn('fc-vo-cost', step)));
  offerStop(false);
  fcRenderCoverage();
  if (!run.ok && run.cancelled) return tellIn('fc-vo-cost', '■ Stopped. What was spoken by then is on its shots.', 'warning');
  if (!run.ok) return tellIn('fc-vo-cost', `✕ ${run.error || 'failed'}`, 'danger');
  if (run.persistWarning) return tellIn('fc-vo-cost', `⚠ ${run.persistWarning}`, 'warning');
  const failed = run.failed ? ` · ${run.failed} failed ${failedLines(run)}` : '';
  tellIn('fc-vo-cost', `${failed ? '⚠' : '✓'} ${run.generated} voice(s) generated${failed}`, failed ? 'warning' : 'success');
});

async function fcAutoVO(button: HTMLButtonElement): Promise<void> {
  const shotIds = idsOf(pickedItems());
  if (!shotIds.length) return tellIn('fc-vo-msg', '✕ Tick at least one layer with shots first', 'danger');
  if (!(await working(button, '⏳ …', hasKeyFor('texts')))) return;
  const words = `⏳ Writing VO with AI for ${shotIds.length} shot(s)…`;
  tellIn('fc-vo-msg', words);
  const answer = await working(button, '⏳ Writing…', duringBatch('Write VO', linesOf(shotIds), () => api.generateSubtitles({ onlyMissing: true, shotIds })));
  fcRenderCoverage();
  countLinesSoon();
  if (answer.ok) return tellIn('fc-vo-msg', answer.total ? `✓ wrote VO for ${answer.generated} of ${answer.total} silent shot(s)` : '✓ every shot has its VO', 'success');
  const kept = 'total' in answer && answer.total ? ` · the VO written for the first ${answer.total} silent shot(s) is kept` : '';
  tellIn('fc-vo-msg', `✕ ${answer.error || 'failed'}${kept}`, 'danger');
}

type Ran = Extract<VoRun, { ok: true }>;

const isNoneSpoken = (run: Ran): boolean => Boolean(run.failed) && !run.generated;

/** Why no film can follow: it would lack what was agreed to, or what was paid for and isn't on its shots. */
function problemOf(run: VoRun): string {
  if (!run.ok) return run.cancelled ? STOPPED : `VOICE GEN ERROR: ${run.error || 'unknown'}`;
  if (isNoneSpoken(run)) return `VOICE GEN ERROR: no line could be spoken, so no film was made ${failedLines(run)}`;
  return run.persistWarning ? `VOICE SAVE FAILED: ${run.persistWarning}` : '';
}

/** Whether the film is spoken, and what it lacks of the voices that were agreed to. */
type VoiceStep = { isSpoken: boolean; lacks: string[] };
const SPOKEN: VoiceStep = { isSpoken: true, lacks: [] };
export const SILENT: VoiceStep = { isSpoken: false, lacks: [] };

const lackingVoices = (run: Ran): VoiceStep => ({ isSpoken: true, lacks: [voicesLacking(run)] });

/** Another account may lack the voices of a film whose other lines are all recorded. */
const goesOnWithout = (run: Ran): Promise<boolean> =>
  ask({
    title: 'No line could be spoken',
    message: `The film can be made with the lines that are recorded already. ${voicesLacking(run)}`,
    yes: 'Render with these',
  });

/** Before a film with voices is rendered, once it is saved: speaks what is missing, if the user agrees to pay for it. */
export async function makeMissingVoices({ narratorVoiceId, model }: Speech, items: readonly MediaItem[]): Promise<VoiceStep | 'stopped'> {
  // Nobody could speak a line now; those without a recording are named with the film.
  if (!knownVoices().length) return SPOKEN;
  const lines: Lines = { onlyMissing: true, model, shotIds: idsOf(items) };
  const cost = await answering(() => api.estimateVO(lines));
  if (!cost.ok) {
    toast(
      `⚠ Could not check which voice lines are missing (${cost.error || 'no answer'}) — rendering with the voices that already exist. ` +
        'Use "Generate voices now" in the dialog, then assemble again.',
      READING_MS,
    );
    return SPOKEN;
  }
  if (!cost.credits) return SPOKEN;
  const isWanted = await ask({
    title: `Generate ${cost.lines} AI voice line(s) before rendering?`,
    message: `${SPENDS} Cancel = render without voices.${voicelessIn(lines, narratorVoiceId)}`,
    yes: 'Generate',
  });
  if (!isWanted) {
    toast('Rendering without AI voices');
    return SILENT;
  }
  showProgress(items);
  setProgress(2, 'Generating voices…', VOICES_END);
  const run = await speak(lines, narratorVoiceId, (share, words) => setProgress(Math.round(share * VOICES_END), words, VOICES_END));
  const problem = isStopped() ? STOPPED : problemOf(run);
  if (problem) {
    hideProgress();
    if (!isStopped() && run.ok && isNoneSpoken(run) && items.some(({ voAudio }) => voAudio) && (await goesOnWithout(run))) return lackingVoices(run);
    toast(problem, run.ok ? 12_000 : 0);
    return 'stopped';
  }
  return run.ok && run.failed ? lackingVoices(run) : SPOKEN;
}

publish({ fcAutoVO, fcUpdateVoCost, fcGenerateVoices, fcStopVoices, fcRenderCoverage });
