import { uid } from '../../../../core/ids.ts';
import { signal } from '../../../../core/signal.ts';
import type { FrameSize } from '../../../../film/shape.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { MOST_CLIPS, MOST_CUES, MOST_SOUNDS } from '../../../../project/normalForm/timeline.ts';
import type { Shot, Timeline } from '../../../../project/records.ts';
import { toast } from '../../common/toast.ts';
import { pushHistory, type Step } from '../history.ts';
import { save } from '../persistence/index.ts';
import { openProject } from '../state.ts';
import { inLineWith, readEdit, strayed, type Source } from './model/building.ts';
import { FPS, type Clip, type Edit } from './model/clips.ts';
import { withKept } from './model/cues.ts';
import { isSpoken } from './model/mainTrack.ts';
import { musicToEnd } from './model/music.ts';
import type { Lane } from './model/request.ts';
import { chooseLayers, layersInCut, shotsIn, sourcesOf } from './model/storyboard.ts';
import { lengthOf, measure } from './lengths.ts';

/** The editing desk: the edit itself is the film's, everything else here lasts as long as the desk is open. */

export type Tool = 'select' | 'blade';

export const desk = {
  isOpen: false,
  /** The film's, in pixels. */
  frame: [1920, 1080] as FrameSize,
  /** Keys of the storyboard's layers that are in this cut. */
  layers: new Set<string>() as ReadonlySet<string>,

  selection: new Set<string>() as ReadonlySet<string>,
  /** Seconds. */
  playhead: 0,
  tool: 'select' as Tool,
  isSnapping: true,

  /** How many video tracks are shown, also without a clip. */
  tracks: 1,
  lane: 'v0' as Lane,
  isLaneAlone: false,
  hidden: new Set<Lane>(),
  locked: new Set<Lane>(),
  soloed: new Set<Lane>(),
};

/** The edit, the selection or the lanes look different now. */
export const deskChanged = signal();
/** The playhead stands somewhere else. */
export const playheadMoved = signal();

export const isLocked = (lane: Lane): boolean => desk.locked.has(lane) || (desk.isLaneAlone && lane !== desk.lane);

export const isFixed = ({ track }: Clip): boolean => isLocked(`v${track}`);

/** What was made of an edit, but for the sounds and subtitles that are locked: they stay when pictures move. */
export function keepLocked(before: Edit, after: Edit): Edit {
  const [first, second, cues] = (['a0', 'a1', 'sub'] as const).map(isLocked);
  if (!first && !second && !cues) return after;
  const made = withKept(before, after, ({ aTrack }) => Boolean(aTrack ? second : first));
  return cues ? { ...made, subtitles: before.subtitles } : made;
}

export const musicIn = ({ audioTracks }: Edit): string[] => audioTracks.filter((sound) => !isSpoken(sound)).map(({ src }) => src);

/** Music that ended with the pictures goes on doing so, unless it is locked. */
export const withMusic = (before: Edit, after: Edit): Edit =>
  musicToEnd(before, after, lengthOf, uid, ({ aTrack }) => isLocked(aTrack ? 'a1' : 'a0'));

/**
 * The edit as the film has it, and as it lies on the desk, in line with the storyboard. Only the user's own changes bring
 * the second into the film: whoever just looks at a film leaves its lengths and its order to the storyboard, and a step
 * back finds every cut that was made to a shot.
 */
let read: { from: Timeline; stored: Edit; laid: Edit } | undefined;

function readNow(): NonNullable<typeof read> {
  const { timeline } = openProject();
  if (read?.from !== timeline) {
    const edit = readEdit(timeline);
    read = { from: timeline, stored: edit, laid: edit };
  }
  return read;
}

export const editNow = (): Edit => readNow().laid;
export const storedEdit = (): Edit => readNow().stored;

function put(edit: Edit): void {
  openProject().timeline = edit;
  read = { from: edit, stored: edit, laid: edit };
  void save();
}

