import { hundredths } from '../../../../core/rounding.ts';
import { cutText, oneLine } from '../../../../core/values.ts';
import { moveWith } from '../../../../core/cameraVocab.ts';
import { dialogueText, spokenIn, typedLine, voDialogueOf } from '../../../../film/speech/dialogue.ts';
import { cameraChosen, castChosen, recast, shotTypeOf } from '../../../../film/shots/shotChoices.ts';
import { recordingWith } from '../../../../film/speech/recordings.ts';
import { newShot } from '../../../../project/newShot.ts';
import { secondsFrom, SHOT_LIMITS } from '../../../../project/normalForm/shotLimits.ts';
import type { Character, Shot } from '../../../../project/records.ts';
import type { ChosenMedia } from '../chooseMedia.ts';
import { withPicked } from '../pickedMedia.ts';

/** The fields of the editor as they stand on screen. */
export type ShotForm = {
  code: string;
  type: string;
  status: string;
  title: string;
  desc: string;
  /** Where everybody and everything is in the frame; models follow it before the description. */
  blocking: string;
  cameraType: string;
  duration: string;
  lockDur: boolean;
  spoken: { dialogue: string } | { vo: string; voSpeaker: string };
  audio: string;
  notes: string;
  /** The main-line shot an insert plays after; empty as well when the shot is no insert. */
  insertAfter: string;
  src: string;
  model: string;
  /** Ids, and names of those who are not in the film's cast. */
  characters: string[];
};

/** A shot as the editor shows it; one that is still to be made without a shot. */
export function formOf(shot: Shot = newShot()): ShotForm {
  const { code, type, status, title, desc, blocking = '', duration, lockDur, audio, notes, insertAfter, src, model, characters } = shot;
  const rows = voDialogueOf(shot);
  return {
    code, type, status, desc, blocking, audio, notes, src, model, characters,
    title: title ?? '',
    cameraType: shotTypeOf(shot),
    duration: String(hundredths(duration)),
    lockDur: Boolean(lockDur),
    spoken: rows ? { dialogue: dialogueText(rows) } : { vo: shot.vo, voSpeaker: shot.voSpeaker },
    insertAfter: insertAfter ?? '',
  };
}

type Typed = Exclude<keyof ShotForm, 'src'>;
type Cast = readonly Character[];

/** What each field makes of the shot; `undefined` takes a key away. */
const READING: { [Key in Typed]: (value: ShotForm[Key], shot: Shot, opened: ShotForm[Key], cast: Cast) => Partial<Shot> } = {
  code: (code) => ({ code: code.trim() }),
  type: (type) => ({ type }),
  status: (status) => ({ status }),
  title: (title) => ({ title: cutText(title, SHOT_LIMITS.title) || undefined }),
  desc: (desc) => ({ desc: desc.trim() }),
  blocking: (blocking) => ({ blocking: oneLine(blocking, SHOT_LIMITS.blocking) || undefined }),
  cameraType: cameraChosen,
  duration: (duration) => ({ duration: secondsFrom(duration) }),
  lockDur: (lockDur) => ({ lockDur: lockDur || undefined }),
  spoken: (spoken, _shot, _opened, cast) => ('dialogue' in spoken ? spokenIn(spoken.dialogue) : typedLine(spoken, cast)),
  audio: (audio) => ({ audio: audio.trim() }),
  notes: (notes) => ({ notes: notes.trim() }),
  insertAfter: (insertAfter) => ({ insertAfter }),
  model: (model) => ({ model: model.trim() }),
  characters: (chosen, shot, opened) => castChosen(recast(shot.characters, opened, chosen)),
};

const typedFields = Object.keys(READING) as Typed[];

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other);

/** Only what was changed in the form: a picture that arrived in the shot meanwhile stays. */
function typedIn(form: ShotForm, opened: ShotForm, shot: Shot, cast: Cast): Partial<Shot> {
  const read = <Key extends Typed>(name: Key): Partial<Shot> =>
    isSame(form[name], opened[name]) ? {} : READING[name](form[name], shot, opened[name], cast);
  return Object.assign({}, ...typedFields.map(read)) as Partial<Shot>;
}

export function addedShot(form: ShotForm, cast: Cast, picked?: ChosenMedia): Shot {
  const blank = newShot();
  const typed = { ...blank, ...typedIn(form, formOf(blank), blank, cast) };
  const { code, model } = typed;
  const src = form.src.trim() || picked?.src || '';
  return newShot({
    ...typed, code: code || 'NEW SHOT', model: model || '—', src, ...(picked?.video && { video: picked.video, videoPoster: src }),
  });
}

/** What saving the form changes in its shot; `undefined` takes a key away. */
export function editsOf(form: ShotForm, opened: ShotForm, shot: Shot, cast: Cast, picked?: ChosenMedia): Partial<Shot> {
  // Lines that say something else than the shot does would come back with the next dialogue.
  const isOutdated = shot.voLines !== undefined && !voDialogueOf(shot);
  const typed = { ...(isOutdated && { voLines: undefined }), ...typedIn(form, opened, shot, cast) };
  const edits: Partial<Shot> = { ...typed, ...recordingWith(shot, typed), ...moveWith(shot, typed), castLocked: true };
  // An emptied path keeps the still.
  const src = form.src.trim() || picked?.src || opened.src;
  if (!picked && (src === opened.src || src === shot.src)) return edits;
  return { ...withPicked(shot, { src, video: picked?.video ?? '' }), ...edits };
}
