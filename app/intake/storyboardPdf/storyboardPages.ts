import { isDict, listOrEmpty, oneLine, type Dict } from '../../core/values.ts';
import { askAboutPicture, type PictureOrder } from '../../llm/askAboutPicture.ts';
import { jsonWithin } from '../../llm/modelJson.ts';
import type { ModelWeb, TokenUsage } from '../../llm/types.ts';

const READ_SYSTEM = oneLine(`
  You read a single page of a hand-drawn film STORYBOARD and extract its shots as data. The page is almost always a
  table with ONE SHOT PER ROW, read strictly top to bottom. Each row has: a hand-drawn panel (a rough pencil/ink
  sketch of the shot), a shot number/label (e.g. "73_01", "12a", "Sc 4"), a description of the action, and often a
  camera-movement note. There may be extra production columns (CG Animals, Real Animals, BG Plates, VFX, SFX,
  Studio/On Loc, Specials, Doubles, 2ndU) — IGNORE those entirely. For every shot panel on the page return an object
  with: "shotId" (the shot number/label exactly as written), "description" (the action/content text for that shot,
  cleaned up but faithful — do NOT invent), "cameraMove" (the camera-movement note if any, e.g. "push in", "tracks
  back", "pan"; else ""), "framing" (your best single-label read of the shot size: one of ECU, CU, MCU, MS, MWS, WS,
  EWS, OTS, POV, AERIAL, MACRO, DUTCH, INSERT; else ""), "vo" (a spoken/subtitle line if the row shows one, else ""),
  and "box" — the bounding box of THAT ROW'S DRAWING as normalized numbers {"x":0..1,"y":0..1,"w":0..1,"h":0..1} with
  the origin at the TOP-LEFT of the image (x,y = the drawing's top-left corner; w,h = its width/height as fractions of
  the page). Be tight and accurate on the box — it is used to crop the drawing out. MANY boards are NOT tables: a page
  may be ONE single framed drawing filling the sheet. That page IS one shot — return exactly one entry whose box is
  that drawing. Return [] ONLY for a page that carries no drawing at all (a pure title or notes page). Storyboards are
  often annotated in RED on top of the drawing: arrows, circled numbers, and rectangles. These are DIRECTIONS, not
  content — never describe them as objects in the scene. A RED RECTANGLE (often with a circled number) marks a TIGHTER
  RE-FRAMING of the same drawing: return it as its OWN shot whose box is exactly that rectangle, and say in its
  description that it is a closer framing of the same moment. READ THE PHYSICAL SITUATION, not just the objects: if
  the drawing or the caption shows or mentions a steering wheel, a steering movement, a dashboard, a windscreen, a
  seatbelt, a rear-view mirror or headrests, the people are INSIDE THE VEHICLE — say so plainly in the description
  ("interior of the car, both seated, she is at the wheel"). Never describe such a shot as if they were standing
  outside. The same care applies elsewhere: a handrail and moving stairs mean an escalator, a tray and a counter mean
  a canteen. Return ONLY a JSON array of these objects, in top-to-bottom order, no prose, no code fences.
`);

const BOX_SYSTEM = oneLine(`
  You are shown ONE page of a hand-drawn film STORYBOARD, laid out as a table with one shot per row. The rows of this
  page are ALREADY KNOWN — they were read from the PDF's own text layer and are given to you as a list of shot numbers
  in top-to-bottom order. Your ONLY job is to locate each row's DRAWING. For every given shot number return an object
  with: "shotId" (echoed back EXACTLY as given — never renumber, reformat or invent one), and "box" — the bounding box
  of THAT ROW'S DRAWING as normalized numbers {"x":0..1,"y":0..1,"w":0..1,"h":0..1}, origin at the TOP-LEFT of the
  image (x,y = the drawing's top-left corner; w,h = its width/height as fractions of the page). Be tight and accurate
  — the box is used to crop the drawing out. A row may legitimately have NO drawing (a caption-only row such as an end
  title card): return "box": null for it. Storyboards are annotated in RED on top of the drawing (arrows, circled
  numbers, rectangles). A RED RECTANGLE marks a TIGHTER RE-FRAMING of that same drawing. When several given shot
  numbers belong to ONE drawing that carries such rectangles, give each shot the box of ITS OWN rectangle — never the
  whole page for all of them, and never the same box twice. Do NOT transcribe, summarise, translate or correct any
  text. The text is already known and anything you write would be discarded. Return ONLY a JSON array, one entry per
  given shot number, in the given order, no prose, no code fences.
`);

/** The records of an answer, which may be a list, an object around one, or a single record. */
export function rowsIn(text: string): Dict[] {
  const answer = jsonWithin(text, '[]') ?? jsonWithin(text);
  const rows = isDict(answer) ? ([answer.shots, answer.rows].find(Array.isArray) ?? [answer]) : answer;
  return listOrEmpty(rows as unknown[]).filter(isDict);
}

/**
 * Reads the shots of one page of a drawn storyboard. Whoever knows the page's rows already, from the text of the
 * document, is told only where their drawings are. The rows come as the model wrote them, and an answer that is
 * unreadable or cut off gives none.
 */
export async function readStoryboardPage(
  web: ModelWeb,
  order: PictureOrder & { knownRows?: readonly { shotId?: string }[] },
): Promise<{ rows: Dict[]; usage: TokenUsage; isCutOff: boolean }> {
  const known = (order.knownRows ?? []).flatMap(({ shotId }) => shotId || []);
  const question = known.length
    ? {
        systemPrompt: BOX_SYSTEM,
        text:
          `The rows on this page, top to bottom, are:\n${known.map((id, index) => `${index + 1}. ${id}`).join('\n')}\n\n` +
          'Return the JSON array with one entry per row: its shotId echoed back, and the box of its drawing (or null).',
      }
    : {
        systemPrompt: READ_SYSTEM,
        text: 'Extract every shot panel on this storyboard page as the JSON array described. Top to bottom.',
      };
  const { text, usage, isCutOff } = await askAboutPicture(web, order, { reader: 'storyboard reader', maxTokens: 16_000, ...question });
  return { rows: isCutOff ? [] : rowsIn(text), usage, isCutOff };
}
