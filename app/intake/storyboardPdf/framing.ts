import { _code } from '../../core/cameraVocab.ts';
import { asText } from '../../core/values.ts';

/** The framings a shot list may name; the first seven are sizes, the others viewpoints. */
export const CAMERA_TYPES = Object.freeze([
  'ECU', 'CU', 'MCU', 'MS', 'MWS', 'WS', 'EWS', 'OTS', 'POV', 'AERIAL', 'MACRO', 'DUTCH', 'INSERT',
] as const);

export type CameraType = (typeof CAMERA_TYPES)[number];

/** Compound words come before the words they hold, and an angle after the size that may stand beside it. */
const FRAMINGS: readonly [RegExp, CameraType][] = [
  [/ (SUPERTOTALE|WEITE TOTALE) /, 'EWS'],
  [/ HALBTOTALE /, 'MWS'],
  [/ HALBNAH(E[RS]?)? /, 'MCU'],
  [/ (GROSSAUFNAHME|GANZ NAH) /, 'CU'],
  [/ TOTALE /, 'WS'],
  [/ DETAILAUFNAHME /, 'INSERT'],
  [/ (NAHE?|NAHAUFNAHME) /, 'CU'],
  [/^ ECU | EXTREME ?(CLOSE|CU )/, 'ECU'],
  [/^ (EWS|ELS) | EXTREME ?(WIDE|LONG)/, 'EWS'],
  [/^ MCU | MEDIUM ?CLOSE/, 'MCU'],
  [/^ (MWS|MLS) | MEDIUM ?(WIDE|LONG)/, 'MWS'],
  [/^ OTS | OVER ?THE ?SHOULDER/, 'OTS'],
  [/^ POV | POINT ?OF ?VIEW/, 'POV'],
  [/^ CU | CLOSE(UP)? /, 'CU'],
  [/^ MS | (MEDIUM|MID ?SHOT) /, 'MS'],
  [/^ (WS|LS) | (WIDE|ESTABLISHING|LONG SHOT) /, 'WS'],
  [/ (AERIAL|DRONE|OVERHEAD|BIRDS? (S )?EYE|TOP ?DOWN) /, 'AERIAL'],
  [/ MACRO /, 'MACRO'],
  [/ (DUTCH|CANTED) /, 'DUTCH'],
  [/ (INSERT|DETAIL) /, 'INSERT'],
  [/ (TOP ?SHOT|AUFSICHT|VOGELPERSPEKTIVE)/, 'AERIAL'],
];

/** Words of the camera that sentences use as well: "They close the door." A colon tells: "Ganz nah: das Auge". */
const EVERYDAY = new Set(['CLOSE', 'WIDE', 'NAH', 'NAHE']);
const OF_THE_CAMERA = new Set(['SHOT', 'UP', 'ANGLE', 'EXTREME', 'MEDIUM', 'EINSTELLUNG', 'AUFNAHME']);
const FEW_WORDS = 3;

/** The framing that a word, a code or a whole description names; nothing when that is not certain. */
export function normFraming(text: unknown): CameraType | '' {
  const said = asText(text);
  const only = CAMERA_TYPES.find((code) => code === _code(said));
  if (only) return only;
  const found = said
    .trim()
    // A lady is no medium shot.
    .replace(/^Ms\b/, '')
    .toUpperCase()
    // "C.U." is one word.
    .replace(/(?<=\b[A-Z])\.(?=[A-Z]\b|\s|$)/g, '')
    .match(/[A-ZÄÖÜ]+:?/g) ?? [];
  const words = found.map((word) => word.replace(':', ''));
  const means = (word: string, index: number): boolean =>
    words.length <= FEW_WORDS || !EVERYDAY.has(word) || index === 0 || (index === 1 && found[index]!.endsWith(':')) ||
    [words[index - 1], words[index + 1]].some((beside) => beside !== undefined && OF_THE_CAMERA.has(beside));
  const phrase = ` ${words.map((word, index) => (means(word, index) ? word : '–')).join(' ')} `;
  return FRAMINGS.find(([pattern]) => pattern.test(phrase))?.[1] ?? '';
}
