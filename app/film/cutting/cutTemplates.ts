import { hundredths } from '../../core/rounding.ts';
import { listOrEmpty, textOrEmpty } from '../../core/values.ts';
import { CUT_TEMPLATES, DEFAULT_KEY, type CutTemplate, type CutTemplateKey } from './cutTemplateTable.ts';

export { CUT_TEMPLATES, DEFAULT_KEY, type CutTemplate, type CutTemplateKey } from './cutTemplateTable.ts';

/** What the retiming reads of a shot; everything else on it is carried through. */
export type CutItem = {
  duration?: number;
  /** The measured length of the shot's clip. */
  clipSec?: number;
  /** The measured length of the shot's voice recording. */
  voSec?: number;
  vo?: string;
  lockDur?: boolean;
  beatId?: string;
};

export type AppliedCut<Item> = {
  items: (Item & { duration: number })[];
  transition: { type: CutTemplate['transition']; duration: number };
  audio: { fade: number; normalize: boolean };
  /** For each join, whether both shots belong to one beat. That is only told: films are joined there as everywhere. */
  hardCutEdges: boolean[];
};

const AUTHORED_DURATION = 3;
/** Below this a spoken shot is over before its line has landed. */
const SHORTEST_SPOKEN = 1.4;
const WORDS_PER_SECOND = 2;
const READ_CHARACTERS_PER_SECOND = 13;

const isPositive = (value: unknown): value is number => typeof value === 'number' && value > 0;

export function templateOf(key: string | CutTemplate): CutTemplate {
  // A learned template comes out of a stored file and may lack fields.
  if (typeof key !== 'string') return { ...CUT_TEMPLATES[DEFAULT_KEY], ...key };
  return CUT_TEMPLATES[Object.hasOwn(CUT_TEMPLATES, key) ? (key as CutTemplateKey) : DEFAULT_KEY];
}

/** The seconds a spoken line needs to be said and to be read as a subtitle. */
export function voReadSeconds(text: string, voPad = 0.5): number {
  const line = textOrEmpty(text).trim().replace(/\s+/g, ' ');
  if (line === '') return 0;
  const words = line.split(' ').length;
  const seconds = Math.max(words / WORDS_PER_SECOND, line.length / READ_CHARACTERS_PER_SECOND) + voPad + 0.5;
  return Math.min(18, Math.max(1.6, seconds));
}

/**
 * The seconds that a spoken line needs in a style: as long as its recording where there is one, else as it takes to say
 * and to read it. 0 where nothing is said.
 */
export function lineSeconds({ vo, voSec }: Pick<CutItem, 'vo' | 'voSec'>, style: string | CutTemplate = DEFAULT_KEY): number {
  const { voPad, voTail = voPad } = templateOf(style);
  const need = isPositive(voSec) ? voSec + voTail : voReadSeconds(textOrEmpty(vo), voPad);
  return need > 0 ? Math.max(need, SHORTEST_SPOKEN) : 0;
}

/** A wave that never quite repeats, so that a film has a pulse and the same film always has the same one. */
export const rhythmVariation = (i: number): number => 0.6 * Math.sin(1.7 * i) + 0.4 * Math.sin(0.9 * i + 1.3);

/** What a learned pacing curve says at a position of the film, 0 to 1. */
function pacingFactor(pacing: readonly number[] | undefined, position: number): number {
  if (!Array.isArray(pacing) || pacing.length < 2) return 1;
  const x = position * (pacing.length - 1);
  const before = Math.floor(x);
  const after = Math.min(pacing.length - 1, before + 1);
  const factor = pacing[before]! * (1 - (x - before)) + pacing[after]! * (x - before);
  return isPositive(factor) ? factor : 1;
}

export function beatHardCutEdges(items: (CutItem | undefined)[]): boolean[] {
  const shots = listOrEmpty(items);
  return shots.slice(1).map((item, i) => Boolean(item?.beatId) && item?.beatId === shots[i]?.beatId);
}

function retimed(item: CutItem, i: number, count: number, template: CutTemplate): number {
  const base = isPositive(item.duration) ? item.duration : AUTHORED_DURATION;
  const spoken = lineSeconds(item, template);
  if (item.lockDur) return Math.max(base, spoken);
  if (spoken > 0) return spoken;
  const pace = pacingFactor(template.pacing, count > 1 ? i / (count - 1) : 0);
  const varied = base * template.mod * pace * (1 + template.rhythm * rhythmVariation(i));
  // Beyond its clip a shot would stand still.
  const footage = isPositive(item.clipSec) ? Math.max(item.clipSec, base) : Infinity;
  return Math.min(footage, Math.max(template.max, base), Math.max(template.min, varied));
}

/**
 * Gives every shot of a cut, in film order, the length its template wants. A spoken line is never cut off, and a
 * locked length only grows where its line would be.
 */
export function applyCutTemplate<Item extends CutItem>(
  items: Item[],
  key: string | CutTemplate,
): AppliedCut<Item> {
  const template = templateOf(key);
  const shots = listOrEmpty(items);
  const cut = shots.map((item, i) => ({ ...item, duration: hundredths(retimed(item, i, shots.length, template)) }));
  const shortest = Math.min(...cut.map((item) => item.duration));
  return {
    items: cut,
    transition: {
      type: template.transition,
      duration: template.tDur > 0 && cut.length > 0 ? hundredths(Math.min(template.tDur, shortest / 2)) : template.tDur,
    },
    audio: { fade: template.audioFade, normalize: template.normalize },
    hardCutEdges: beatHardCutEdges(cut),
  };
}

export type CutTemplateChoice = Pick<CutTemplate, 'label' | 'transition' | 'hint'> & { key: string };

export const listCutTemplates = (): CutTemplateChoice[] =>
  Object.entries(CUT_TEMPLATES).map(([key, { label, transition, hint }]) => ({ key, label, transition, hint }));
