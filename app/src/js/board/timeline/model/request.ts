import { isOwnSoundHeard } from '../../../../../film/speech/ownSound.ts';
import type { FrameSize } from '../../../../../film/shape.ts';
import type { Grade, Shot } from '../../../../../project/records.ts';
import type { SubtitleChoice, TimelineExportRequest, TimelineOverlayItem } from '../../../../../render/types.ts';
import { baseOf, endOf, FPS, inTime, isRemapped, lastEnd, overlaysOf, soundWithLength, type Clip, type Edit, type Sound } from './clips.ts';
import { spokenCues } from './cues.ts';
import { isSpoken } from './mainTrack.ts';
import { isLineLaid, voicesOver, type Shots } from './voices.ts';

/** What the renderer is told. The preview plays the same, so that it shows what the film will be. */

/** A lane of the desk: a video track by its number, or one for sounds. */
export type Lane = `v${number}` | 'clip' | 'a0' | 'a1' | 'sub';
type Soloed = ReadonlySet<Lane>;

const isPicture = (lane: Lane): boolean => lane.startsWith('v');

/** Whether a lane is part of the film. Soloed tracks silence only their like, or a film would lose its picture. */
export const isOn = (lane: Lane, soloed: Soloed): boolean =>
  soloed.has(lane) || ![...soloed].some((other) => isPicture(other) === isPicture(lane));

export type Output = {
  shots: Shots;
  colorGrade: Grade | null;
  frame: FrameSize;
  soloed: Soloed;
  loudnorm: boolean;
  subtitles: SubtitleChoice | null;
};

/** A time on the clock that leaves out the gaps of the main track. */
function withoutGaps(base: readonly Clip[], time: number): number {
  let end = 0;
  let gaps = 0;
  for (const clip of base) {
    if (clip.startTime > end) gaps += Math.max(0, Math.min(time, clip.startTime) - end);
    end = Math.max(end, endOf(clip));
  }
  return time - gaps;
}

function trimOf({ io }: Edit, base: readonly Clip[]): TimelineExportRequest['trim'] {
  if (!io) return null;
  const [from, to] = [io.in ?? undefined, io.out ?? undefined];
  return {
    ...(from !== undefined && { start: withoutGaps(base, from), absStart: from }),
    ...(to !== undefined && { end: withoutGaps(base, to), absEnd: to }),
  };
}

/** Seconds by which files outlast their music. */
const PADDING = 0.1;

/** Music that ends with the last picture: a moment more would be a black frame, and leave no place for dissolves. */
function endedWith(end: number, sound: Sound): Sound {
  const over = endOf(sound) - end;
  return over > 0 && over < PADDING && !isSpoken(sound) ? soundWithLength(sound, sound.duration - over) : sound;
}

export function exportRequest(edit: Edit, { shots, colorGrade, frame: [width, height], soloed, loudnorm, subtitles }: Output): TimelineExportRequest {
  const isClipHeard = isOn('clip', soloed);
  const base = baseOf(edit);
  const audioTracks = inTime(edit.audioTracks).filter(({ aTrack }) => isOn(aTrack ? 'a1' : 'a0', soloed));
  const heard = audioTracks.filter(({ src }) => src);
  const pictureOf = (clip: Clip, shot: Shot): Omit<TimelineOverlayItem, 'track'> => ({
    id: shot.id, video: shot.video, src: shot.src, startTime: clip.startTime, duration: clip.duration, trimStart: clip.clipIn, speed: clip.speed,
    remapKeyframes: isRemapped(clip) ? clip.remapKeyframes : [],
    opacityKeyframes: clip.opacityKeyframes,
    grade: shot.grade ?? null,
    muteClipAudio: !isClipHeard || !isOwnSoundHeard(shot, () => isLineLaid(heard, clip, shot)),
  });
  const seen = <Item>(clips: readonly Clip[], make: (clip: Clip, shot: Shot) => Item): Item[] =>
    clips.flatMap((clip) => {
      const shot = shots.get(clip.shotId);
      return shot && isOn(`v${clip.track}`, soloed) ? [make(clip, shot)] : [];
    });
  /** The sound that is attached to a shot runs on with its clips, at its own speed. */
  const attached = seen(edit.clips.filter(({ shotId }) => isClipHeard && shots.get(shotId)?.audio), (clip, { audio: src }) => {
    const { startTime, duration, clipIn, speed } = clip;
    return { src, startTime, duration, inOffset: clipIn / speed, bed: voicesOver(heard, clip).length > 0 };
  });
  return {
    videoItems: seen(base, (clip, shot) => ({ ...pictureOf(clip, shot), id: shot.id, vo: shot.vo, voSpeaker: shot.voSpeaker })),
    overlayItems: seen(inTime(overlaysOf(edit)), (clip, shot) => {
      const { track, scale, x, y } = clip;
      return { ...pictureOf(clip, shot), track, scale, x, y };
    }),
    audioItems: [
      ...heard.map((one) => {
        const sound = endedWith(lastEnd(edit.clips), one);
        const { src, startTime, inOffset, duration, gain, volumeKeyframes } = sound;
        return { src, startTime, inOffset, duration, gain, volumeKeyframes, isMusic: !isSpoken(sound) };
      }),
      ...attached,
    ],
    width,
    height,
    fps: FPS,
    colorGrade,
    transition: edit.transition ?? null,
    loudnorm,
    subtitles,
    written: edit.subtitles,
    cues: subtitles ? spokenCues({ audioTracks }, shots) : [],
    trim: trimOf(edit, base),
  };
}
