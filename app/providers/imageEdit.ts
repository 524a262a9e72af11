/** What can be decided about changing or mirroring a finished still before anything is read or paid for. */
import { refuse, type Answer } from '../core/answers.ts';
import { extensionOf } from '../core/fileNames.ts';
import type { Shot } from '../project/records.ts';
import { modelTakesRefs } from './models.ts';

/** Without it an edit model rebuilds the whole picture instead of changing one thing. */
export const RAHMEN_VOR =
  'Edit the provided base image. Apply ONLY the following change and keep the rest of the image — composition, ' +
  'framing, subject identity, lighting and overall style — unchanged: ';
export const MIN_ANWEISUNG = 3;
export const MAX_ANWEISUNG = 1200;
export const FLIP_ACHSEN = Object.freeze(['horizontal', 'vertical'] as const);
export type FlipAxis = (typeof FLIP_ACHSEN)[number];

/** The instruction within its frame, which is never put around it twice. */
export function wrapInstruction(instruction: string): string {
  const text = instruction.trim();
  return !text || text.startsWith(RAHMEN_VOR.slice(0, 40)) ? text : RAHMEN_VOR + text;
}

/** A text-to-image model would ignore the picture and charge for an unrelated one. */
export const istEditModell = modelTakesRefs;

export function planEdit({
  shot,
  instruction,
  baseImage = '',
}: {
  shot: Shot | undefined;
  instruction: string;
  /** An earlier still to change in place of the present one. */
  baseImage?: string;
}): Answer<{ basis: string; anweisung: string }> {
  if (!shot) return refuse('shot not found');
  const { length } = instruction.trim();
  if (length < MIN_ANWEISUNG) {
    return refuse('describe what to change — one sentence naming the thing and what it should become');
  }
  if (length > MAX_ANWEISUNG) {
    return refuse(
      `that instruction is ${length} characters. An edit changes ONE thing; a long description turns into a new ` +
        'picture. Split it into separate edits.',
    );
  }
  const basis = baseImage.trim() || shot.src.trim();
  if (!basis) {
    return refuse('this shot has no image yet — there is nothing to edit. Generate it first with generate_images.');
  }
  return { ok: true, basis, anweisung: wrapInstruction(instruction) };
}

/** The name of a still's mirrored copy. A new stamp replaces the old one, so that names never grow. */
export function flipZielName(relPath: string, stamp = '0'): string {
  const path = relPath.trim();
  if (!path) return '';
  const extension = extensionOf(path);
  const stem = path.slice(0, path.length - extension.length).replace(/(_flip_[a-z0-9]+)+$/i, '');
  const named = (mark: string): string => `${stem}_flip_${mark}${extension || '.jpg'}`;
  return named(stamp) === path ? named(`${stamp}b`) : named(stamp);
}

export function planFlip({
  shot,
  axis = '',
  source = '',
}: {
  shot: Shot | undefined;
  axis?: string;
  source?: string;
}): Answer<{ axis: FlipAxis; feld: 'src' | 'srcLast'; quelle: string }> {
  if (!shot) return refuse('shot not found');
  const wanted = axis.trim().toLowerCase() || 'horizontal';
  const known = FLIP_ACHSEN.find((one) => one === wanted);
  if (!known) {
    return refuse('axis must be "horizontal" (left↔right, the usual one) or "vertical" (upside down)');
  }
  const field = source.trim().toLowerCase() || 'src';
  if (field !== 'src' && field !== 'srclast') {
    return refuse('source must be "src" (the still) or "srcLast" (the end frame)');
  }
  const feld = field === 'src' ? 'src' : 'srcLast';
  const quelle = shot[feld].trim();
  if (!quelle) {
    return refuse(`this shot has no ${feld === 'src' ? 'image yet' : 'end frame'} — there is nothing to mirror`);
  }
  return { ok: true, axis: known, feld, quelle };
}

/** The image library's name for a mirroring; swapped, the two read as correct and turn pictures upside down. */
export const mirrorMethodFor = (axis: string): 'flip' | 'flop' => (axis.toLowerCase() === 'vertical' ? 'flip' : 'flop');
