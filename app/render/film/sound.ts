import type { Keyframe } from '../../project/records.ts';
import { SAMPLE_RATE } from '../encoding.ts';
import { atempoChain, volumeEnvelopeExpr } from '../filters/envelopes.ts';

/** A sound on the film's clock, in seconds. */
export type Sound = {
  shotId: string;
  input: string;
  startTime: number;
  /** Where it begins in its file. */
  inOffset: number;
  duration: number;
  gain: number;
  volumeKeyframes: readonly Keyframe[];
  speed: number;
  /** Steps back while somebody speaks. */
  bed: boolean;
  /** Neither speaks nor steps back. */
  isMusic?: boolean;
};

export type Stretch = { from: number; to: number; sounds: Sound[] };

/**
 * One graph for hundreds of sounds takes minutes, for dozens it takes a moment. And Windows starts no program with more
 * than 32,767 characters, of which a sound with a long path and a volume that changes takes 700 and more.
 */
const MOST_SOUNDS = 30;
/** Each point of a volume takes 60 characters. */
const MOST_POINTS = 200;
const LONGEST = 180;
const SHORTEST = 10;
const SHORTEST_OF_ALL = 0.1;
/** Before a stretch begins, so that what the sound does there stems from what came before. */
const LEAD = 1;
/** What a decoder answers right after a jump is silent or broken; it is read and thrown away. */
const RUN_UP = 0.5;
/** The limiter looks five milliseconds ahead, and is late by as much. */
const LIMITER_SAMPLES = 0.005 * SAMPLE_RATE;

const onGrid = (seconds: number): number => Math.round(seconds * SAMPLE_RATE) / SAMPLE_RATE;
const samples = (seconds: number): number => Math.round(seconds * SAMPLE_RATE);
/** Times as FFmpeg reads them. */
const micro = (seconds: number): string => String(Math.round(seconds * 1e6) / 1e6);
const endOf = ({ startTime, duration }: Sound): number => startTime + duration;

/** The points of a volume that are heard between two times of the sound. */
function pointsWithin({ volumeKeyframes }: Sound, from: number, to: number): readonly Keyframe[] {
  const points = volumeKeyframes.toSorted((a, b) => a.time - b.time);
  const first = Math.max(0, points.findLastIndex(({ time }) => time <= from));
  const last = points.findIndex(({ time }) => time >= to);
  return points.slice(first, last < 0 ? undefined : last + 1);
}

/** Parts the film's sound into stretches that are mixed by themselves, where possible between two sounds. */
export function cutStretches(sounds: readonly Sound[], start: number, end: number): Stretch[] {
  const inOrder = sounds.toSorted((a, b) => a.startTime - b.startTime);
  const stretches: Stretch[] = [];
  for (let from = onGrid(start), last = onGrid(end); from < last; ) {
    const near = inOrder.filter((sound) => endOf(sound) > from - LEAD && sound.startTime < from + LONGEST);
    const full = near.filter(({ startTime }) => startTime > from)[MOST_SOUNDS]?.startTime ?? Infinity;
    let limit = Math.min(last, from + LONGEST, full);
    const points = (): number => near.reduce((sum, one) => sum + pointsWithin(one, from - one.startTime, limit - one.startTime).length, 0);
    while (limit - from > SHORTEST_OF_ALL && points() > MOST_POINTS) limit = from + (limit - from) / 2;
    const running = (time: number): Sound[] => near.filter((one) => one.startTime < time - 0.001 && endOf(one) > time + 0.001);
    const isQuiet = (time: number): boolean => !running(time).length;
    // Only what runs at its own speed goes on exactly where it was cut.
    const isSmooth = (time: number): boolean => running(time).every(({ speed }) => speed === 1);
    const edges = near.flatMap((one) => [one.startTime, endOf(one)]).filter((time) => time > from + SHORTEST && time < limit);
    const border = [edges.filter(isQuiet), isSmooth(limit) ? [] : edges.filter(isSmooth)].find(({ length }) => length);
    const to = onGrid(limit < last && border ? Math.max(...border) : limit);
    stretches.push({ from, to, sounds: near.filter((one) => one.startTime < to) });
    from = to;
  }
  return stretches;
}

