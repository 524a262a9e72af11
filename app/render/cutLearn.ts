import { hundredths, thousandths } from '../core/rounding.ts';
import type { CutTemplate } from '../film/cutting/cutTemplates.ts';

/** Reads the style of a cut off a finished film: arithmetic on what FFmpeg tells about its pictures and its sound. */

/** A frame that differs from the one before it. */
export type SceneFrame = { time: number; score: number };

/** A soft cut is spread over several frames: a dissolve or a fade. */
export type DetectedCut = { time: number; span: number; type: 'hard' | 'soft' };

type CutCounts = { hard: number; soft: number };

/** How a film is cut. All lengths are in seconds. */
export type CutProfile = {
  /** How many shots it has. */
  count: number;
  avg: number;
  median: number;
  std: number;
  /** How far the lengths vary, as a share of their mean. */
  cv: number;
  p10: number;
  p90: number;
  min: number;
  max: number;
  /** The mean length in each stretch of the film, as a share of the mean of all. */
  pacing: number[];
  transitions: CutCounts & { dominant: DetectedCut['type'] };
  softSpan: number;
  /** The film has sound, whose loudness can be brought to a level. */
  normalize: boolean;
  /** 0 when there is no clear one. */
  bpm: number;
  /** The name of the film's file. */
  source: string;
};

const PACING_POINTS = 8;
const SHORTEST_DISSOLVE = 0.15;

const clamp = (value: number, low: number, high: number): number => Math.min(high, Math.max(low, value));
const sum = (values: readonly number[]): number => values.reduce((all, value) => all + value, 0);
const mean = (values: readonly number[]): number => (values.length ? sum(values) / values.length : 0);
const ascending = (a: number, b: number): number => a - b;

/**
 * Frames with their scores, from the report of any of the filters that look for changes of scene. They write seconds
 * with six digits only, which are hundredths after a quarter of an hour: whoever knows the ticks of a second reads those.
 */
export function parseSceneCuts(report: string, ticks?: number): SceneFrame[] {
  const scores = new Map<number, number>();
  let time: number | undefined;
  for (const line of report.split('\n')) {
    const exact = ticks && /\bpts:\s*(\d+)/.exec(line);
    const told = /pts_time[:=]\s*(\d+(?:\.\d+)?)/i.exec(line) ?? /scd\.time[:=]\s*(\d+(?:\.\d+)?)/i.exec(line);
    if (exact) time = Number(exact[1]) / ticks;
    else if (told) time = thousandths(Number(told[1]));
    const score = /(?:scene_score|scd\.score|scene)[:=]\s*(\d+(?:\.\d+)?)/i.exec(line);
    if (score && time !== undefined) scores.set(time, Math.max(scores.get(time) ?? 0, Number(score[1])));
  }
  return [...scores].map(([time, score]) => ({ time, score })).sort((a, b) => a.time - b.time);
}

/** Frames that follow each other closely belong to one cut. */
export function clusterCuts(frames: readonly SceneFrame[], gap = 0.5): DetectedCut[] {
  const clusters: number[][] = [];
  for (const time of frames.map((frame) => frame.time).sort(ascending)) {
    const open = clusters.at(-1);
    if (open && thousandths(time - open.at(-1)!) <= gap) open.push(time);
    else clusters.push([time]);
  }
  return clusters.map((times) => {
    const span = thousandths(times.at(-1)! - times[0]!);
    return { time: thousandths(times[0]!), span, type: span >= SHORTEST_DISSOLVE ? 'soft' : 'hard' };
  });
}

