import { nonEmptyTexts, oneLine } from '../../core/values.ts';
import type { SheetKind } from './types.ts';

/** From where a sheet shows its subject. A view's key ends the name of its picture, by which others know it later. */

type View = { intent: string; label: string; isExtra?: true };

const view = (label: string, intent: string): View => ({ label, intent });
const extra = (label: string, intent: string): View => ({ label, intent, isExtra: true });

const VIEWS: Readonly<Record<SheetKind, ReadonlyMap<string, View>>> = Object.freeze({
  character: new Map([
    ['front', view('Front', 'front view, full body, neutral A-pose, facing camera')],
    ['three-quarter', view('3/4', 'three-quarter front angle, full body')],
    ['side', view('Side', 'left side profile, full body')],
    ['back', view('Back', 'back view, full body')],
    ['full-body', view('Full Body', 'full body, head to toe, neutral standing pose')],
    ['face-closeup', view('Face', 'face close-up, neutral expression')],
    ['expression-angry', extra('Angry', 'face close-up, intense angry expression')],
    ['expression-smile', extra('Smile', 'face close-up, warm smiling expression')],
  ]),
  location: new Map([
    ['establishing', view('Establishing', 'wide establishing shot of the entire empty room at eye level, showing the full layout and where each piece of furniture sits')],
    ['reverse', view('Reverse', 'reverse angle 180 degrees from the establishing shot, the same empty room with the same furniture in the same places')],
    ['corner-left', view('Corner L', 'view from the front-left corner looking diagonally across the same empty room')],
    ['corner-right', view('Corner R', 'view from the front-right corner looking diagonally across the same empty room')],
    ['high-angle', view('High Angle', 'high angle looking down over the same room, revealing the floor plan and furniture arrangement')],
    ['entrance', view('Entrance', 'eye-level view from the main entrance or doorway looking into the same room')],
    ['detail', view('Detail', "medium shot of the room's key set piece (counter, main table, bar) in the same room")],
  ]),
});

const MOST_VIEWS = 10;
const LONGEST_VIEW = 60;

/** The views of a sheet, the one that the others are made from first. Any words may name one, and then say what it shows. */
export function viewsOf(kind: SheetKind, wanted: unknown): [first: string, ...others: string[]] {
  const usual = [...VIEWS[kind]].filter(([, { isExtra }]) => !isExtra).map(([key]) => key);
  const words = nonEmptyTexts(wanted).map((key) => oneLine(key, LONGEST_VIEW)).filter((key) => /[\p{L}\p{N}]/u.test(key));
  const named = [...new Set(words)].slice(0, MOST_VIEWS);
  const keys = named.length ? named : usual;
  const first = keys.includes('front') ? 'front' : keys[0]!;
  return [first, ...keys.filter((key) => key !== first)];
}

/** The view that others are usually made from. */
export const firstViewOf = (kind: SheetKind): string => [...VIEWS[kind].keys()][0]!;

/** As the names of files carry it. */
export const viewInName = (key: string): string => key.replace(/[^\w-]/g, '_');

export const intentOf = (kind: SheetKind, key: string): string => VIEWS[kind].get(key)?.intent ?? key;
export const labelOf = (kind: SheetKind, key: string): string => VIEWS[kind].get(key)?.label ?? key;
