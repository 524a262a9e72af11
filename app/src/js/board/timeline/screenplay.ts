/*
 * Lists the spoken lines of the film beside the preview, marks the one at the playhead, and turns
 * a pasted screenplay into either the lines of the shots or narration on the AUDIO lane. A change
 * of the desk redraws the list, while a move of the playhead only shifts the mark. Narration is
 * planned against what is already recorded, agreed to and saved before it is generated. Its
 * recordings then arrive one by one through a progress listener and are laid while the request is
 * still running.
 */
import { html } from '../../../../core/escape.ts';
import { uid } from '../../../../core/ids.ts';
import { oneLine } from '../../../../core/values.ts';
import { readersVoice } from '../../../../film/speech/speakers.ts';
import { narrationIn } from '../../../../generation/voices/screenplay.ts';
import type { NarrationBlock, VoProgress } from '../../../../generation/voices/types.ts';
import { namedShots } from '../../../../render/cutItems.ts';
import { api } from '../../common/api.ts';
import { byId } from '../../common/elements.ts';
import { ic } from '../../common/icons.ts';
import { hasKeyFor } from '../../common/neededKeys.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { theLines } from '../../common/film/asked.ts';
import { saveAll } from '../persistence/index.ts';
import { writeThroughMain } from '../persistence/throughMain.ts';
import { openProject } from '../state.ts';
import { recordLines, voicelessTold, SPENDS } from '../voices.ts';
import { desk, deskChanged, editNow, goTo, playheadMoved, record, shotsNow } from './desk.ts';
import { clipAt } from './model/changes.ts';
import { baseOf } from './model/clips.ts';
import { followVoices } from './model/cues.ts';
import { layNarration, narrateAnew, recordingsOf } from './model/narration.ts';
import { heardOut } from './model/room.ts';
import { timecode } from './model/time.ts';
import { withAdvice } from './narrator.ts';
import { endWork, recording, showVoices } from './underWay.ts';
import { keepInSight } from './view.ts';

/** The lines of the film beside the preview, and the screenplay they are taken from. */

let drawn = '';
/**
 * The row that carries the mark now. It is undefined after a redraw or where no clip lies at the
 * playhead, and null where the clip has no row.
 */
let current: Element | null | undefined;

function highlight(): void {
  const clip = clipAt(editNow(), desk.playhead);
  const row = clip && byId('tl-lines').querySelector(`[data-line="${clip.id}"]`);
  // The playhead moves with every frame of playback; leaving here keeps the list from being
  // scrolled back to the row each time, so it can be scrolled by hand meanwhile.
  if (row === current) return;
  current?.removeAttribute('aria-current');
  row?.setAttribute('aria-current', 'true');
  row?.scrollIntoView({ block: 'nearest' });
  current = row;
}

function draw(): void {
  const shots = shotsNow();
  // Rows stand for clips, not shots: a shot used in two clips gets two rows, each with its own
  // start time. A shot without spoken words shows its story, or else its description.
  const markup = html`${baseOf(editNow()).map(({ id, shotId, startTime }) => {
    const shot = shots.get(shotId);
    return html`<button class="tl-line" data-line="${id}" data-click="tlGoToLine" data-a0="n:${startTime}">
      <b>${shot?.code}</b><small>${timecode(startTime, false)}</small>
      ${shot?.vo.trim() ? html`<span>${shot.voSpeaker && html`<strong>${shot.voSpeaker}</strong> `}${shot.vo}</span>` : html`<em>${oneLine(shot?.story || shot?.desc, 160)}</em>`}</button>`;
  })}`.toString();
  if (markup !== drawn) {
    // The comparison uses the string kept here, since a browser may write innerHTML back
    // differently from what it was given. Unchanged rows stay in place and keep their focus.
    byId('tl-lines').innerHTML = drawn = markup;
    current = undefined;
  }
  highlight();
}

byId('tl-script').innerHTML = html`
  <div class="tl-panel-head"><h3>${ic('book')} Screenplay</h3>
    <button class="button quiet" data-click="tlPaste" data-a0="b:true" data-tip="Paste the screenplay to take its lines over">${ic('pencil')} Sync from script</button></div>
  <div id="tl-lines"></div>`.toString();

