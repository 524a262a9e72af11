import { isAbsolutePath } from '../../core/fileNames.ts';
import { isId, safeId } from '../../core/ids.ts';
import { USUAL_SECONDS } from '../../core/lengths.ts';
import {
  clampNumber, cutText, isDict, isSafeRelPath, nonEmptyTexts, oneLine, readNumber, textOrEmpty, type Dict,
} from '../../core/values.ts';
import { moveInNotes, splitCamera } from '../../core/cameraVocab.ts';
import type { ImageVersion, Shot, VideoVersion, VoiceLine } from '../records.ts';
import { clampGrade } from './grade.ts';
import {
  flagIfAny, numberIfAny, repair, text, textIfAny, texts, trueOrAbsent, word, words, type Rule, type Rules,
} from './rules.ts';
import { SHOT_LIMITS } from './shotLimits.ts';

const lineOrAbsent =
  (limit: number): Rule<string | undefined> =>
  (value) =>
    oneLine(value, limit) || undefined;

/** Media stay where the user has them. A film may come from another system, whose paths are kept as well. */
export const namesFile = (path: string): boolean => isSafeRelPath(path) || isAbsolutePath(path);

/** Entries of a history that name a file; an empty history starts with what the shot shows now. */
function history<Version extends { path: string }>(value: unknown, shown: Version | false): Version[] {
  const kept = (Array.isArray(value) ? value : []).filter(
    (entry: unknown): entry is Version => isDict(entry) && typeof entry.path === 'string' && namesFile(entry.path),
  );
  return kept.length === 0 && shown ? [shown] : kept;
}

const stills: Rule<ImageVersion[]> = (value, shot) => {
  const path = textOrEmpty(shot.src);
  return history(value, namesFile(path) && { path, ts: 0, kind: 'gen', model: text()(shot.model, shot) });
};

const clips: Rule<VideoVersion[]> = (value, shot) => {
  const path = textOrEmpty(shot.video);
  return history(value, path !== '' && { path, ts: 0, model: text()(shot.videoModel, shot) });
};

function referenceNotes(value: unknown, shot: Dict): Record<string, string> | undefined {
  if (!isDict(value)) return undefined;
  const references = shot.references as string[];
  const notes = Object.entries(value)
    .filter(([path, note]) => references.includes(path) && typeof note === 'string')
    .map(([path, note]) => [path, cutText(note, SHOT_LIMITS.refNote)] as const)
    .filter(([, note]) => note);
  return notes.length > 0 ? Object.fromEntries(notes) : undefined;
}

/** Older imports wrote the camera move only as a line of the notes. */
const cameraMove: Rule<string | undefined> = (value, shot) =>
  lineOrAbsent(SHOT_LIMITS.cameraMove)(textOrEmpty(value) || moveInNotes(textOrEmpty(shot.notes)), shot);

const isSpokenLine = (entry: unknown): entry is Dict =>
  isDict(entry) && textOrEmpty(entry.line).trim() !== '' && (entry.speaker == null || typeof entry.speaker === 'string');

/** A dialogue counts whole or not at all. */
function dialogue(value: unknown): VoiceLine[] | undefined {
  if (!Array.isArray(value) || value.length < 2 || value.length > 12 || !value.every(isSpokenLine)) return undefined;
  return value.map(({ speaker, line }) => ({
    speaker: textOrEmpty(speaker).slice(0, 80),
    line: textOrEmpty(line).slice(0, 2000),
  }));
}

function sceneNumber(value: unknown): number | undefined {
  const number = readNumber(value);
  return number > 0 ? number : undefined;
}

/** Histories come after the picture they start with, notes after the references they belong to. */
const SHOT: Rules<Shot> = {
  id: safeId,
  // Whoever names a shot by its code writes no spaces around it.
  code: (value, shot) => text()(value, shot).trim(),
  type: word('main'),
  num: textIfAny,
  status: word('wip'),
  insertAfter: textIfAny,
  sceneNum: sceneNumber,
  angle: textIfAny,
  beatId: textIfAny,

  title: lineOrAbsent(SHOT_LIMITS.title),
  desc: text(),
  story: (value) => cutText(words(value).replaceAll('\r', ''), SHOT_LIMITS.story) || undefined,
  cine: (value) => cutText(value) || undefined,
  motionPrompt: textIfAny,
  notes: text(),

  // The size field of older files may hold the viewpoint, so the viewpoint is read first.
  view: (value, { cameraType }) =>
    splitCamera(cameraType, value).view || (textOrEmpty(value).trim() ? textOrEmpty(value) : undefined),
  cameraType: (value, { view }) => {
    const split = splitCamera(value, view);
    return split.size || (split.view ? '' : words(value));
  },
  vantage: lineOrAbsent(SHOT_LIMITS.vantage),
  cameraMove,
  blocking: lineOrAbsent(SHOT_LIMITS.blocking),

  duration: (value) => clampNumber(value, SHOT_LIMITS.seconds.shortest, SHOT_LIMITS.seconds.longest, USUAL_SECONDS),
  lockDur: flagIfAny,

  characters: texts,
  castLocked: (value) => (value === true ? true : undefined),
  locationId: (value) => (isId(value) ? value : undefined),
  references: nonEmptyTexts,
  refNotes: referenceNotes,
  compositionLock: trueOrAbsent,

  src: text(),
  srcLast: text(),
  model: text(),
  versions: stills,
  compBg: text(),
  video: text(),
  videoModel: textIfAny,
  videoVersions: clips,
  videoPoster: textIfAny,
  muteClipAudio: flagIfAny,
  audio: text(),

  vo: textOrEmpty,
  voSpeaker: textOrEmpty,
  voLines: dialogue,
  voAudio: textOrEmpty,
  voAudioFor: textOrEmpty,

  grade: clampGrade,
  lastGenCost: numberIfAny,
  lastVideoCost: numberIfAny,
  totalGenCost: numberIfAny,
};

export const repairShot = (shot: Dict): Shot => repair(shot, SHOT);
