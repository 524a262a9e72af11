/*
 * Turns the name of a field and its text into a function from edit to edit, which the caller
 * applies as one step. Numbers are read first and unreadable ones give back the same edit, while
 * spoken lines and subtitle texts skip that reading. Start, length and track are typed as absolute
 * values, but moving and trimming want differences, so what the item had when the setter was
 * called is subtracted.
 */
import { uid } from '../../../../../core/ids.ts';
import type { SubtitleCue } from '../../../../../project/records.ts';
import { changeClips, changeCues, changeSounds, move, trim, withPieces } from '../model/changes.ts';
import { withLength, withSpeed, type Clip, type Edit, type Sound } from '../model/clips.ts';
import { followVoices } from '../model/cues.ts';
import { withFade } from '../model/fades.ts';
import { sayingInstead, type Shots } from '../model/voices.ts';

/** What a text typed into one of the fields makes of the edit; what can't be read leaves it as it is. */

/** An emptied field is no number either: no clip is to shrink to a single frame. */
const numberIn = (text: string): number => parseFloat(text.replace(',', '.').replace(/[^\d.+-]/g, ''));

export function setClip(clip: Clip, name: string, text: string): (edit: Edit) => Edit {
  const value = numberIn(text);
  const ids = new Set([clip.id]);
  if (Number.isNaN(value)) return (edit) => edit;
  // Choosing track 3 for a clip on track 1 gives up 2, with no shift in time.
  if (name === 'track') return (edit) => move(edit, { ids, by: 0, up: value - clip.track, leftId: uid() });
  // Percent become a share within bounds: a size of 250 gives 2.5, and 400 is held at 3.
  const share = (low: number, high: number): number => Math.min(high, Math.max(low, value / 100));
  const changes: Readonly<Record<string, (one: Clip) => Clip>> = {
    length: (one) => withLength(one, value),
    speed: (one) => withSpeed(one, value),
    scale: (one) => ({ ...one, scale: share(0.05, 3) }),
    x: (one) => ({ ...one, x: share(0, 1) }),
    y: (one) => ({ ...one, y: share(0, 1) }),
    in: (one) => ({ ...one, opacityKeyframes: withFade(one.opacityKeyframes, one.duration, 'in', value) }),
    out: (one) => ({ ...one, opacityKeyframes: withFade(one.opacityKeyframes, one.duration, 'out', value) }),
  };
  // A name without an entry leaves the clip as it is.
  return (edit) => changeClips(edit, ids, changes[name] ?? ((one) => one));
}

export function setSound(sound: Sound, name: string, text: string, shots: Shots): (edit: Edit) => Edit {
  const ids = new Set([sound.id]);
  // Has to come before the number is read, or a line without digits would be turned away. The
  // subtitles follow the voices in the same step.
  if (name === 'line') return (edit) => followVoices(edit, changeSounds(edit, ids, (one) => sayingInstead(one, text, shots)), shots, uid);
  const value = numberIn(text);
  if (Number.isNaN(value)) return (edit) => edit;
  if (name === 'start') return (edit) => move(edit, { ids, by: value - sound.startTime });
  if (name === 'length') return (edit) => trim(edit, sound.id, 'end', value - sound.duration);
  // Goes to the pieces that withPieces adds as well, unlike the fades. 500 % is held at 4, a
  // negative number at 0.
  if (name === 'gain') return (edit) => changeSounds(edit, withPieces(edit, ids), (one) => ({ ...one, gain: Math.min(4, Math.max(0, value / 100)) }));
  // Whatever name is left counts as the fade out, so a new field needs its own branch above.
  const side = name === 'in' ? 'in' : 'out';
  return (edit) => changeSounds(edit, ids, (one) => ({ ...one, volumeKeyframes: withFade(one.volumeKeyframes, one.duration, side, value) }));
}

export function setCue({ id, start, end }: SubtitleCue, name: string, text: string): (edit: Edit) => Edit {
  const ids = new Set([id]);
  // Text typed by hand drops the soundId, so the subtitle no longer names a sound. Line breaks and
  // runs of spaces become one space.
  if (name === 'text' || name === 'speaker') return (edit) => changeCues(edit, ids, ({ soundId: _, ...one }) => ({ ...one, [name]: text.replace(/\s+/g, ' ').trim() }));
  const value = numberIn(text);
  if (Number.isNaN(value)) return (edit) => edit;
  return name === 'start' ? (edit) => move(edit, { ids, by: value - start }) : (edit) => trim(edit, id, 'end', value - (end - start));
}