const sheet = (): HTMLElement => byId('tl-sheet');
const scriptText = (): string => byId<HTMLTextAreaElement>('tl-sm-text').value;

/** Answers whether the sheet was open. */
export function closeSheet(): boolean {
  const wasOpen = !sheet().hidden;
  sheet().hidden = true;
  return wasOpen;
}

/**
 * Nothing is sent before there is text, a key and a yes. After an error the sheet stays open with
 * its text, so that it can be tried again.
 */
async function syncLines(): Promise<void> {
  const text = scriptText();
  if (!text.trim()) return toast('Paste your screenplay first');
  if (!(await hasKeyFor('texts'))) return;
  const isSure = await ask({
    title: 'Take the lines of the film from this screenplay?',
    message: 'The spoken lines of all shots are replaced. Recordings of other words no longer fit. Claude reads the screenplay, which costs a little.',
    yes: 'Replace the lines',
    danger: true,
  });
  if (!isSure) return;
  const answer = await writeThroughMain('Sync from script', theLines, () => api.syncNarration({ scriptText: text }));
  if (!answer.ok) return toast(`SCRIPT ERROR: ${answer.error}`);
  closeSheet();
  toast(`✓ ${answer.assigned} of ${answer.total} shots have their line. Generate their voices in the Audio menu.`, 6000);
}

/** Takes each recording of the narration that is being spoken. */
let onSpoken: ((spoken: NonNullable<VoProgress['spoken']>) => void) | undefined;
// Registered once for the life of the page. Progress without a recording, or outside a running
// narration, falls through.
api.onVoProgress(({ spoken }) => spoken && onSpoken?.(spoken));

/** The blocks of a narration with the voices that read them, what is recorded of them, and which are still to be spoken. */
function planOf(spoken: readonly NarrationBlock[]) {
  const voiceOf = readersVoice(openProject());
  const blocks = spoken.map((block) => ({ ...block, voiceId: voiceOf(block.speaker) }));
  const earlier = recordingsOf(editNow(), blocks);
  // Holds positions in blocks, not the blocks themselves. With three blocks, the first recorded in
  // its present voice, the second in another and the third not at all, this gives [1, 2].
  return { blocks, earlier, missing: blocks.flatMap((_, block) => (earlier[block]?.isInVoice ? [] : [block])) };
}

type Plan = ReturnType<typeof planOf>;

/** Many scripts give the narrator's lines to shots, which speak them already. */
function twiceTold(blocks: Plan['blocks']): string {
  const voiceOf = readersVoice(openProject());
  const narrated = blocks.map(({ text, voiceId }) => ({ text: oneLine(text), voiceId }));
  // A shot counts as heard as soon as one of its clips has its voice on.
  const heard = new Set(editNow().clips.flatMap(({ shotId, voiceOff }) => (voiceOff ? [] : shotId)));
  const twice = [...shotsNow().values()].filter(({ id, vo, voSpeaker }) => {
    if (!heard.has(id) || !vo.trim()) return false;
    const [line, voice] = [oneLine(vo), voiceOf(voSpeaker)];
    // A block may hold more than the shot's line: "It rained. He left." matches a shot saying "He
    // left.", provided the same voice reads both.
    return narrated.some(({ text, voiceId }) => voiceId === voice && text.includes(line));
  });
  return twice.length ? ` ⚠ Lines that shots speak themselves would be heard twice: ${namedShots(twice)}.` : '';
}

/**
 * An empty missing list is not the end: it becomes the offer to speak everything again, which
 * narrate() then requests without a selection.
 */
