import { html, type Markup } from '../../../../core/escape.ts';
import { hundredths } from '../../../../core/rounding.ts';
import type { Shot, SubtitleCue } from '../../../../project/records.ts';
import { isOwnSoundHeard } from '../../../../film/speech/ownSound.ts';
import { voNeedsGen } from '../../../../film/speech/recordings.ts';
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
import { isLineLaid, isShotLine, isToBeSpoken, lineOf, outdatedBeats } from './model/voices.ts';
import { makeRoom, pixelsPerSecond, secondsAround, shareOf, sightChanged } from './view.ts';

/** Draws the tracks. Every clip has its place as a share of its lane, so that a zoom changes nothing but the lanes. */

type Source = Clip | Sound | SubtitleCue;
type Drawn = { element: HTMLElement; source?: Source; look: string; left: string; right: string };

type Block = {
  key: string;
  lane: Lane;
  at: number;
  for: number;
  source?: Source;
  /** Its colour, as the name of a style. */
  tone: string;
  look(): { name?: string; inner: Markup | string; tip?: string };
};

const drawn = new Map<string, Drawn>();
const rows = new Map<Lane, { row: HTMLElement; lane: HTMLElement; crowd: HTMLElement }>();

export const laneOf = (item: Source): Lane => ('start' in item ? 'sub' : 'aTrack' in item ? (item.aTrack ? 'a1' : 'a0') : `v${item.track}`);
/** Where an item lies on the screen, from top to bottom: voices lie over the music of their lane. */
export function bandOf(item: Source): [top: number, bottom: number] {
  const { row, lane } = rows.get(laneOf(item))!;
  const { top, bottom } = lane.getBoundingClientRect();
  if (!('aTrack' in item) || !row.classList.contains('with-music')) return [top, bottom];
  const middle = (top + bottom) / 2;
  return isSpoken(item) ? [top, middle] : [middle, bottom];
}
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
  </div><div class="tl-lane" data-lane="${lane}"><div class="tl-crowd" hidden></div></div>`;

function drawRows(edit: Edit): void {
  const wanted = lanesNow(edit);
  const root = byId('tl-rows');
  if (wanted.join() !== [...root.children].map((row) => (row as HTMLElement).dataset.row).join()) {
    rows.clear();
    drawn.clear();
    root.innerHTML = html`${wanted.map((lane) => html`<div class="tl-row ${lane.startsWith('v') ? 'video' : lane}" data-row="${lane}">${headOf(lane)}</div>`)}`.toString();
    for (const row of root.children as HTMLCollectionOf<HTMLElement>) {
      rows.set(row.dataset.row as Lane, { row, lane: row.querySelector<HTMLElement>('.tl-lane')!, crowd: row.querySelector<HTMLElement>('.tl-crowd')! });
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
  const picture = shot && toCardSrc(shot);
  const badges = [
    ...(shot && !shot.video ? [html`<b class="tl-badge still" data-tip="${insteadOfClip(shot)}">${shot.src ? 'IMG' : 'EMPTY'}</b>`] : []),
    ...(shot ? [] : [html`<b class="tl-badge still">GONE</b>`]),
    ...(isRemapped(clip) ? [html`<b class="tl-badge">${ic('clock')}</b>`] : clip.speed === 1 ? [] : [html`<b class="tl-badge">${hundredths(clip.speed)}×</b>`]),
    ...(clip.lockDur ? [html`<b class="tl-badge">${ic('lock')}</b>`] : []),
  ];
  return {
    inner: html`<div class="tl-strip" ${picture && html`style="background-image:url('${CSS.escape(picture)}')"`}></div>
      <span class="tl-label">${shot?.code || '—'}</span><span class="tl-badges">${badges}</span>
      ${fades(clip.opacityKeyframes, clip.duration)}${handles}`,
  };
}

function soundLook(sound: Sound, shots: ReadonlyMap<string, Shot>, oldBeats: ReadonlySet<string>): ReturnType<Block['look']> {
  const { text } = lineOf(sound, shots);
  const file = sound.src.split('/').at(-1) ?? '';
  const shot = shots.get(sound.shotId);
  const isOld = shot !== undefined && (isShotLine(sound) ? voNeedsGen(shot) : oldBeats.has(sound.beatId) || isToBeSpoken(sound, shots));
  return {
    name: `tl-sound ${isSpoken(sound) ? 'voice' : 'music'} ${sound.src && !isOld ? '' : 'silent'}`,
    inner: html`<span class="tl-label">${shot?.code} ${text || file}</span>${fades(sound.volumeKeyframes, sound.duration)}${handles}`,
    tip: !sound.src ? 'Not recorded yet' : isOld ? 'Its recording says other words, or in another voice: regenerate it' : '',
  };
}

function ownSoundLook(clip: Clip, { muteClipAudio }: Shot, isHeard: boolean): ReturnType<Block['look']> {
  const remapped = isRemapped(clip) ? 'Its speed changes: heard here, but not in the film. ' : '';
  if (!muteClipAudio && !isHeard) return { inner: html`<span class="tl-label">${ic('link')} clip audio</span>`, tip: 'Silent: its lips follow the recording that is heard here' };
  return {
    inner: html`<span class="tl-label">${ic('link')} clip audio</span>`,
    tip: `${remapped}Click to switch the sound of this clip ${muteClipAudio ? 'on' : 'off'}`,
  };
}

/** No item's name has a space in it. */
const GAP = 'gap ';
export const isGap = (key: string): boolean => key.startsWith(GAP);

/** Where the film would be black, also behind the last picture when a sound goes on. */
function gapsIn(base: readonly Clip[], end: number): Block[] {
  let from = 0;
  return [...base, { startTime: end, duration: 0 }].flatMap(({ startTime, duration }, i): Block[] => {
    const look = (): ReturnType<Block['look']> => ({ inner: '', tip: 'A gap: the film is black here' });
    const gap = { key: `${GAP}${i}`, tone: 'tl-gap', lane: 'v0' as const, at: from, for: startTime - from, look };
    from = startTime + duration;
    return gap.for > FRAME / 2 ? [gap] : [];
  });
}

function blocksOf(edit: Edit): Block[] {
  const shots = shotsNow() as ReadonlyMap<string, BoardShot>;
  const clips = edit.clips.map((clip): Block => {
    const shot = shots.get(clip.shotId);
    const tone = shot?.video ? 'tl-clip' : 'tl-clip still';
    return { key: clip.id, lane: `v${clip.track}`, at: clip.startTime, for: clip.duration, source: clip, tone, look: () => clipLook(clip, shot) };
  });
  const base = baseOf(edit);
  const own = base.flatMap((clip): Block[] => {
    const shot = shots.get(clip.shotId);
    if (!shot?.video) return [];
    const isHeard = isOwnSoundHeard(shot, () => isLineLaid(edit.audioTracks, clip, shot));
    const tone = `tl-own ${isHeard ? '' : 'off'} ${isRemapped(clip) ? 'remapped' : ''}`;
    return [{ key: `own ${clip.id}`, lane: 'clip', at: clip.startTime, for: clip.duration, source: clip, tone, look: () => ownSoundLook(clip, shot, isHeard) }];
  });
  const oldBeats = new Set(outdatedBeats(edit, shots).map(({ beatId }) => beatId));
  const sounds = edit.audioTracks.map((sound): Block => ({
    key: sound.id, lane: sound.aTrack ? 'a1' : 'a0', at: sound.startTime, for: sound.duration, source: sound,
    tone: `tl-sound ${isSpoken(sound) ? 'voice' : 'music'} ${sound.src ? '' : 'silent'}`, look: () => soundLook(sound, shots, oldBeats),
  }));
  const cues = (edit.subtitles ?? []).map((cue): Block => ({
    key: cue.id, lane: 'sub', at: cue.start, for: cue.end - cue.start, source: cue, tone: 'tl-cue',
    look: () => ({ inner: html`<span class="tl-label">${cue.text}</span>${handles}` }),
  }));
  return [...gapsIn(base, filmLength(edit)), ...clips, ...own, ...sounds, ...cues];
}

/** A block of fewer points has room for its colour alone, and is drawn together with its neighbours. */
const NARROW = 8;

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
  const { name = block.tone, inner, tip = '' } = block.look();
  const look = `${name}|${tip}|${inner.toString()}`;
  if (look === old.look) return;
  old.look = look;
  element.className = name;
  element.innerHTML = inner.toString();
  if (tip) element.dataset.tip = tip;
  else delete element.dataset.tip;
}

let latest: Edit | undefined;
let reach: [from: number, to: number] = [0, 0];
let narrow: Block[] = [];

/** The narrow blocks of each lane as one drawing: thousands of elements would be too slow to move. */
function drawNarrow(): void {
  const [from, to] = [Math.max(0, reach[0]), reach[1]];
  const point = 1 / pixelsPerSecond();
  const bars = new Map<Lane, Map<string, string[]>>([...rows.keys()].map((lane) => [lane, new Map()]));
  for (const { key, lane, at, for: length, tone } of narrow) {
    const tones = bars.get(lane)!;
    const name = desk.selection.has(key) ? `${tone} selected` : tone;
    if (!tones.has(name)) tones.set(name, []);
    const width = Math.max(point, length - (length > 3 * point ? point : 0));
    tones.get(name)!.push(`M${(at - from).toFixed(2)} 0h${width.toFixed(2)}v1h${(-width).toFixed(2)}z`);
  }
  for (const [lane, tones] of bars) {
    const { crowd } = rows.get(lane)!;
    crowd.hidden = !tones.size;
    if (!tones.size) continue;
    crowd.style.left = shareOf(from);
    crowd.style.width = shareOf(to - from);
    crowd.innerHTML = html`<svg viewBox="0 0 ${to - from} 1" preserveAspectRatio="none">
      ${[...tones].map(([name, path]) => html`<path class="${name}" d="${path.join('')}"/>`)}</svg>`.toString();
  }
}

/** The block of a lane at a time, also one too narrow for an element of its own. */
export const blockAt = (lane: Lane, time: number): string | undefined =>
  narrow.findLast((block) => block.lane === lane && block.at <= time && time < block.at + block.for)?.key;

/** Shows what is in sight of an edit, also of one that is still being dragged into shape. */
export function drawEdit(edit = editNow(), isSameFilm = false): void {
  latest = edit;
  drawRows(edit);
  const seen = new Set<string>();
  const room = makeRoom(Math.max(filmLength(edit), lastEnd(edit.audioTracks)));
  // To ask for it has the page laid out, which is too much for each step of a drag.
  const [from, to] = isSameFilm ? reach : (reach = secondsAround());
  const blocks = blocksOf(edit).filter((block) => block.at <= to && block.at + block.for >= from);
  const isNarrow = (block: Block): boolean => block.for * pixelsPerSecond() < NARROW;
  narrow = blocks.filter(isNarrow);
  for (const block of blocks) {
    if (isNarrow(block)) continue;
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
  drawNarrow();
}

let shownAt = 0;

// A block that comes into sight, or gets wide enough to be read, is drawn by then.
sightChanged.follow(() => {
  const around = secondsAround();
  const [from, to] = around;
  const third = (to - from) / 3;
  if (!latest || (shownAt === pixelsPerSecond() && from + third >= reach[0] && to - third <= reach[1])) return;
  shownAt = pixelsPerSecond();
  reach = around;
  drawEdit(latest, true);
});