const FORMAT = `aresample=${SAMPLE_RATE}:async=1:first_pts=0,aformat=sample_fmts=fltp:channel_layouts=stereo`;
const summed = (labels: string[]): string =>
  labels.join('') + (labels.length > 1 ? `amix=inputs=${labels.length}:duration=longest:normalize=0:dropout_transition=0` : 'anull');

/** The arguments that mix a stretch into a file that is as long as it is, to the sample. */
export function stretchArgs({ from, to, sounds }: Stretch, output: string): string[] {
  const lead = Math.min(LEAD, from);
  const start = from - lead;
  const [lost, whole] = [lead, to - start].map(samples);
  const ending = (late = 0): string => `apad,atrim=start_sample=${lost! + late}:end_sample=${whole! + late},asetpts=PTS-STARTPTS`;
  const write = ['-map', '[film]', '-c:a', 'pcm_s16le', output];
  if (!sounds.length) {
    return ['-y', '-f', 'lavfi', '-i', `anullsrc=cl=stereo:r=${SAMPLE_RATE}`, '-filter_complex', `[0:a]${ending()}[film]`, ...write];
  }

  const inputs: string[] = [];
  const graph = sounds.map((sound, i) => {
    const { input, inOffset, duration, speed, gain, startTime } = sound;
    // Everything lies on the grid of samples, so that the next stretch goes on exactly where this one ends.
    const begin = onGrid(startTime) - start;
    const past = Math.max(0, -begin);
    const length = duration - past;
    const source = onGrid(inOffset) + past * speed;
    // A whole second is a whole number of samples at every rate.
    const seek = Math.max(0, Math.floor(source - RUN_UP));
    inputs.push(...(seek > 0 ? ['-ss', String(seek)] : []), '-t', micro(source - seek + length * speed), '-i', input);
    const keys = pointsWithin(sound, from - startTime, to - startTime).map(({ time, value }) => ({ time: time - past, value }));
    const changes = keys.length > 1;
    const filters = [
      FORMAT, `atrim=start_sample=${samples(source - seek)}`, 'asetpts=PTS-STARTPTS', atempoChain(speed), `atrim=end_sample=${samples(length)}`,
      // The volume is set once a frame, and some files come in frames so long that a fade would be heard as steps.
      changes ? 'asetnsamples=n=1024:p=0' : '',
      `volume=volume='${volumeEnvelopeExpr(keys, gain)}':eval=${changes ? 'frame' : 'once'}`,
      `adelay=${samples(Math.max(0, begin))}S:all=1`,
    ];
    return `[${i}:a:0]${filters.filter(Boolean).join(',')}[a${i}]`;
  });

  const labels = (isMeant: (sound: Sound) => boolean): string[] => sounds.flatMap((sound, i) => (isMeant(sound) ? [`[a${i}]`] : []));
  const beds = labels(({ bed }) => bed);
  const voices = labels(({ bed, isMusic }) => !bed && !isMusic);
  const music = labels(({ bed, isMusic }) => !bed && Boolean(isMusic));
  if (beds.length && voices.length) {
    graph.push(
      // The copy that others listen to goes on in silence, or they would end with the last word.
      `${summed(voices)},asplit=2[key][voices]`,
      '[key]apad[pressing]',
      `${summed(beds)}[beds]`,
      '[beds][pressing]sidechaincompress=threshold=0.05:ratio=6:attack=20:release=400[ducked]',
      `${summed(['[ducked]', '[voices]', ...music])}[mix]`,
    );
  } else {
    graph.push(`${summed([...beds, ...voices, ...music])}[mix]`);
  }
  graph.push(`[mix]alimiter=limit=0.95:level=0:attack=5,${ending(LIMITER_SAMPLES)}[film]`);
  return ['-y', ...inputs, '-filter_complex', graph.join(';'), ...write];
}