export const shotsNow = (): Map<string, Shot> => new Map(boardShots(openProject()).map((shot) => [shot.id, shot]));

const LIMITS = [['clips', MOST_CLIPS, 'clips'], ['audioTracks', MOST_SOUNDS, 'sounds'], ['subtitles', MOST_CUES, 'subtitles']] as const;

/** What a change would add of which the film keeps no more. */
function beyondLimit(before: Edit, after: Edit): string | undefined {
  const beyond = LIMITS.find(([list, most]) => (after[list]?.length ?? 0) > Math.max(most, before[list]?.length ?? 0));
  return beyond && `${beyond[1].toLocaleString('en')} ${beyond[2]}`;
}

/**
 * Changes the edit as one step that can be undone. What is done bit by bit hands in the step it has begun. For work that
 * was paid for: it takes no notice of locks, or its results would be lost.
 */
export function record(action: string, to: (edit: Edit) => Edit, begun?: Step): Step | undefined {
  const before = editNow();
  const made = to(before);
  if (made === before) return begun;
  const after = withMusic(before, made);
  const limit = beyondLimit(before, after);
  if (limit) {
    toast(`Not done: a timeline holds at most ${limit}`);
    return begun;
  }
  const step = pushHistory(action, begun);
  put(after);
  deskChanged.tell();
  return step;
}

/** Whether a clip came onto a track that is locked. */
function isFilled(before: Edit, after: Edit): boolean {
  const tracks = new Map(before.clips.map(({ id, track }) => [id, track]));
  return after.clips.some(({ id, track }) => isLocked(`v${track}`) && tracks.get(id) !== track);
}

/** The same for whatever a hand does. */
export const change = (action: string, to: (edit: Edit) => Edit, begun?: Step): Step | undefined =>
  record(action, (edit) => {
    const made = to(edit);
    if (made === edit) return edit;
    if (!isFilled(edit, made)) return keepLocked(edit, made);
    toast('This track is locked');
    return edit;
  }, begun);

export const sourcesNow = (): Source[] => sourcesOf(openProject().acts, desk.layers, lengthOf);

/** The edit as the storyboard has it now. */
export const inLine = (edit: Edit): Edit =>
  inLineWith({ sources: sourcesNow(), shotIds: shotsIn(openProject().acts, desk.layers), shots: shotsNow(), lengthOf }, edit, uid);

/** The inserts that have strayed from their shots and could be laid back. */
export function insertsAway(): Shot[] {
  const away = new Set(strayed(editNow(), sourcesNow(), isFixed).map(({ shotId }) => shotId));
  return [...shotsNow().values()].filter(({ id }) => away.has(id));
}

/** Has these layers in the cut. Where others were cut before, their clips come and go with this step. */
export function takeLayers(layers: ReadonlySet<string>): void {
  const { stored } = readNow();
  const chosen = chooseLayers(stored, openProject().acts, layers);
  if (chosen === stored) return;
  desk.layers = layers;
  pushHistory('Choose the layers of the cut');
  put(stored.clips.length ? keepLocked(stored, inLine(chosen)) : chosen);
}

/** Takes over what has become of the storyboard, and of the edit by a step back or forth. */
export function takeOver(): void {
  const now = readNow();
  desk.layers = layersInCut(openProject().acts, now.stored);
  now.laid = inLine(now.stored);
  const recordings = [...shotsNow().values()].map(({ voAudio }) => voAudio);
  void measure([...recordings, ...musicIn(now.stored)]).then((isMore) => isMore && desk.isOpen && takeOver());
  deskChanged.tell();
}

export const select = (ids: Iterable<string>): void => {
  desk.selection = new Set(ids);
  deskChanged.tell();
};

export function goTo(time: number): void {
  desk.playhead = Math.max(0, Math.round(time * FPS) / FPS);
  playheadMoved.tell();
}