/** The lengths of a film's shots, in order. Without the film's own length the last one is unknown. */
export function cutsToShotDurations(cuts: readonly (number | Pick<DetectedCut, 'time'>)[], totalDur = 0): number[] {
  const isKnown = totalDur > 0;
  const last = isKnown ? totalDur - 0.05 : Infinity;
  const kept: number[] = [];
  for (const time of cuts.map((cut) => (typeof cut === 'number' ? cut : cut.time)).sort(ascending)) {
    if (time > 0.05 && time < last && time - (kept.at(-1) ?? -1) > 0.08) kept.push(time);
  }
  const ends = isKnown ? [...kept, totalDur] : kept;
  return ends.map((end, i) => hundredths(end - (kept[i - 1] ?? 0))).filter((duration) => duration > 0);
}

function median(sorted: readonly number[]): number {
  const middle = sorted.length / 2;
  return mean(sorted.slice(Math.ceil(middle) - 1, Math.floor(middle) + 1));
}

function deviation(values: readonly number[]): number {
  const centre = mean(values);
  return values.length < 2 ? 0 : Math.sqrt(sum(values.map((value) => (value - centre) ** 2)) / (values.length - 1));
}

/** How the shots grow longer or shorter from a film's beginning to its end. */
function pacingOf(durations: readonly number[], avg: number, points: number): number[] {
  const { length } = durations;
  if (length < 2 || !avg) return [];
  return Array.from({ length: points }, (_, k) => {
    const from = Math.floor((k * length) / points);
    const to = Math.max(from + 1, Math.floor(((k + 1) * length) / points));
    return hundredths(mean(durations.slice(from, to)) / avg);
  });
}

const countCuts = ({ hard = 0, soft = 0 }: Partial<CutCounts> = {}): CutProfile['transitions'] => ({
  hard,
  soft,
  dominant: soft > hard ? 'soft' : 'hard',
});

type Measured = Partial<Pick<CutProfile, 'softSpan' | 'normalize' | 'bpm' | 'source'>> & {
  transitions?: Partial<CutCounts>;
  pacingPoints?: number;
};

export function profileFromDurations(measured: readonly number[], film: Measured = {}): CutProfile {
  const durations = measured.filter((duration) => duration > 0);
  const sorted = durations.toSorted(ascending);
  const percentile = (p: number): number => hundredths(sorted[Math.round((p / 100) * (sorted.length - 1))] ?? 0);
  const avg = hundredths(mean(durations));
  const std = hundredths(deviation(durations));
  const { transitions, softSpan = 0, normalize = false, bpm = 0, source = '', pacingPoints } = film;
  return {
    count: durations.length,
    avg,
    median: hundredths(median(sorted)),
    std,
    cv: avg ? thousandths(std / avg) : 0,
    p10: percentile(10),
    p90: percentile(90),
    min: percentile(0),
    max: percentile(100),
    pacing: pacingOf(durations, avg, clamp(pacingPoints || PACING_POINTS, 2, 16)),
    transitions: countCuts(transitions),
    softSpan: hundredths(softSpan),
    normalize,
    bpm: bpm > 0 ? Math.round(bpm) : 0,
    source,
  };
}

function rhythmWords(rhythm: number): string {
  if (rhythm > 0.22) return 'highly varied rhythm';
  return rhythm > 0.12 ? 'moderately varied rhythm' : 'steady rhythm';
}

/** What cuts another film in the same way; scaled to it when the mean length of its shots is given. */
export function profileToCutTemplate(profile: CutProfile, projectAvgDur = 0): CutTemplate {
  const avg = profile.avg || 3;
  const isSoft = profile.transitions.dominant === 'soft';
  const min = hundredths(clamp(profile.p10 || profile.min || 0.6, 0.4, 8));
  const rhythm = hundredths(clamp(profile.cv, 0, 0.4));
  return {
    label: 'Learned',
    min,
    max: hundredths(clamp(profile.p90 || profile.max || 6, Math.max(min + 0.5, 1.5), 30)),
    mod: projectAvgDur > 0 ? hundredths(clamp(avg / projectAvgDur, 0.3, 3)) : 1,
    rhythm,
    voPad: hundredths(clamp(avg * 0.12, 0.3, 1)),
    transition: isSoft ? 'crossfade' : 'cut',
    tDur: isSoft ? hundredths(clamp(profile.softSpan || 0.5, 0.2, 1)) : 0,
    audioFade: isSoft ? hundredths(clamp((profile.softSpan || 0.4) * 0.8, 0.1, 0.5)) : 0.04,
    normalize: profile.normalize,
    pacing: [...profile.pacing],
    bpm: profile.bpm,
    hint:
      `CUT FEEL — learned from a reference film: average shot ${avg}s, ${isSoft ? 'soft dissolves' : 'hard cuts'}, ` +
      `${rhythmWords(rhythm)}. Match this pacing and transition feel; hold spoken lines their full length.`,
  };
}

