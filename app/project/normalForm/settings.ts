import { asText, cutText, isDict, isSafeRelPath, listOrEmpty, readNumber, textOrEmpty } from '../../core/values.ts';
import type {
  AiSettings, Brief, Budget, ImageSettings, ModelAnchor, Script, ScriptScene, Workspace,
} from '../records.ts';
import {
  flag, flagIfAny, numberIfAny, rebuild, repair, text, textIfAny, texts, trueOrAbsent, type Rule, type Rules,
} from './rules.ts';

const cutTo =
  (limit: number): Rule<string> =>
  (value) =>
    asText(value).slice(0, limit);

const ANCHOR: Rules<ModelAnchor> = {
  key: (value) => cutText(value, 80),
  refKey: (value) => cutText(textOrEmpty(value), 80),
  family: (value) => cutText(textOrEmpty(value), 40),
  at: cutTo(40),
  by: (value) => (value === 'user' || value === 'agent' ? value : 'seed'),
};

const IMAGE: Rules<ImageSettings> = {
  stylePrefix: textIfAny,
  characterContext: textIfAny,
  lookStyle: textIfAny,
  cineDefault: textIfAny,
  useCharacterSheet: flagIfAny,
  // A broken anchor counts as none, never as half of one.
  modelAnchor: (value) => (isDict(value) && textOrEmpty(value.key).trim() ? rebuild(value, ANCHOR) : undefined),
};

const SCENE: Rules<ScriptScene> = {
  n: (value) => numberIfAny(value) ?? 0,
  num: (value) => (value === null ? null : (numberIfAny(value) ?? null)),
  slug: cutTo(200),
  text: cutTo(6000),
};

const SCRIPT: Rules<Script> = {
  file: (value) => (typeof value === 'string' && isSafeRelPath(value) ? value : ''),
  importedAt: cutTo(40),
  scenes: (value) =>
    listOrEmpty(value)
      .slice(0, 500)
      .map((scene) => rebuild(isDict(scene) ? scene : {}, SCENE))
      .filter((scene) => scene.slug || scene.text),
  isAttached: trueOrAbsent,
};

const AI: Rules<AiSettings> = {
  preset: textIfAny,
  model: textIfAny,
  customPrompt: (value) => (value === null ? null : textIfAny(value, {})),
  lang: textIfAny,
  additionalContext: textIfAny,
  detail: textIfAny,
  angleCoverage: textIfAny,
  targetLen: textIfAny,
  image: (value) => (isDict(value) ? repair(value, IMAGE) : undefined),
  video: (value) => (isDict(value) ? value : undefined),
  script: (value) => (isDict(value) ? rebuild(value, SCRIPT) : undefined),
};

export const aiSettings = (value: unknown): AiSettings =>
  isDict(value)
    ? repair(value, AI)
    : { preset: 'zolt-horror-dop', model: 'claude-opus-4-7', customPrompt: null, additionalContext: '' };

const WORKSPACE: Rules<Workspace> = { view: text('grid'), aspect: text('169'), collapsedActs: texts };

export const workspace = (value: unknown): Workspace => repair(isDict(value) ? value : {}, WORKSPACE);

const BUDGET: Rules<Budget> = {
  total: (value) => (typeof value === 'number' ? value : 0),
  byModel: (value) => (isDict(value) ? (value as Budget['byModel']) : {}),
};

export const budget = (value: unknown): Budget => repair(isDict(value) ? value : {}, BUDGET);

const BRIEF: Rules<Brief> = {
  at: cutTo(40),
  kind: cutTo(40),
  presetId: cutTo(60),
  look: cutTo(40),
  cut: cutTo(40),
  lang: cutTo(20),
  targetSec: (value) => {
    const seconds = readNumber(value);
    return seconds > 0 ? Math.min(36_000, Math.round(seconds)) : 0;
  },
  notes: cutTo(2000),
  skipped: flag,
};

export const brief = (value: unknown): Brief | undefined => (isDict(value) ? rebuild(value, BRIEF) : undefined);
