import { html } from '../../../../core/escape.ts';
import { uid } from '../../../../core/ids.ts';
import { oneLine } from '../../../../core/values.ts';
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
import { desk, deskChanged, editNow, goTo, playheadMoved, record, shotsNow } from './desk.ts';
import { clipAt } from './model/changes.ts';
import { baseOf } from './model/clips.ts';
import { timecode } from './model/time.ts';
import { laySounds } from './model/voices.ts';
import { withAdvice } from './narrator.ts';
import { endWork, recording, showVoices } from './underWay.ts';
import { keepInSight } from './view.ts';

/** The lines of the film beside the preview, and the screenplay they are taken from. */

let drawn = '';
let current: Element | null | undefined;

function highlight(): void {
  const clip = clipAt(editNow(), desk.playhead);
  const row = clip && byId('tl-lines').querySelector(`[data-line="${clip.id}"]`);
  if (row === current) return;
  current?.removeAttribute('aria-current');
  row?.setAttribute('aria-current', 'true');
  row?.scrollIntoView({ block: 'nearest' });
  current = row;
}

function draw(): void {
  const shots = shotsNow();
  const markup = html`${baseOf(editNow()).map(({ id, shotId, startTime }) => {
    const shot = shots.get(shotId);
    return html`<button class="tl-line" data-line="${id}" data-click="tlGoToLine" data-a0="n:${startTime}">
      <b>${shot?.code}</b><small>${timecode(startTime, false)}</small>
      ${shot?.vo.trim() ? html`<span>${shot.voSpeaker && html`<strong>${shot.voSpeaker}</strong> `}${shot.vo}</span>` : html`<em>${oneLine(shot?.story || shot?.desc, 160)}</em>`}</button>`;
  })}`.toString();
  if (markup !== drawn) {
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

async function narrate(): Promise<void> {
  const text = scriptText();
  if (!text.trim()) return toast('Paste your screenplay first');
  if (!(await hasKeyFor('voices'))) return;
  const isSure = await ask({
    title: 'Speak the narration of this screenplay?',
    message: 'Every line of the narrator is laid on the AUDIO lane from the playhead on. This spends your ElevenLabs credits.',
    yes: 'Generate',
  });
  if (!isSure) return;
  // Who speaks is read from the film on disk.
  const saved = await saveAll();
  if (!saved.ok) return toast(`NARRATION ERROR: ${saved.error}`);
  showVoices();
  const answer = await recording(() => api.generateNarration({ scriptText: text }));
  endWork();
  const blocks = ('blocks' in answer && answer.blocks) || [];
  const spoken = blocks.flatMap((block) => ('relativePath' in block ? [{ src: block.relativePath, duration: block.seconds || 3, voText: block.text, voiceId: block.voiceId }] : []));
  if (spoken.length) record('Narration from the screenplay', (edit) => laySounds(edit, desk.playhead, spoken, uid));
  const failed = blocks.find((block) => 'error' in block);
  if (!answer.ok) return toast(`NARRATION ERROR: ${answer.error}${spoken.length ? ` · ${spoken.length} block(s) are on the timeline` : ''}`);
  closeSheet();
  toast(failed ? `⚠ ${spoken.length} of ${blocks.length} blocks spoken: ${withAdvice(failed.error)}` : `✓ ${spoken.length} block(s) of narration on the AUDIO lane`, 6000);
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
