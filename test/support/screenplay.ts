/*
 * Writes a script from a fixed stock of places, actions and lines, and plays the model that breaks
 * such a script down into shots. The two halves depend on one layout: paragraphs parted by blank
 * lines, and scenes that open with INT. or EXT. at the start of a line. Nothing is random, so the
 * same prompt gives the same storyboard. The prompt is read by its German wording, which the
 * patterns must match.
 */
import type { Asked, Reply } from './languageModels.ts';

const PLACES = [
  'EXT. BREAKWATER - DAWN', 'INT. LIGHTHOUSE, STAIRS - DAY', 'INT. LAMP ROOM - DAY', 'EXT. HARBOUR - DAY', 'INT. CHANDLERY - DAY',
  'EXT. SLIPWAY - DUSK', 'INT. KITCHEN - NIGHT', 'EXT. BREAKWATER - NIGHT', 'INT. LAMP ROOM - NIGHT', 'EXT. SEA - NIGHT',
  'INT. LIGHTHOUSE, STAIRS - NIGHT', 'EXT. BREAKWATER - DAWN',
];
const ACTIONS = [
  'NELA (34, oilskin coat, a scar through one eyebrow) carries a can of lamp oil against the wind. The sea breaks over the stones to her left. She counts the waves under her breath and steps in the gap between two of them.',
  'TOBIAS (61, keeper for thirty years) waits with his back to her. He turns a brass key over in his hand and does not give it to her.',
  'A gull lands on the railing. Both of them look at it, glad of something to look at. Then the light goes out for the length of a breath and comes back weaker than it was.',
  'Nela sets the can down. Oil runs along the crack between two boards and stops at the toe of his boot. Nobody moves it.',
];
const LINES = [
  ['NELA', 'You said the lamp would hold until Friday.'],
  ['TOBIAS', 'I said it would hold. I never said for whom.'],
  ['NELA', 'There are eleven people on that boat.'],
  ['TOBIAS', 'Then count them again when they are ashore.'],
] as const;

const scene = (place: string, index: number): string => {
  // Wraps around the list: scene 5 with offset 0 takes entry 1 of four. Since twelve places are a
  // multiple of four, page 13 repeats page 1 word for word.
  const from = <T>(list: readonly T[], offset: number): T => list[(index + offset) % list.length]!;
  const speech = (offset: number): string => from(LINES, offset).join('\n');
  return [place, from(ACTIONS, 0), from(ACTIONS, 1), speech(0), speech(1), from(ACTIONS, 2), speech(2), from(ACTIONS, 3)].join('\n\n');
};

/** A script of about a page for each scene. */
export const screenplay = (pages: number): string =>
  Array.from({ length: pages }, (_, index) => scene(PLACES[index % PLACES.length]!, index)).join('\n\n');

/**
 * No more than the angles listed in `storyboardFrom`, which are picked by the shot's index.
 */
const SHOTS_PER_SCENE = 5;

/** What a model makes of the script that it is asked to break down: it follows what it is told of the other parts. */
export function storyboardFrom({ user }: Asked): Reply {
  const script = /SKRIPT:\n\n([^]*?)\n\nWICHTIG/.exec(user)![1]!;
  const first = Number(/enthält (?:die )?Szenen? (\d+)/.exec(user)?.[1] ?? 1);
  const [, before = ''] = /gibt es schon "(.*)"\. Was/.exec(user) ?? [];
  // Goes on with the act named last: `A", "B` gives 'B'. Without earlier acts the default title
  // opens the first one.
  const title = before.split('", "').at(-1) || 'ACT 1 — The Weak Light';
  // The lookahead splits before each heading without consuming it. Numbers go on from `first`: if
  // that is 4, the third scene here is 6.
  const scenes = script.split(/^(?=(?:INT|EXT)\.)/m).map((text, index) => {
    const [slug = '', ...lines] = text.split('\n\n').map((line) => line.trim());
    const place = slug.split(' - ')[0]!.replace(/^\w+\. /, '');
    const sceneNum = first + index;
    const code = (name: string): string => `S${String(sceneNum).padStart(2, '0')} · ${name}`.slice(0, 20);
    const shots = lines.slice(0, SHOTS_PER_SCENE).map((line, shot) => {
      // Speech is a name in capitals alone on its line. An action that opens with 'NELA (34' does
      // not match and leaves both empty.
      const [speaker = '', words = ''] = /^[A-Z]+\n/.test(line) ? line.split('\n') : [];
      const angle = ['MASTER', 'MS', 'OTS-A', 'OTS-B', 'CU'][shot]!;
      const desc = words ? `Medium close-up of ${speaker} at the ${place.toLowerCase()}, eyes on the other, speaking quietly.` : `${angle === 'MASTER' ? 'Wide' : 'Medium'} shot: ${line}`;
      // `beatId` starts at b1 in every answer, while `sceneNum` counts through the whole script.
      return { type: 'main', code: code(angle), desc, duration: 4, angle, beatId: `b${index + 1}`, vo: words, speaker, sceneNum, status: 'missing' };
    });
    return { slug, sceneNum, shots };
  });
  const subtitle = `Sc. ${first}–${scenes.at(-1)!.sceneNum} · ${scenes[0]!.slug}`;
  const layer = { lt: 'A', title: 'LAYER A', name: 'Main line', shots: scenes.flatMap(({ shots }) => shots) };
  const text = JSON.stringify({
    name: 'The Weak Light', subtitle: 'Drama on a breakwater', color: '#7FA8C9',
    description: 'A young keeper fights an old one for the lamp that eleven people at sea depend on.',
    acts: [{ title, subtitle, layers: [layer] }],
  });
  return { text, usage: { input: Math.round(user.length / 4), output: Math.round(text.length / 4) } };
}
