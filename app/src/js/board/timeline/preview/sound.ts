import { byId } from '../../../common/elements.ts';
import { ducking } from '../model/programme.ts';

/** Where all sounds of the preview come together: the clips' own step back behind whatever is said, and a meter shows the sum. */

const ATTACK = 0.02;
const RELEASE = 0.14;
const LOWEST_DB = -48;

/** Voices press what the clips have of their own; music goes straight into the sum. */
export type Bus = 'voices' | 'beds' | 'sum';

type Desk = {
  context: AudioContext;
  voices: GainNode;
  beds: GainNode;
  sum: GainNode;
  heard: AnalyserNode;
  sides: AnalyserNode[];
};

let mixer: Desk | undefined;

/** A page may only make sounds once somebody has used it. */
function build(): Desk {
  const context = new AudioContext({ latencyHint: 'interactive' });
  const analyser = (): AnalyserNode => new AnalyserNode(context, { fftSize: 1024 });
  const bus = (): GainNode => new GainNode(context, { channelCount: 2, channelCountMode: 'explicit' });
  const [voices, beds, sum] = [bus(), bus(), bus()];
  const heard = analyser();
  const split = new ChannelSplitterNode(context, { numberOfOutputs: 2 });
  voices.connect(heard);
  voices.connect(sum);
  beds.connect(sum);
  sum.connect(context.destination);
  sum.connect(split);
  const sides = [analyser(), analyser()];
  sides.forEach((side, channel) => split.connect(side, channel));
  return { context, voices, beds, sum, heard, sides };
}

/** Lets go of the sound card, once no player is left. */
export function closeMixer(): void {
  void mixer?.context.close();
  mixer = undefined;
}

/** Leads the sound of a player through the mixer; the answer sets its volume. */
export function connect(media: HTMLMediaElement, bus: Bus): (volume: number) => void {
  mixer ??= build();
  const { context } = mixer;
  const gain = new GainNode(context, { gain: 0 });
  new MediaElementAudioSourceNode(context, { mediaElement: media }).connect(gain).connect(mixer[bus]);
  return (volume) => {
    if (Math.abs(gain.gain.value - volume) > 0.001) gain.gain.setTargetAtTime(volume, context.currentTime, 0.008);
  };
}

export const wakeMixer = (): void => {
  mixer ??= build();
  // Refused until the user has touched the page, who has just pressed play.
  if (mixer.context.state !== 'running') mixer.context.resume().catch(() => undefined);
};

const samples = new Float32Array(1024);

function read(analyser: AnalyserNode): { loudness: number; peak: number } {
  analyser.getFloatTimeDomainData(samples);
  let sum = 0;
  let peak = 0;
  for (const sample of samples) {
    sum += sample * sample;
    peak = Math.max(peak, Math.abs(sample));
  }
  return { loudness: Math.sqrt(sum / samples.length), peak };
}

/** Called for every frame while the film plays. */
export function mix(): void {
  if (!mixer) return;
  const { context, beds, heard, sides } = mixer;
  const level = ducking(read(heard).loudness);
  beds.gain.setTargetAtTime(level, context.currentTime, level < beds.gain.value ? ATTACK : RELEASE);
  const bars = byId('tl-meter').children;
  sides.forEach((side, channel) => {
    const db = 20 * Math.log10(read(side).peak || 1e-5);
    (bars[channel] as HTMLElement).style.setProperty('--level', String(Math.min(1, Math.max(0, 1 - db / LOWEST_DB))));
  });
}

export function restMeter(): void {
  for (const bar of byId('tl-meter').children as HTMLCollectionOf<HTMLElement>) bar.style.setProperty('--level', '0');
}
