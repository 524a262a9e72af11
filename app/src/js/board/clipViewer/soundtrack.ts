import { letGo } from '../../common/playing.ts';

const FOLLOWS_ON = ['play', 'pause', 'ended', 'seeked', 'timeupdate', 'ratechange'];
const DRIFT_SECONDS = 0.25;
/** How loud everything else is while the voice speaks. */
const BEHIND_VOICE = 0.3;

const isPlaying = ({ paused, ended }: HTMLMediaElement): boolean => !paused && !ended;

function keepInStep(track: HTMLAudioElement, video: HTMLVideoElement): void {
  const { currentTime, playbackRate } = video;
  track.playbackRate = playbackRate;
  if (currentTime >= track.duration) return track.pause();
  if (Math.abs(track.currentTime - currentTime) > DRIFT_SECONDS) track.currentTime = currentTime;
  if (!isPlaying(video)) track.pause();
  // Before anybody has touched the page, it may not play; the next event tries again.
  else if (track.paused) track.play().catch(() => undefined);
}

/**
 * Plays the sounds of a shot in step with its clip, until the answer is called. The first is the voice, which
 * the clip and the other sounds make room for.
 */
export function playAlong(video: HTMLVideoElement, addresses: readonly string[]): () => void {
  const tracks = addresses.map((address) => new Audio(address));
  const [voice, ...others] = tracks;
  if (!voice) return () => undefined;
  let isSpeaking = false;

  function follow(): void {
    for (const track of tracks) keepInStep(track, video);
    if (isPlaying(voice!) === isSpeaking) return;
    isSpeaking = !isSpeaking;
    // Relative to what the user has chosen.
    for (const media of [video, ...others]) {
      media.volume = Math.min(1, isSpeaking ? media.volume * BEHIND_VOICE : media.volume / BEHIND_VOICE);
    }
  }

  const watch = new AbortController();
  for (const event of FOLLOWS_ON) video.addEventListener(event, follow, { signal: watch.signal });
  follow();
  return () => {
    watch.abort();
    tracks.forEach(letGo);
  };
}
