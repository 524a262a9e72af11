import { html, type Markup } from '../../../../core/escape.ts';
import { hundredths } from '../../../../core/rounding.ts';
import type { Shot, SubtitleCue } from '../../../../project/records.ts';
import { voNeedsGen } from '../../../../generation/voices/lines.ts';
import { byId } from '../../common/elements.ts';
import { ic } from '../../common/icons.ts';
import { toCardSrc } from '../media.ts';
import type { BoardShot } from '../state.ts';
import { desk, editNow, shotsNow } from './desk.ts';
import { baseOf, filmLength, FRAME, isRemapped, lastEnd, type Clip, type Edit, type Sound } from './model/clips.ts';
import { tracksUsed } from './model/changes.ts';
import { fadesIn } from './model/fades.ts';
import { isSpoken } from './model/mainTrack.ts';
import { isOn, type Lane } from './model/request.ts';
import { isShotLine, lineOf } from './model/voices.ts';
import { makeRoom, shareOf } from './view.ts';

/** Draws the tracks. Every clip has its place as a share of its lane, so that a zoom changes nothing but the lanes. */

type Source = Clip | Sound | SubtitleCue;
type Drawn = { element: HTMLElement; source?: Source; look: string; left: string; right: string };

type Block = { key: string; lane: Lane; at: number; for: number; source?: Source; look(): { name: string; inner: Markup | string; tip?: string } };

const drawn = new Map<string, Drawn>();
const rows = new Map<Lane, { row: HTMLElement; lane: HTMLElement }>();

export const laneOf = (item: Source): Lane => ('start' in item ? 'sub' : 'aTrack' in item ? (item.aTrack ? 'a1' : 'a0') : `v${item.track}`);
export const laneElement = (lane: Lane): HTMLElement | undefined => rows.get(lane)?.lane;

const NAMES: Readonly<Record<string, string>> = { clip: 'CLIP', a0: 'AUDIO', a1: 'AUDIO 2', sub: 'SUB' };
export const laneName = (lane: Lane): string => NAMES[lane] ?? `V${Number(lane.slice(1)) + 1}`;

function lanesNow(edit: Edit): Lane[] {
  const tracks = Math.max(desk.tracks, tracksUsed(edit));
  const videos = Array.from({ length: tracks }, (_, i): Lane => `v${tracks - 1 - i}`);
  const hasSecond = tracks > 1 || edit.audioTracks.some(({ aTrack }) => aTrack);
  return [...videos, 'clip', 'a0', ...(hasSecond ? (['a1'] as const) : []), 'sub'];
}

const SWITCHES = [
  { set: 'hidden', icon: 'eye', tip: 'Hide: only here, the film keeps it' },
  { set: 'locked', icon: 'lock', tip: 'Lock: nothing on it can be changed' },
  { set: 'soloed', icon: 'headphones', tip: 'Solo: silences the others, in the film too' },
] as const;

const headOf = (lane: Lane): Markup => html`
  <div class="tl-head"><button class="tl-name" data-click="tlPickLane" data-a0="s:${lane}">${laneName(lane)}</button>
    ${SWITCHES.filter(({ set }) => lane !== 'sub' || set !== 'soloed').map(({ set, icon, tip }) => html`
      <button class="tl-switch" data-click="tlSwitchLane" data-a0="s:${set}" data-a1="s:${lane}" data-set="${set}" data-tip="${tip}"
        aria-label="${tip}" aria-pressed="false">${ic(icon)}</button>`)}
  </div><div class="tl-lane" data-lane="${lane}"></div>`;

