import { subtitleText } from '../../film/subtitleText.ts';
import type { Cue } from './cues.ts';

const padded = (value: number, digits = 2): string => String(value).padStart(digits, '0');

export function secToSrtTime(seconds: number): string {
  const ms = seconds > 0 ? Math.round(seconds * 1000) : 0;
  const whole = Math.floor(ms / 1000);
  const clock = [whole / 3600, (whole / 60) % 60, whole % 60].map((part) => padded(Math.floor(part)));
  return `${clock.join(':')},${padded(ms % 1000, 3)}`;
}

/** Subtitles as every player reads them. */
export const cuesToSrt = (cues: readonly Cue[], { speaker: isNamed = true }: { speaker?: boolean } = {}): string =>
  cues
    .map((cue, index) => `${index + 1}\n${secToSrtTime(cue.start)} --> ${secToSrtTime(cue.end)}\n${isNamed ? subtitleText(cue) : cue.text}\n`)
    .join('\n');

/** For subtitles that become part of the picture: there, braces hold commands. */
export const escapeForLibass = (text: string): string => text.replace(/[{}]/g, '\\$&');
