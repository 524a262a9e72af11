import { asText, cutText, isDict, listOrEmpty, oneLine, readNumber, safeColour, textOrEmpty, type Dict } from '../../core/values.ts';
import { cameraFromAngle } from '../../film/shots/shotChoices.ts';
import type { GeneratedAct, GeneratedLayer, GeneratedShot, GeneratedStoryboard } from '../../project/generated.ts';
import { secondsFrom, SHOT_LIMITS } from '../../project/normalForm/shotLimits.ts';
import type { Shot } from '../../project/records.ts';

/** Brings whatever form a language model gave its storyboard into the one that films take. */

/** Names of files are never a model's to give: they would show, send or delete what lies there. */
const FILES_OF_A_SHOT = [
  'src', 'srcLast', 'references', 'refNotes', 'versions', 'compBg', 'video', 'videoVersions', 'videoPoster', 'audio', 'voAudio',
  'voAudioFor', 'grade',
] as const satisfies readonly (keyof Shot)[];
/** What belongs to the film and not to the story that enters it, and what the answer named its acts by. */
const KEYS_OF_A_FILM = [
  'schemaVersion', 'ai', 'timeline', 'characters', 'locations', 'moodBoard', 'grade', 'workspace', 'budget', 'brief', 'cutGenre',
  'narrationVoiceId', 'scenes', 'shots', 'title',
];

/** A record without these keys, without an id, which films give, and without what only a running program may hold. */
const without = (record: Dict, keys: readonly string[] = []): Dict =>
  Object.fromEntries(Object.entries(record).filter(([key]) => key !== 'id' && !key.startsWith('_') && !keys.includes(key)));

const isFilled = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > 0;

const WRAPPERS = ['project', 'storyboard', 'result', 'data', 'output'];

/** Opens what the model wrapped its storyboard in; what stands beside the wrapper stays. */
function unwrapped(answer: Dict): Dict {
  let opened = answer;
  for (let pass = 0; pass < 4; pass++) {
    if (['acts', 'scenes', 'shots'].some((key) => Array.isArray(opened[key]))) break;
    const wrapper = WRAPPERS.map((key) => opened[key]).find(isDict);
    if (!wrapper) break;
    opened = { ...without(opened, WRAPPERS), ...wrapper };
  }
  return opened;
}

const mainLayer = (shots: unknown): Dict => ({ lt: 'A', title: 'LAYER A', name: 'Main', shots });

function actsOf({ acts, scenes, shots }: Dict): unknown[] {
  if (Array.isArray(acts)) return acts;
  if (Array.isArray(scenes)) return scenes;
  return Array.isArray(shots) ? [{ title: 'ACT 1', layers: [mainLayer(shots)] }] : [];
}

const looksLikeAct = (entry: unknown): entry is Dict =>
  isDict(entry) && (isFilled(entry.layers) || /^\s*a[ck]t(?![\p{L}\p{N}_])/iu.test(asText(entry.title) || asText(entry.name)));

/** An act that the model put among the layers of another one. */
const asAct = ({ title, name, subtitle, note, layers, shots }: Dict): Dict => ({
  title: title || name || 'ACT',
  ...(isFilled(layers) ? { subtitle: subtitle || note, layers } : { subtitle: note, shots: listOrEmpty(shots as unknown[]) }),
});

/** Models nest acts in acts, or list them as layers of the first; the board would show them as its tracks. */
export const flattenMisplacedActs = (acts: unknown[]): Dict[] =>
  acts.filter(isDict).flatMap(({ acts: inner, ...act }) => {
    const nested = isFilled(inner) ? flattenMisplacedActs(inner) : [];
    if (!isFilled(act.layers)) return [act, ...nested];
    const layers = act.layers.filter((entry) => !looksLikeAct(entry));
    return [{ ...act, layers }, ...nested, ...act.layers.filter(looksLikeAct).map(asAct)];
  });

function toShot(given: Dict): GeneratedShot {
  const { title, description, speaker, sceneNum } = given;
  const code = asText(given.code) || asText(title) || 'SHOT';
  const heading = oneLine(title, SHOT_LIMITS.title);
  const scene = readNumber(sceneNum);
  const { cameraType, view } = cameraFromAngle(given);
  return {
    model: '—',
    ...without(given, [...FILES_OF_A_SHOT, 'title', 'sceneNum']),
    code,
    desc: asText(given.desc ?? description),
    type: asText(given.type) || 'main',
    status: asText(given.status) || 'missing',
    duration: secondsFrom(given.duration),
    vo: textOrEmpty(given.vo),
    voSpeaker: typeof given.voSpeaker === 'string' ? given.voSpeaker : textOrEmpty(speaker),
    angle: textOrEmpty(given.angle),
    beatId: textOrEmpty(given.beatId),
    insertAfter: textOrEmpty(given.insertAfter),
    ...(cameraType && { cameraType }),
    ...(view && { view }),
    ...(scene > 0 && { sceneNum: scene }),
    ...(heading && heading !== code && { title: heading }),
  };
}

function toLayer(entry: unknown, index: number): GeneratedLayer {
  const layer = isDict(entry) ? entry : {};
  const given = textOrEmpty(layer.lt).toUpperCase();
  const lt = /^[A-D]$/.test(given) ? given : 'ABCD'[index % 4]!;
  return {
    ...without(layer),
    lt,
    title: textOrEmpty(layer.title) || `LAYER ${lt}`,
    name: textOrEmpty(layer.name),
    shots: listOrEmpty(layer.shots as unknown[]).filter(isDict).map(toShot),
  };
}

function toAct({ shots, ...act }: Dict, index: number): GeneratedAct {
  const layers = Array.isArray(act.layers) ? act.layers : Array.isArray(shots) ? [mainLayer(shots)] : [];
  return {
    ...without(act),
    title: asText(act.title) || asText(act.name) || `ACT ${index + 1}`,
    subtitle: textOrEmpty(act.subtitle),
    layers: layers.map(toLayer),
  };
}

export function normalizeStoryboard(answer: unknown): GeneratedStoryboard {
  if (typeof answer !== 'object' || answer === null) {
    throw new Error('The AI returned no usable storyboard object. Please generate again.');
  }
  const found = unwrapped(isDict(answer) ? answer : {});
  const acts = flattenMisplacedActs(actsOf(found)).map(toAct);
  if (!acts.some(({ layers }) => layers.some(({ shots }) => shots.length))) {
    throw new Error(
      'The AI response contained no shots in the expected format (acts → layers → shots). Please generate again — try a ' +
        'different director preset or model, or shorten the script a little.',
    );
  }
  return {
    ...without(found, KEYS_OF_A_FILM),
    name: cutText(found.name) || cutText(found.title) || 'AI Storyboard',
    subtitle: asText(found.subtitle),
    color: safeColour(found.color),
    description: asText(found.description),
    acts,
  };
}
