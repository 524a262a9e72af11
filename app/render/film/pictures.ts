import { COLOUR_FLAGS, FILM_COLOURS, natural, round3, TO_FILM, V_ENC } from '../encoding.ts';
import { opacityFilter, overlayBaseAlpha } from '../filters/envelopes.ts';
import { gradeFilters } from '../filters/grade.ts';
import type { Joining, Piece, Source } from './layout.ts';

export type Screen = { width: number; height: number; fps: number };

/** A picture above the film's own, with its place in frames and in shares of the screen. */
export type Overlay = Source & {
  shotId: string;
  track: number;
  at: number;
  frames: number;
  /** Its width, as a share of the screen's. */
  scale: number;
  /** Where its middle lies. */
  x: number;
  y: number;
};

/** Seeking lands on the next frame; starting a little earlier keeps the one that is on the screen at that time. */
const LEAD = 0.25;
/** The last picture of a clip lies somewhere in these: its sound may go on for longer. */
const LAST_SECONDS = 3;

/** Runs filters on a clock of their own that is ahead by so many seconds. */
const ahead = (seconds: number, filters: string): string[] => {
  if (!filters) return [];
  const by = `round(${seconds}/TB)`;
  return seconds ? [`setpts=PTS+${by}`, filters, `setpts=PTS-${by}`] : [filters];
};

/** Runs filters on what can be seen through in places: most of them know nothing of that, and would fill it. */
const seeThrough = (filters: readonly string[], tag: string): string[] => {
  if (!filters.length) return [];
  const [colours, places, holes, graded] = ['aC', 'aP', 'aH', 'aG'].map((label) => `[${label}${tag}]`);
  return [`split=2${colours}${places};${places}format=yuva444p,alphaextract${holes};${colours}${filters.join()}${graded};${graded}${holes}alphamerge`];
};

type Shown = { input: string[]; filters: string[] };

/**
 * One source from one of its frames on, for ever: what is too short holds its last frame. `fit` gives it its size,
 * `place` what lies around it, which no grade changes, and `format` its colours; a still is worked on once and then
 * repeated.
 */
function show(
  source: Source,
  from: number,
  { fps, width }: Screen,
  tag: string,
  { fit, place = [], format, fadeTo }: { fit: string; place?: string[]; format: string; fadeTo: string },
): Shown {
  const filters = gradeFilters(source.grade, width, tag);
  const grade = format.startsWith('yuva') ? { still: seeThrough(filters.still, `${tag}s`), moving: seeThrough(filters.moving, `${tag}m`) } : filters;
  // Grain is new in every frame, so that what lies around the picture has to wait for it.
  const [placedOnce, placedAnew] = grade.moving.length ? [[], place] : [place, []];
  const { isSilentlyHd, isHdr, kind } = source;
  const drawn = [...natural({ isSilentlyHd, isHdr: isHdr && kind !== 'still' }, fit), ...grade.still, ...placedOnce, `${TO_FILM},format=${format}`];
  const { duration, before } = source.whole ?? { duration: source.duration, before: 0 };
  const fades = opacityFilter(source.opacityKeyframes, duration, fps, fadeTo);
  const ending = [...grade.moving, ...placedAnew, ...ahead(before + from / fps, fades)];
  const holding = 'tpad=stop=-1:stop_mode=clone';
  const start = source.trimStart + (from / fps) * source.speed;
  const hold = (input: readonly string[], past: number): Shown => ({
    input: [...input, '-i', source.input],
    filters: [`fps=${fps}`, ...drawn, holding, `trim=start=${round3(past)}`, 'setpts=PTS-STARTPTS', ...ending],
  });
  if (source.kind === 'unsought') return hold([], start);
  if (source.kind === 'clip' && start > source.length - 1 / fps) return hold(['-sseof', `-${LAST_SECONDS}`], LAST_SECONDS + 1);
  if (source.kind === 'clip') {
    const lead = Math.min(LEAD, start);
    const clock = `setpts=(PTS-${round3(lead)}/TB)/${source.speed},fps=${fps}:start_time=0`;
    return {
      input: [...(start > lead ? ['-ss', String(round3(start - lead))] : []), '-i', source.input],
      filters: [clock, ...drawn, holding, ...ending],
    };
  }
  const repeated = ['loop=-1:1', 'settb=AVTB', `setpts=round(N/${fps}/TB)`, `fps=${fps}`];
  return {
    input: [...(source.kind === 'freeze' ? ['-ss', String(source.trimStart)] : []), '-i', source.input],
    filters: ['trim=end_frame=1', ...drawn, ...repeated, ...ending],
  };
}

