import { wordsIn } from '../../edits/reading.ts';
import { CUT_TEMPLATES } from '../../film/cutting/cutTemplates.ts';
import { exportFilm } from '../../render/exportFilm.ts';
import { isSameFolder, openFilm } from '../../session.ts';
import { assetsChanged } from './changing.ts';
import type { FreeTool, FreeTools } from './tool.ts';

const labelOf = (key: string): string => (Object.hasOwn(CUT_TEMPLATES, key) ? CUT_TEMPLATES[key as keyof typeof CUT_TEMPLATES].label : key);

/** The finished film, or a part of it. It goes on to its end when the assistant is stopped: it costs nothing. */
const exportTheFilm: FreeTool = async (input, { ctx: { folder, selectedShotIds }, emit }, studio) => {
  const open = openFilm(studio.session);
  if (!folder || !open.ok || !isSameFolder(open.film.folder, folder)) return { error: 'No project is open. Ask the user to open a project first.' };
  const resolution = wordsIn(input, 'resolution');
  const hasSubtitles = input.subtitles !== false && !['false', 'off', 'none'].includes(wordsIn(input, 'subtitles').toLowerCase());
  const { shots, scope: within, act } = input;
  const wish = { shots, scope: within, act, selection: selectedShotIds, resolution, hasSubtitles, cutTemplate: wordsIn(input, 'cutTemplate') };
  const done = await exportFilm(studio, open.film, wish, (progress) => {
    if ('shots' in progress) return emit({ type: 'agent-progress', note: `Assembling ${progress.shots} shots…` });
    const { phase, pct } = progress;
    return emit({ type: 'agent-progress', note: `Cut: ${phase}${pct ? ` (${Math.round(pct)}%)` : ''}` });
  });
  if (done.error !== undefined) return { error: done.error };
  emit(assetsChanged('export'));

  const { outPath, scope, cut, width, height, missing, notices, subtitles, stats: { segments, clips, stills, voices, seconds, transition, transitionDowngraded } } = done;
  const isBurned = Boolean(subtitles?.burned);
  const joins = transition === 'cut' ? 'hard cuts' : transition;
  const isSpoken = transition === 'cut' && !transitionDowngraded && voices > 0 && Object.hasOwn(CUT_TEMPLATES, cut);
  const spokenCuts = isSpoken && CUT_TEMPLATES[cut as keyof typeof CUT_TEMPLATES].transition !== 'cut' ? ' in place of its dissolves, so that no line fades in' : '';
  const downgraded = transitionDowngraded ? ' — the genre asks for dissolves, but a cut this long is joined with hard cuts' : '';
  const spoken = isBurned ? ', burned-in subtitles' : hasSubtitles ? ' (no subtitle text found)' : '';
  return {
    ok: true,
    outPath,
    stats: { shots: segments, voiceOvers: voices, subtitles: isBurned, resolution: `${width}x${height}`, seconds, scope, cutTemplate: cut, transition },
    ...(missing.length && { missingShots: missing }),
    ...(notices.length && { notices }),
    note:
      `Exported ${scope} → ${outPath}. ${segments} shots${clips && stills ? ` (${stills} of them without a clip, seen as a still)` : ''}, cut as ${labelOf(cut)} (${joins}${downgraded}${spokenCuts}), ${voices} voice-over line(s)${spoken}, ` +
      `~${Math.round(seconds)}s at ${width}x${height}.`,
  };
};

export const exportTools = { export_film: exportTheFilm } satisfies Partial<FreeTools>;