function resample(curve: readonly number[]): number[] {
  return Array.from({ length: PACING_POINTS }, (_, k) => {
    if (curve.length < 2) return 1;
    const x = (k / (PACING_POINTS - 1)) * (curve.length - 1);
    const before = curve[Math.floor(x)]!;
    return hundredths(before + (x % 1) * ((curve[Math.floor(x) + 1] ?? before) - before));
  });
}

/** One profile for the style that several films have in common. */
export function mergeProfiles(given: readonly (CutProfile | null | undefined)[]): CutProfile | null {
  const profiles = given.filter((profile) => profile != null);
  if (profiles.length < 2) return profiles[0] ?? null;
  type Figure = { [Key in keyof CutProfile]: CutProfile[Key] extends number ? Key : never }[keyof CutProfile];
  const average = (key: Figure): number => mean(profiles.map((profile) => profile[key] || 0));
  const curves = profiles.map(({ pacing }) => resample(pacing));
  const count = (kind: keyof CutCounts): number => sum(profiles.map(({ transitions }) => transitions[kind]));
  return {
    count: Math.round(average('count')),
    avg: hundredths(average('avg')),
    median: hundredths(average('median')),
    std: hundredths(average('std')),
    cv: thousandths(average('cv')),
    p10: hundredths(average('p10')),
    p90: hundredths(average('p90')),
    min: hundredths(average('min')),
    max: hundredths(average('max')),
    pacing: curves[0]!.map((_, k) => hundredths(mean(curves.map((curve) => curve[k]!)))),
    transitions: countCuts({ hard: count('hard'), soft: count('soft') }),
    softSpan: hundredths(average('softSpan')),
    normalize: profiles.filter(({ normalize }) => normalize).length >= profiles.length / 2,
    bpm: Math.round(average('bpm')),
    source: profiles.map(({ source }) => source).filter(Boolean).join(' + '),
  };
}

export type Tempo = { bpm: number; /** 0 to 1 */ confidence: number };

/** The tempo at which a sound grows louder again and again, between 60 and 180 beats a minute. */
export function tempoFromEnergy(energies: readonly number[], dt = 0.05): Tempo {
  const heard = energies.filter(Number.isFinite);
  const none: Tempo = { bpm: 0, confidence: 0 };
  if (heard.length < 16) return none;
  const rises = heard.slice(1).map((energy, i) => Math.max(0, energy - heard[i]!));
  const centre = mean(rises);
  const onsets = rises.map((rise) => rise - centre);
  const likeness = (lag: number): number => {
    let total = 0;
    for (let i = lag; i < onsets.length; i++) total += onsets[i]! * onsets[i - lag]!;
    return total;
  };
  let best = { lag: 0, score: -Infinity };
  const longest = Math.min(Math.round(1 / dt), onsets.length - 1);
  for (let lag = Math.max(1, Math.round(1 / 3 / dt)); lag <= longest; lag++) {
    const score = likeness(lag);
    if (score > best.score) best = { lag, score };
  }
  if (!best.lag) return none;
  const most = likeness(0);
  return { bpm: Math.round(60 / (best.lag * dt)), confidence: most ? hundredths(clamp(best.score / most, 0, 1)) : 0 };
}