function drawRows(edit: Edit): void {
  const wanted = lanesNow(edit);
  const root = byId('tl-rows');
  if (wanted.join() !== [...root.children].map((row) => (row as HTMLElement).dataset.row).join()) {
    rows.clear();
    drawn.clear();
    root.innerHTML = html`${wanted.map((lane) => html`<div class="tl-row ${lane.startsWith('v') ? 'video' : lane}" data-row="${lane}">${headOf(lane)}</div>`)}`.toString();
    for (const row of root.children as HTMLCollectionOf<HTMLElement>) {
      rows.set(row.dataset.row as Lane, { row, lane: row.querySelector<HTMLElement>('.tl-lane')! });
    }
  }
  for (const [lane, { row }] of rows) {
    row.classList.toggle('hidden-lane', desk.hidden.has(lane));
    row.classList.toggle('locked', desk.locked.has(lane) || (desk.isLaneAlone && lane !== desk.lane));
    row.classList.toggle('silenced', lane !== 'sub' && !isOn(lane, desk.soloed));
    row.classList.toggle('chosen', lane === desk.lane);
    row.classList.toggle('with-music', edit.audioTracks.some((sound) => laneOf(sound) === lane && !isSpoken(sound)));
    for (const button of row.querySelectorAll<HTMLElement>('.tl-switch')) {
      button.ariaPressed = String(desk[button.dataset.set as 'hidden' | 'locked' | 'soloed'].has(lane));
    }
  }
}

const handles = html`<i class="tl-edge start"></i><i class="tl-edge end"></i>`;

const fade = (name: string, share: number): Markup | false => share > 0 && html`<i class="tl-fade ${name}" style="width:${100 * share}%"></i>`;

function fades(keys: Sound['volumeKeyframes'], duration: number): (Markup | false)[] {
  const lengths = fadesIn(keys, duration);
  return [fade('in', lengths.in / duration), fade('out', lengths.out / duration)];
}

/** What the film shows of a shot without a clip. */
export const insteadOfClip = ({ src }: Pick<Shot, 'src'>): string =>
  src ? 'No clip yet: the film shows the still.' : 'Neither a clip nor a still yet: the film is black here.';

