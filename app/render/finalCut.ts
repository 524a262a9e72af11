import { applyCutTemplate, DEFAULT_KEY } from '../film/cutting/cutTemplates.ts';
import { USUAL_SECONDS } from '../core/lengths.ts';
import { isOwnSoundHeard } from '../film/speech/ownSound.ts';
import type { Grade, Keyframe } from '../project/records.ts';
import type { Probed } from './ffmpeg/probes.ts';
import { type Joining, layOut, type Picture, type Placed } from './film/layout.ts';
import type { Screen } from './film/pictures.ts';
import { renderFilm } from './film/renderFilm.ts';
import type { Sound } from './film/sound.ts';
import type { Trouble } from './film/types.ts';
import { fileThere, type FilmWork, SMALLEST_SOUND, troubleNotices } from './filmWork.ts';
import { crossing, joiningOfCut } from './joins.ts';
import { buildCues, cueItems } from './subtitles/cues.ts';
import { prepareSubtitles } from './subtitleStage.ts';
import type { CutRequestItem, FinalCutRequest, SubtitleSummary } from './types.ts';

/** A shot as it is rendered. */
export type CutShot = {
  id: string;
  kind: 'clip' | 'still';
  input: string;
  /** Shown when the clip can't be. */
  still: string;
  duration: number;
  lockDur: boolean;
  audioPath: string;
  voAudioPath: string;
  /** What FFmpeg says of the clip. */
  clip: Probed | null;
  muteClipAudio: boolean;
  vo: string;
  voSpeaker: string;
  beatId: string;
  grade: Grade | null;
  voSec?: number;
  clipSec?: number;
};

/** Shots of a page as they lie on disk; none for one that has neither a clip nor a still there. */
export function readShots(
  items: readonly CutRequestItem[],
  { useVoices, colorGrade }: { useVoices: boolean; colorGrade: unknown },
  { project, grades, probe }: FilmWork,
): Promise<(CutShot | null)[]> {
  const there = (path?: string, smallest?: number): Promise<string> => fileThere(project, path, smallest);
  return Promise.all(
    items.map(async (item) => {
      const [video, still] = await Promise.all([there(item.video), there(item.src)]);
      if (!video && !still) return null;
      const voAudioPath = useVoices ? await there(item.voAudio, SMALLEST_SOUND) : '';
      const voSec = voAudioPath ? (await probe(voAudioPath)).dur : 0;
      const clip = video ? await probe(video) : null;
      return {
        id: item.id,
        kind: video ? ('clip' as const) : ('still' as const),
        input: video || still,
        still,
        duration: item.duration && item.duration > 0 ? item.duration : USUAL_SECONDS,
        lockDur: Boolean(item.lockDur),
        audioPath: await there(item.audio),
        voAudioPath,
        clip,
        muteClipAudio: !isOwnSoundHeard(item, () => voAudioPath !== ''),
        vo: item.vo ?? '',
        voSpeaker: item.voSpeaker ?? '',
        beatId: item.beatId ?? '',
        grade: await grades.bakeGrade(colorGrade, item.grade),
        ...(voSec > 0 && { voSec }),
        ...(clip && { clipSec: clip.shown }),
      };
    }),
  );
}

/** What the board names and the disk no longer has. */
export const missingOf = (items: readonly CutRequestItem[], read: readonly (CutShot | null)[], useVoices: boolean): Trouble[] =>
  items.flatMap(({ id: shotId, video, src, audio, voAudio }, i): Trouble[] => {
    const shot = read[i];
    if (!shot) return [{ shotId, input: video || src || '', what: 'gone' }];
    return [
      ...(video && shot.kind === 'still' ? [{ shotId, input: video, what: 'still' as const }] : []),
      ...(audio && !shot.audioPath ? [{ shotId, input: audio, what: 'sound' as const }] : []),
      ...(useVoices && voAudio && !shot.voAudioPath ? [{ shotId, input: voAudio, what: 'sound' as const }] : []),
    ];
  });

/** A voice is heard above everything else, and a sound that was added above the clip's own. */
function soundsOf(shot: CutShot, { at, frames }: Placed, fps: number, volumeKeyframes: Keyframe[]): Sound[] {
  const own = shot.clip?.hasAudio && !shot.muteClipAudio ? shot.input : '';
  const inputs = [shot.voAudioPath, shot.audioPath, own].filter((input) => input !== '');
  const common = { shotId: shot.id, startTime: at / fps, duration: frames / fps, inOffset: 0, gain: 1, speed: 1, volumeKeyframes };
  return inputs.map((input, i) => ({ ...common, input, bed: i > 0 }));
}

export type CutJob = Pick<FinalCutRequest, 'cutTemplate' | 'loudnorm' | 'hardCuts' | 'subtitles'> & { shots: CutShot[]; screen: Screen };

export type CutResult = {
  /** Where the film is. */
  outPath: string;
  seconds: number;
  transition: Joining['type'];
  transitionDowngraded: boolean;
  subtitles: SubtitleSummary | null;
  notices: string[];
};

/** Renders shots in the order given, cut by a template. */
export async function renderCut(job: CutJob, work: FilmWork): Promise<CutResult> {
  const { screen } = job;
  const { fps } = screen;
  const { items, transition, audio } = applyCutTemplate(job.shots, job.cutTemplate || DEFAULT_KEY);
  const pictures = items.map((shot): Picture => ({
    shotId: shot.id, kind: shot.kind, input: shot.input, still: shot.still, grade: shot.grade, duration: shot.duration,
    length: shot.clip?.shown || Infinity, isSilentlyHd: shot.clip?.isSilentlyHd ?? false, isHdr: shot.clip?.isHdr, trimStart: 0, speed: 1, opacityKeyframes: [],
  }));

  const isSpoken = items.some(({ voAudioPath }) => voAudioPath);
  const { isDowngraded: transitionDowngraded, ...joining } = joiningOfCut({ items, transition }, job.hardCuts || isSpoken, fps);
  const shared = joining.frames;
  if (transitionDowngraded) work.onProgress({ phase: 'transition', note: 'too-many-shots-hardcut' });

  const placed = layOut(pictures, fps, shared);
  const sounds = items.flatMap((shot, i) => {
    const keys = crossing(i, items.length, placed[i]!.frames / fps, shared / fps);
    return soundsOf(shot, placed[i]!, fps, keys);
  });
  const cues = buildCues(
    cueItems(items, work.stored ?? undefined).map((item, i) => ({ ...item, duration: placed[i]!.frames / fps })),
    { overlap: shared / fps },
  );
  const subtitles = await prepareSubtitles(job.subtitles, cues, work, { range: null, softOriginal: false });

  const film = {
    screen, pictures, joining, sounds, overlays: [], range: null,
    normalize: job.loudnorm ?? audio.normalize, burn: subtitles.burn, tracks: subtitles.tracks,
  };
  const { path: outPath, seconds, tracks, troubles } = await renderFilm(film, work.outPath, work);
  const summary = await subtitles.deliver(outPath, tracks);
  work.onProgress({ phase: 'done', pct: 100 });
  const notices = [...troubleNotices(troubles, work.stored), ...work.grades.notices(), ...subtitles.notices];
  return { outPath, seconds, transition: joining.type, transitionDowngraded, subtitles: summary, notices };
}