function showWhole(source: Source, from: number, screen: Screen, tag: string): Shown {
  const { width, height, fps } = screen;
  if (source.kind === 'black') {
    const input = ['-f', 'lavfi', '-i', `color=c=black:s=${width}x${height}:r=${fps}`];
    return { input, filters: [`${TO_FILM},format=yuv420p`] };
  }
  return show(source, from, screen, tag, {
    fit: `scale=${width}:${height}:force_original_aspect_ratio=decrease:force_divisible_by=2`,
    place: [`pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2:color=black`],
    format: 'yuv420p',
    fadeTo: 'c=black',
  });
}

/** An even number: half the points of a film carry no colour of their own. */
export const overlayWidth = ({ scale }: Overlay, { width }: Screen): number => Math.max(2, 2 * Math.round((width * scale) / 2));

function showOverlay(overlay: Overlay, from: number, screen: Screen, tag: string): Shown {
  const alpha = round3(overlayBaseAlpha(overlay.opacityKeyframes));
  const fit = `scale=${overlayWidth(overlay, screen)}:-1`;
  const shown = show(overlay, from, screen, tag, { fit, format: 'yuva420p', fadeTo: 'alpha=1' });
  return { ...shown, filters: [...shown.filters, ...(alpha < 1 ? [`colorchannelmixer=aa=${alpha}`] : [])] };
}

export type Burn = { file: string; style: string };

/** The arguments that render one part of the film, as long to the frame as planned. */
export function pieceArgs(
  piece: Piece,
  { screen, joining, overlays, burn, threads, output }: {
    screen: Screen;
    joining: Joining;
    /** Those seen in this part, the lowest first. */
    overlays: readonly Overlay[];
    burn: Burn | null;
    threads: number;
    output: string;
  },
): string[] {
  const { fps } = screen;
  const inputs: string[][] = [];
  const graph: string[] = [];
  const add = ({ input, filters }: Shown, label: string): string => {
    graph.push(`[${inputs.push(input) - 1}:v]${filters.join(',')}[${label}]`);
    return `[${label}]`;
  };

  const [first, second] = piece.shown;
  if (!first) throw new Error('A part of the film shows nothing.');
  let picture: string;
  if (second) {
    // Blended from where the two begin to share the screen, also when this part begins later.
    const labels = piece.shown.map(({ source, from }, i) => {
      const { input, filters } = showWhole(source, from - second.from, screen, `p${i}`);
      // Beside one that never ends, a source without any picture would be waited for. The blend looks a little ahead.
      return add({ input, filters: [...filters, `fps=${fps}`, `trim=end_frame=${joining.frames + 2}`, 'settb=AVTB'] }, `p${i}`);
    });
    const type = joining.type === 'dipblack' ? 'fadeblack' : 'fade';
    graph.push(`${labels.join('')}xfade=transition=${type}:duration=${joining.frames / fps}:offset=0[x]`);
    graph.push(`[x]trim=start_frame=${second.from},setpts=PTS-STARTPTS[base]`);
    picture = '[base]';
  } else {
    picture = add(showWhole(first.source, first.from, screen, 'p'), 'base');
  }

  overlays.forEach((overlay, i) => {
    const start = Math.max(overlay.at, piece.at);
    const end = Math.min(overlay.at + overlay.frames, piece.at + piece.frames);
    const shown = showOverlay(overlay, start - overlay.at, screen, `o${i}`);
    const placed = [`trim=end_frame=${end - start}`, `setpts=PTS+round(${(start - piece.at) / fps}/TB)`];
    const label = add({ ...shown, filters: [...shown.filters, ...placed] }, `o${i}`);
    const place = `x='main_w*${round3(overlay.x)}-overlay_w/2':y='main_h*${round3(overlay.y)}-overlay_h/2'`;
    graph.push(`${picture}${label}overlay=${place}:eof_action=pass[v${i}]`);
    picture = `[v${i}]`;
  });

  const words = burn ? ahead(piece.at / fps, `subtitles=${burn.file}:force_style='${burn.style}'`) : [];
  graph.push(`${picture}${[...words, `fps=${fps}`, 'format=yuv420p', FILM_COLOURS].join(',')}[film]`);
  const each = ['-threads', String(threads)];
  return [
    '-y', '-filter_complex_threads', String(threads), ...inputs.flatMap((input) => [...each, ...input]),
    '-filter_complex', graph.join(';'), '-map', '[film]', '-frames:v', String(piece.frames), ...V_ENC, ...each,
    ...COLOUR_FLAGS, '-video_track_timescale', String(Math.round(fps * 1000)), output,
  ];
}

/**
 * Without a header of its own a subtitle file is drawn on a screen 288 lines high, so these sizes are shares of the
 * film's height.
 */
export const subtitleForceStyle = (): string => 'Fontname=Helvetica,Alignment=2,FontSize=8,Outline=1,Shadow=0,MarginV=20';
