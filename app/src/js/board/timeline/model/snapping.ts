import { endOf, type Edit } from './clips.ts';

/** The times that a hand finds by itself: cuts, ends of sounds and subtitles, marks and the playhead. */
export const snapTimes = ({ clips, audioTracks, subtitles = [], io }: Edit, moved: ReadonlySet<string>, playhead: number): number[] => [
  0, playhead, ...[io?.in, io?.out].filter((time) => typeof time === 'number'),
  ...[...clips, ...audioTracks].filter(({ id }) => !moved.has(id)).flatMap((span) => [span.startTime, endOf(span)]),
  ...subtitles.filter(({ id }) => !moved.has(id)).flatMap(({ start, end }) => [start, end]),
];

/** How far to go so that one of the edges meets one of the times; nothing when none is near enough. */
export function snapBy(times: readonly number[], edges: readonly number[], reach: number): { by: number; at: number } | undefined {
  let best: { by: number; at: number } | undefined;
  for (const edge of edges) {
    for (const at of times) {
      const by = at - edge;
      if (Math.abs(by) <= Math.min(reach, Math.abs(best?.by ?? Infinity))) best = { by, at };
    }
  }
  return best;
}