function clipLook(clip: Clip, shot: BoardShot | undefined): ReturnType<Block['look']> {
  const isStill = !shot?.video;
  const picture = shot && toCardSrc(shot);
  const badges = [
    ...(shot && isStill ? [html`<b class="tl-badge still" data-tip="${insteadOfClip(shot)}">${shot.src ? 'IMG' : 'EMPTY'}</b>`] : []),
    ...(shot ? [] : [html`<b class="tl-badge still">GONE</b>`]),
    ...(isRemapped(clip) ? [html`<b class="tl-badge">${ic('clock')}</b>`] : clip.speed === 1 ? [] : [html`<b class="tl-badge">${hundredths(clip.speed)}×</b>`]),
    ...(clip.lockDur ? [html`<b class="tl-badge">${ic('lock')}</b>`] : []),
  ];
  return {
    name: `tl-clip ${isStill ? 'still' : ''}`,
    inner: html`<div class="tl-strip" ${picture && html`style="background-image:url('${encodeURI(picture).replaceAll("'", '%27')}')"`}></div>
      <span class="tl-label">${shot?.code || '—'}</span><span class="tl-badges">${badges}</span>
      ${fades(clip.opacityKeyframes, clip.duration)}${handles}`,
  };
}

function soundLook(sound: Sound, shots: ReadonlyMap<string, Shot>): ReturnType<Block['look']> {
  const { text } = lineOf(sound, shots);
  const file = sound.src.split('/').at(-1) ?? '';
  const shot = shots.get(sound.shotId);
  const isOld = shot !== undefined && isShotLine(sound) && voNeedsGen(shot);
  return {
    name: `tl-sound ${isSpoken(sound) ? 'voice' : 'music'} ${sound.src && !isOld ? '' : 'silent'}`,
    inner: html`<span class="tl-label">${shot?.code} ${text || file}</span>${fades(sound.volumeKeyframes, sound.duration)}${handles}`,
    tip: !sound.src ? 'Not recorded yet' : isOld ? 'Its recording says other words: regenerate it' : '',
  };
}

function ownSoundLook(clip: Clip, { muteClipAudio }: Shot): ReturnType<Block['look']> {
  const remapped = isRemapped(clip) ? 'Its speed changes: heard here, but not in the film. ' : '';
  return {
    name: `tl-own ${muteClipAudio ? 'off' : ''} ${remapped && 'remapped'}`,
    inner: html`<span class="tl-label">${ic('link')} clip audio</span>`,
    tip: `${remapped}Click to switch the sound of this clip ${muteClipAudio ? 'on' : 'off'}`,
  };
}

/** Where the film would be black, also behind the last picture when a sound goes on. */
function gapsIn(base: readonly Clip[], end: number): Block[] {
  let from = 0;
  return [...base, { startTime: end, duration: 0 }].flatMap(({ startTime, duration }, i): Block[] => {
    const look = (): ReturnType<Block['look']> => ({ name: 'tl-gap', inner: '', tip: 'A gap: the film is black here' });
    const gap = { key: `gap ${i}`, lane: 'v0' as const, at: from, for: startTime - from, look };
    from = startTime + duration;
    return gap.for > FRAME / 2 ? [gap] : [];
  });
}

function blocksOf(edit: Edit): Block[] {
  const shots = shotsNow() as ReadonlyMap<string, BoardShot>;
  const clips = edit.clips.map((clip): Block => ({
    key: clip.id, lane: `v${clip.track}`, at: clip.startTime, for: clip.duration, source: clip, look: () => clipLook(clip, shots.get(clip.shotId)),
  }));
  const base = baseOf(edit);
  const own = base.flatMap((clip): Block[] => {
    const shot = shots.get(clip.shotId);
    return shot?.video ? [{ key: `own ${clip.id}`, lane: 'clip', at: clip.startTime, for: clip.duration, source: clip, look: () => ownSoundLook(clip, shot) }] : [];
  });
  const sounds = edit.audioTracks.map((sound): Block => ({
    key: sound.id, lane: sound.aTrack ? 'a1' : 'a0', at: sound.startTime, for: sound.duration, source: sound, look: () => soundLook(sound, shots),
  }));
  const cues = (edit.subtitles ?? []).map((cue): Block => ({
    key: cue.id, lane: 'sub', at: cue.start, for: cue.end - cue.start, source: cue,
    look: () => ({ name: 'tl-cue', inner: html`<span class="tl-label">${cue.text}</span>${handles}` }),
  }));
  return [...gapsIn(base, filmLength(edit)), ...clips, ...own, ...sounds, ...cues];
}

/** What lies behind a clip that is trimmed moves with every frame, and looks as it did. */
function isOnlyMoved(before: Source, after: Source): boolean {
  for (const key in after) if (key !== 'startTime' && before[key as keyof Source] !== after[key as keyof Source]) return false;
  return true;
}

function drawBlock(block: Block, room: number, isSameFilm: boolean): void {
  const { key, lane, source } = block;
  let old = drawn.get(key);
  if (!old) {
    const element = document.createElement('div');
    element.dataset.id = key;
    drawn.set(key, (old = { element, look: '', left: '', right: '' }));
  }
  const { element } = old;
  const parent = rows.get(lane)!.lane;
  if (element.parentElement !== parent) parent.append(element);
  const [left, right] = [shareOf(block.at, room), shareOf(room - block.at - block.for, room)];
  if (old.left !== left) element.style.left = old.left = left;
  if (old.right !== right) element.style.right = old.right = right;
  // While something is dragged, only what it changes is looked at.
  if (isSameFilm && source && old.source && isOnlyMoved(old.source, source)) return;
  old.source = source;
  const { name, inner, tip = '' } = block.look();
  const look = `${name}|${tip}|${inner.toString()}`;
  if (look === old.look) return;
  old.look = look;
  element.className = name;
  element.innerHTML = inner.toString();
  if (tip) element.dataset.tip = tip;
  else delete element.dataset.tip;
}

/** Shows an edit, also one that is still being dragged into shape. */
export function drawEdit(edit = editNow(), isSameFilm = false): void {
  drawRows(edit);
  const seen = new Set<string>();
  const room = makeRoom(Math.max(filmLength(edit), lastEnd(edit.audioTracks)));
  for (const block of blocksOf(edit)) {
    drawBlock(block, room, isSameFilm);
    seen.add(block.key);
  }
  for (const [key, { element }] of drawn) {
    if (seen.has(key)) continue;
    element.remove();
    drawn.delete(key);
  }
  drawSelection();
}

let marked: ReadonlySet<string> = new Set();

export function drawSelection(): void {
  for (const id of marked) if (!desk.selection.has(id)) drawn.get(id)?.element.classList.remove('selected');
  for (const id of desk.selection) drawn.get(id)?.element.classList.add('selected');
  marked = new Set(desk.selection);
}