function agreesTo({ blocks, earlier, missing }: Plan): Promise<boolean> {
  if (!missing.length) {
    return ask({
      title: `Speak all ${blocks.length} block(s) of narration anew?`,
      message: `They are on the AUDIO lane already. The new recordings take their place. ${SPENDS}`,
      yes: 'Speak anew',
    });
  }
  const effect = earlier.some(Boolean)
    ? 'The AUDIO lane has the others already. What it has in another voice, or in earlier words, is replaced.'
    : 'They are laid on the AUDIO lane from the playhead on.';
  // Blocks without a voice are given the field names of a shot, which voicelessTold() reads.
  const silent = voicelessTold(blocks.filter(({ voiceId }) => !voiceId).map(({ speaker, text: vo }) => ({ vo, voSpeaker: speaker })));
  return ask({ title: `Speak ${missing.length} block(s) of narration?`, message: `${effect} ${SPENDS}${silent}${twiceTold(blocks)}`, yes: 'Generate' });
}

/** Lays each recording where it belongs, all of them as one step. */
function layingOf({ blocks, earlier }: Plan): NonNullable<typeof onSpoken> {
  // Fixed before the first recording arrives, so moving the playhead during generation doesn't
  // scatter the blocks.
  const start = desk.playhead;
  // Handed back to record() with each recording, which joins them all into one step to undo.
  let step: ReturnType<typeof record>;
  return ({ block, relativePath: src, seconds, voiceId }) => {
    const made = { src, duration: seconds || 3, voText: blocks[block]!.text, voiceId };
    const replaced = earlier[block]?.src;
    step = record('Narration from the screenplay', (edit) => {
      // Asked of the edit at this moment, because the earlier recording may have been removed
      // since the plan was made. Then the new one is laid like a block that never had any.
      const isThere = replaced !== undefined && edit.audioTracks.some((sound) => sound.src === replaced);
      const narrated = isThere ? heardOut(edit, narrateAnew(edit, blocks, made, replaced)) : layNarration(edit, blocks, block, made, start, uid);
      return followVoices(edit, narrated, shotsNow(), uid);
    }, step);
  };
}

async function narrate(): Promise<void> {
  const text = scriptText();
  if (!text.trim()) return toast('Paste your screenplay first');
  // Read before the key and the question, so a screenplay that yields no narration stops here.
  const narration = narrationIn(text, openProject().characters);
  if (!narration.ok) return toast(`NARRATION ERROR: ${narration.error}`, 9000);
  if (!(await hasKeyFor('voices'))) return;
  const plan = planOf(narration.blocks);
  if (!(await agreesTo(plan))) return;
  // Who speaks is read from the film on disk.
  const saved = await saveAll();
  if (!saved.ok) return toast(`NARRATION ERROR: ${saved.error}`);
  showVoices();
  const lay = layingOf(plan);
  let laid = 0;
  // Must be set before the request starts, as recordings come in while its answer is still
  // awaited.
  onSpoken = (spoken) => {
    laid++;
    lay(spoken);
  };
  const only = plan.missing.length ? plan.missing : undefined;
  const answer = await recordLines(() => recording(() => api.generateNarration({ scriptText: text, only })));
  onSpoken = undefined;
  endWork();
  if (!answer.ok) {
    // Recordings laid before a stop or an error remain on the timeline, so the message counts
    // them.
    const kept = laid ? ` · ${laid} block(s) are on the timeline` : '';
    return toast('cancelled' in answer && answer.cancelled ? `■ Narration stopped${kept}` : `NARRATION ERROR: ${answer.error}${kept}`);
  }
  // An answer can succeed as a whole while single blocks failed; the first failure stands for them
  // in the message.
  const failed = answer.blocks.find((block) => 'error' in block);
  closeSheet();
  toast(failed ? `⚠ ${laid} of ${answer.total} blocks spoken: ${withAdvice(failed.error)}` : `✓ ${laid} block(s) of narration on the AUDIO lane`, 6000);
}

publish({
  tlPaste(isOpen: boolean) {
    sheet().hidden = !isOpen;
    if (isOpen) byId('tl-sm-text').focus();
  },
  tlSyncLines: (button: HTMLButtonElement) => working(button, '⏳ Reading…', syncLines()),
  tlNarrate: (button: HTMLButtonElement) => working(button, '⏳ Generating…', narrate()),
  tlGoToLine(time: number) {
    goTo(time);
    keepInSight(time);
  },
});

deskChanged.follow(() => desk.isOpen && draw());
playheadMoved.follow(() => desk.isOpen && highlight());
