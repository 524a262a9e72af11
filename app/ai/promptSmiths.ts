/*
 * Writes prompts from a picture: one for a still image, one for the motion of a clip. Both
 * functions work alike: they build a user text from whichever details are present, pair it with a
 * fixed system text, let askAboutPicture put the question, and strip fence and label from the
 * reply. The small text helpers return an empty string for "nothing to say", and the joining step
 * relies on that.
 */
import { oneLine } from '../core/values.ts';
import { askAboutPicture, type PictureOrder } from '../llm/askAboutPicture.ts';
import { withoutFence } from '../llm/modelJson.ts';
import type { ModelWeb, TokenUsage } from '../llm/types.ts';

/**
 * The rules lean on what craftShotPrompt sends: rule 2 needs its line of names, and rule 6 keeps
 * lens and grade out of the answer even though the look is sent along as tone. Change the two
 * together.
 */
const PROMPT_SYSTEM = oneLine(`
  You are a film storyboard reader and prompt engineer for a PHOTOREAL AI image generator. You are shown ONE
  hand-drawn storyboard panel (a rough pencil/ink sketch) — or a rough reference frame — for a single shot, plus the
  NAMES of the characters in this shot. Read the drawing and write ONE image-generation prompt that reproduces its
  COMPOSITION faithfully. Rules: 1) Read the sketch literally — who is where, their poses (standing / lying /
  crouching / leaning / airborne), who is on top of or behind whom, the camera angle and height, the shot size
  (extreme close-up → wide), and foreground vs background. 2) Bind the given character NAMES to the figures by
  position (left / centre / right / on top / underneath / lying). If you cannot tell which name is which, describe by
  position and pose rather than guessing an identity. 3) Make the spatial blocking EXPLICIT. With two or more figures,
  number them or state clearly who is where (e.g. "lowest, flat on the floor: NAME; on top of him: NAME; behind them:
  NAME"). This layout is the whole point. 4) State the camera framing IN WORDS — the shot SIZE (extreme close-up →
  wide) and the ANGLE/HEIGHT (e.g. low floor-level, high overhead, side-on, over-the-shoulder, eye-level). This is
  composition. 5) Describe the environment only as far as the drawing and the note imply it — do NOT invent props,
  characters, animals or objects that are not there. 6) Do NOT specify a lens focal length or f-stop, a film stock, a
  colour grade, a lighting style, or any "photoreal / not a render / no watermark" realism tail. A SEPARATE film-look
  field owns all of that; repeating or contradicting it here (e.g. naming a 24mm lens when the film-look field says
  40mm) fights that field. Write ONLY the composition and action. 7) Do NOT copy the pencil-sketch look — the intended
  result is photoreal, but do not say so here. Output ONLY the prompt text: no preamble, no explanation, no code
  fences, no label.
`);

/**
 * Rule 4 speaks of the direction line that craftShotMotion adds only when a direction is given.
 * Rule 1 is echoed in the label of the look line there, since a look can name places or weather
 * the frame does not show.
 */
const MOTION_SYSTEM = oneLine(`
  You are an animation-prompt writer for an IMAGE-TO-VIDEO model. You are shown the EXACT first frame of a short clip
  (only a few seconds long). Write ONE motion beat that animates THIS frame. HARD RULES: 1) The place shown is FIXED.
  The location, background, set, architecture, weather, time of day and lighting in the frame must stay EXACTLY as
  shown for the whole clip. Never change, replace, travel to, cut to, or reveal a different environment. If the frame
  is an indoor burning hall, it STAYS an indoor burning hall — it does NOT become a forest, a street, or the outdoors.
  2) Keep the SAME subjects that are actually in the frame. Do not add or remove people, animals or creatures, and do
  not introduce any that are not already visible. 3) Describe ONLY what MOVES across the few seconds: the subject
  action (small, physical, plausible) and the CAMERA MOVE (slow push-in, pull-back, handheld drift, locked-off static,
  orbit, tilt, whip pan), plus pace/energy. 4) If a desired motion or camera direction is given, follow it EXACTLY and
  NEVER invert it: "away / back" = the camera RETREATS from the subject; "toward / in" = pushes in; "pan left" stays
  left. 5) Keep it to ONE clear motion beat — a clip is only a few seconds. Do NOT re-describe the static look, the
  colour grade, the film stock, or append any "photoreal / no watermark" realism tail. Output ONLY the motion beat: no
  preamble, no label, no code fences.
`);

/**
 * Counted in characters after trimming; a longer story is cut there, even in the middle of a word.
 */
const STORY_LENGTH = 1200;

