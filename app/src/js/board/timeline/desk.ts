import { uid } from '../../../../core/ids.ts';
import { signal } from '../../../../core/signal.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import type { Shot, Timeline } from '../../../../project/records.ts';
import { endStep, pushHistory, type Step } from '../history.ts';
import { save } from '../persistence/index.ts';
import { openProject } from '../state.ts';
import { follow, readEdit } from './model/building.ts';
import { FPS, type Edit } from './model/clips.ts';
import type { Lane } from './model/request.ts';
import { shotsIn, sourcesOf } from './model/storyboard.ts';
import { layVoices } from './model/voices.ts';
import { lengthOf, measure } from './lengths.ts';

/** The editing desk: the edit itself is the film's, everything else here lasts as long as the desk is open. */

export type Tool = 'select' | 'blade';

export const desk = {
  isOpen: false,
  /** Keys of the storyboard's layers that are in this cut. */
  layers: new Set<string>() as ReadonlySet<string>,
  /** Stored subtitles were written for another cut, of more or other layers. */
  areCuesForeign: false,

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

let read: { from: Timeline; edit: Edit } | undefined;

export function editNow(): Edit {
  const { timeline } = openProject();
  if (read?.from !== timeline) read = { from: timeline, edit: readEdit(timeline) };
  return read.edit;
}

function put(edit: Edit): void {
  openProject().timeline = edit;
  read = { from: edit, edit };
  void save();
}

export const shotsNow = (): Map<string, Shot> => new Map(boardShots(openProject()).map((shot) => [shot.id, shot]));

/** Changes the edit as one step that can be undone. What is done bit by bit hands in the step it has begun. */
export function change(action: string, to: (edit: Edit) => Edit, begun?: Step): Step | undefined {
  const before = editNow();
  const after = to(before);
  if (after === before) return begun;
  const step = pushHistory(action, begun);
  put(after);
  deskChanged.tell();
  return step;
}

/** The edit as the storyboard has it now, with a voice under every shot that speaks. */
export function inLine(edit: Edit): Edit {
  const { acts } = openProject();
  const { layers } = desk;
  return layVoices(follow(edit, sourcesOf(acts, layers), shotsIn(acts, layers), uid), shotsNow(), lengthOf, uid);
}

/** Takes over what has become of the storyboard. That is nothing the user did on the desk, so no step remembers it. */
export function takeOver(): void {
  const before = editNow();
  const after = inLine(before);
  if (after !== before) {
    endStep();
    put(after);
  }
  const recordings = [...shotsNow().values()].map(({ voAudio }) => voAudio);
  void measure(recordings).then((isMore) => isMore && desk.isOpen && takeOver());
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