/** Models like to put a label before what they were asked for. */
const cleanPrompt = (text: string): string => withoutFence(text).trim().replace(/^(image\s+)?prompt\s*[:-]\s*/i, '').trim();

/**
 * Blank names are dropped and the rest trimmed: "Jonas", " " and "Ada " give "Jonas, Ada". A
 * missing or blank cast gives an empty string, which makes the callers choose their sentence for
 * unnamed figures.
 */
const namesIn = (cast: readonly string[] = []): string => cast.map((name) => name.trim()).filter(Boolean).join(', ');

/** A line for the model, unless there is nothing to say in it. */
const line = (label: string, value = '', end = ''): string => value.trim() && label + value.trim() + end;

/**
 * Empty parts are dropped before joining, so an absent detail leaves no blank line in the message.
 */
const lines = (...all: string[]): string => all.filter(Boolean).join('\n');

/**
 * The added fields shape the user text only; the whole order is then passed on to askAboutPicture
 * as the PictureOrder it extends.
 */
type Smith = PictureOrder & { castNames?: readonly string[]; look?: string };

/** Reads a sketch or a rough frame and writes what its picture is to show: who is where and how it is framed. */
export async function craftShotPrompt(
  web: ModelWeb,
  order: Smith & { hint?: string; story?: string },
): Promise<{ prompt: string; usage: TokenUsage }> {
  const cast = namesIn(order.castNames);
  // Trimming comes first, so a story of mere spaces counts as none in each of the choices below.
  const story = (order.story ?? '').trim().slice(0, STORY_LENGTH);
  // The story switches three parts together: the quoted line, the rule on who wins a disagreement,
  // and the closing demand. With a story, the text decides the content and the drawing the
  // framing; without one, the drawing decides both. Optional details vanish when blank, while a
  // look of "noir" becomes "Project tone/genre: noir."
  const text = lines(
    cast
      ? `Characters in this shot (bind these names to the figures in the drawing): ${cast}.`
      : 'No named characters are tagged for this shot — describe the figures by position and pose.',
    line('Project tone/genre: ', order.look, '.'),
    line('Director note — honour it exactly: ', order.hint),
    // Without the author's line the model guesses objects from pencil strokes.
    line('THE AUTHOR\'S LINE FOR THIS SHOT — this decides WHAT is in the picture: "', story, '"'),
    story &&
      oneLine(`The drawing decides only HOW it is framed: camera height, angle, who is where, how tight. Where the two seem to
        disagree, the author's line wins on content and the drawing wins on framing. Never describe an object the line does not
        mention, and never leave out one it names. If the line says a front tyre with the kerb beside it, the shot IS a tyre and
        a kerb, whatever else the pencil strokes may happen to resemble.`),
    story
      ? "Write ONE photoreal image-generation prompt for the author's line, framed the way the panel shows. Output only the prompt."
      : 'Read the storyboard panel and write ONE photoreal image-generation prompt that reproduces its composition. Output only the prompt.',
  );
  const question = { reader: 'prompt smith', systemPrompt: PROMPT_SYSTEM, text, maxTokens: 1200 };
  const answer = await askAboutPicture(web, order, question);
  // "Image prompt: A man on the floor" comes back as "A man on the floor". The result may be
  // empty, so callers have to check it.
  return { prompt: cleanPrompt(answer.text), usage: answer.usage };
}

/** Looks at the first frame of a clip and writes what moves in it, without leaving its place. */
export async function craftShotMotion(
  web: ModelWeb,
  order: Smith & { direction?: string },
): Promise<{ motion: string; usage: TokenUsage }> {
  const cast = namesIn(order.castNames);
  // The look is labelled as pace and energy only, because the frame already fixes the place. With
  // no look and no direction, just the subjects and the closing demand are sent.
  const text = lines(
    cast ? `Subjects present in the frame: ${cast}.` : 'Describe the subjects only as far as they are visible in the frame.',
    line('Project tone/genre (for pace & energy ONLY — it must NOT change the location): ', order.look, '.'),
    line('Desired motion / camera direction — follow it EXACTLY, do not invert or soften it: ', order.direction),
    'Look at this first frame and write ONE motion beat that animates it while keeping the exact same place and subjects. Output only the motion beat.',
  );
  // One short beat is wanted, so the limit is less than half of that for an image prompt.
  const question = { reader: 'motion smith', systemPrompt: MOTION_SYSTEM, text, maxTokens: 500 };
  const answer = await askAboutPicture(web, order, question);
  return { motion: cleanPrompt(answer.text), usage: answer.usage };
}
