/*
 * Lets a model look at pictures and lets ffmpeg measure clips and recordings, so that answers rest
 * on the files themselves. The two picture tools turn files into image blocks through `shown`,
 * pair them with words that say what to judge them by, and return both in __imageBlocks; they
 * refuse the openai provider first. The media tool returns plain data instead: it picks shots,
 * measures a limited batch and passes the rows to buildReport. A review of shots reads pictures
 * from inside the film's folder, while a reference picture may come from elsewhere.
 */
import { resolve } from 'node:path';
import { messageOf } from '../../core/answers.ts';
import { lastPathPart } from '../../core/fileNames.ts';
import { readNumber, shortened } from '../../core/values.ts';
import { namesIn } from '../../edits/reading.ts';
import { noFilm } from '../../edits/views/index.ts';
import { imageReviewTargets, type ReviewTarget } from '../../edits/views/selection.ts';
import { isFile } from '../../files/exists.ts';
import { isWithin } from '../../files/isWithin.ts';
import { smallJpeg } from '../../files/smallJpeg.ts';
import { buildReport, reportHint, type MediaRow } from '../../film/checks/mediaReport.ts';
import { namedBy, namingNone, shotHasLine } from '../../film/shots/paidWork.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Shot } from '../../project/records.ts';
import { measureShots } from '../../generation/measureShots.ts';
import type { ImageBlock, TextBlock, ToolResult, Turn } from '../types.ts';
import { firstOf } from './paying.ts';
import { fileFor } from './paths.ts';
import type { FreeTool, FreeTools } from './tool.ts';

/** Looking at what is there, in place of trusting what was reported. Nothing here changes anything or costs anything. */

const text = (words: string): TextBlock => ({ type: 'text', text: words });

/** A picture as a model gets to see it. Whatever can't be drawn is not sent, by whatever name it goes. */
async function shown(path: string, edge: number, quality: number): Promise<ImageBlock> {
  // What is sent is the output of smallJpeg, not the bytes of the file, so the media type can be
  // fixed although PICTURES also admits png or tiff.
  const data = (await smallJpeg(path, edge, quality)).toString('base64');
  return { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data } };
}

const PICTURES = [{ name: 'Bild', extensions: ['png', 'jpg', 'jpeg', 'webp', 'gif', 'avif', 'tif', 'tiff'] }];

/** Whether a model made the picture for a shot: it follows the look of the film, and is no source of one. */
const isMadeHere = ({ ctx: { proj, folder } }: Turn, picture: string): boolean =>
  proj !== null && boardShots(proj).some(({ versions }) => versions.some(({ path, model }) => model && resolve(folder, path) === picture));

const readReferenceImage: FreeTool = async (input, turn, studio) => {
  if (turn.provider === 'openai') {
    return { error: 'Ein Referenzbild ansehen geht momentan nur mit einem Claude-Modell — stell das Agenten-Modell auf Claude und versuch es nochmal.' };
  }
  // The try spans both choosing and drawing, so a file that can't be drawn becomes an error answer
  // and doesn't end the turn.
  try {
    const picked = await fileFor(turn, studio, input.path, { title: 'Referenzbild wählen', kinds: PICTURES });
    if (!picked) return { skipped: true, note: 'no image chosen' };
    const name = lastPathPart(picked);
    const picture = await shown(picked, 1200, 82);
    // The match is made on resolved paths: a version stored as refs/a.jpg is joined to the folder
    // before it is compared. A picture made here gets no call for set_look, since taking the look
    // from it would feed the film's own output back as its source.
    if (isMadeHere(turn, picked)) return { __imageBlocks: [picture, text(`"${name}", made in this film. Hold it against what was asked for.`)] };
    const words =
      `Reference image "${name}". Study it and derive the visual look: palette and grade, lighting, atmosphere, environment, texture, mood. Then call ` +
      'set_look with that as the `style`, with a matching genre if one fits, so that the whole film matches it.';
    return { __imageBlocks: [picture, text(words)] };
  } catch (error) {
    return { error: `Could not read the reference image: ${messageOf(error)}` };
  }
};

/** What a still is to be measured by. */
function sourceOf({ story, scene, noSourceText, desc }: ReviewTarget): string {
  // A prompt of nothing but spaces counts as none, so the sentences below never end in a blank.
  const prompt = desc.trim() || '(none)';
  // The strongest source wins: the author's own line, then the scene of the screenplay, then the
  // prompt alone. The warning at the end is reached only with neither story nor scene and with
  // noSourceText set.
  if (story) {
    return (
      `The AUTHOR'S text for it, word for word, is the yardstick: "${story}" — everything it names must be in the picture, and nothing may replace it. The prompt that was ` +
      `actually sent: ${prompt}. A prompt that drifted from the author's line is the thing to fix, not the picture.`
    );
  }
  if (scene) return `It plays in this SCENE of the screenplay: "${shortened(scene, 1500)}". Its prompt says which moment of it, and is the yardstick: ${prompt}.`;
  if (!noSourceText) return `Its prompt is the yardstick: ${prompt}.`;
  return (
    `⚠ This shot has NO source text: what it shows is only a guess, written from the drawing: ${prompt}. Judge the framing against the sketch, and say ` +
    'plainly that the content cannot be verified without the shot list.'
  );
}

/**
 * Builds the words that follow a still: code, source, directions, cast. They repeat the shot's
 * code because the image block itself carries no name.
 */
function yardstick(target: ReviewTarget): string {
  const { code, characters, camera, staging } = target;
  // Empty parts drop out before joining: camera CU with staging "The fox left" gives `camera CU,
  // staging "The fox left"`, and with neither the string is empty, so `asked` adds nothing.
  const directions = [camera && `camera ${camera}`, staging && `staging "${staging}"`].filter(Boolean).join(', ');
  const asked = directions && ` | Sent with the prompt, and followed where that says otherwise: ${directions}`;
  const cast = characters.length ? ` | Characters tagged on this shot: ${characters.join(', ')}` : ' | No characters tagged.';
  return `That image is shot ${code}. ${sourceOf(target)}${asked}${cast}`;
}

/**
 * Added to the closing words only if at least one target has an author's line, since it tells the
 * model to go through that line.
 */
const CONTENT_CHECK =
  'CONTENT FIRST: go through each author line noun by noun and check that each thing is really in the picture. A picture that shows something else instead is wrong however good ' +
  'it looks; name the substitution as "the line says X, the picture shows Y".';
const FRAMING_CHECK =
  'THEN THE FRAMING, each shot against its OWN sketch where its camera and staging say nothing else: camera position and height, side, tightness, and the place, size and ' +
  'facing of every figure. A POV drawing must not come back as an outside view.';
const withoutSketches = (count: number): string =>
  `${count} shot(s) had no sketch: their framing can only be judged against the words. When the user complains about framing, call list_shot_sketches and offer to attach a sketch ` +
  'with set_shot_references.';
/**
 * Closes every review that has something to show, whichever of the checks above were added.
 */
const JUDGEMENT =
  'Now judge EACH image: the right subject (an animal-form shot shows the animal and no human), characters that match their sheets, usable quality and framing. Say "OK" or what is ' +
  'wrong. Fix it by sharper words first (set_shot_prompt), then render it again; another model only when the user asks for one, and never the same prompt again.';

const reviewShotImages: FreeTool = async (input, { ctx, provider }) => {
  if (provider === 'openai') {
    return { error: 'Bilder ansehen geht nur mit einem Claude-Modell — stell das Agenten-Modell auf Claude und versuch es nochmal.' };
  }
  const { proj, folder, selectedShotIds } = ctx;
  if (!proj) return noFilm(ctx);
  // Named codes, the board selection and the limit all go into one choice of targets. Shots
  // without a still and codes that match nothing come back apart, so they can be reported without
  // taking part in the loop.
  const { targets, withoutImage = [], unknownCodes = [], note } = imageReviewTargets(proj, namesIn(input, 'shots'), selectedShotIds, input.limit);
  if (!targets.length) {
    return {
      reviewed: 0,
      ...(unknownCodes.length && { unknownCodes }),
      note: withoutImage.length
        ? `Those shots have no image yet (${withoutImage.join(', ')}) — generate first, then review.`
        : 'Nothing to review: name shot codes in `shots`, or have the user select shots on the board.',
    };
  }

  /** A picture of the film itself; nothing for one that lies elsewhere or can't be drawn. */
  const own = async (named: string): Promise<ImageBlock | undefined> => {
    // An absolute name replaces the folder in resolve: /etc/hostname.jpg stays as it is and fails
    // isWithin before the disk is asked. An empty name would resolve to the folder itself, which
    // is why `named` is tested too. A drawing error is caught here, so one bad file costs its own
    // picture and not the whole review.
    const path = resolve(folder, named);
    return named && isWithin(folder, path) && (await isFile(path)) ? shown(path, 1100, 80).catch(() => undefined) : undefined;
  };
  const blocks: (TextBlock | ImageBlock)[] = [];
  const unreadable: string[] = [];
  let [reviewed, withSketch] = [0, 0];
  // Blocks are pushed in reading order, because each text refers to the picture just before it.
  // The sketch comes ahead of the still so that the model knows the intended framing when it sees
  // the result. `reviewed` counts stills alone.
  for (const target of targets) {
    const { code, compositionLock } = target;
    const sketch = await own(target.sketch);
    if (sketch) {
      const bound = compositionLock ? ' (kompositionsgebunden — sie bestimmt die Bildaufteilung).' : '.';
      blocks.push(sketch, text(`Das ist die SKIZZE/Referenz von Shot ${code}${bound} Das NÄCHSTE Bild ist, was daraus gerendert wurde.`));
      withSketch += 1;
    }
    const still = await own(target.src);
    if (still) {
      blocks.push(still, text(yardstick(target)));
      reviewed += 1;
    } else unreadable.push(code);
  }
  if (!blocks.length) return { error: `Could not read any of those images (${unreadable.join(', ')}).` };

  // Counts every target whose sketch was not shown, including one whose sketch file could not be
  // read. With three targets and one sketch this is 2.
  const withoutSketch = targets.length - withSketch;
  // Beside pictures a model gets to read nothing but these words.
  const closing = [
    targets.some(({ story }) => story) && CONTENT_CHECK,
    withSketch && FRAMING_CHECK,
    withoutSketch && withoutSketches(withoutSketch),
    unknownCodes.length && `No shot is called ${unknownCodes.join(', ')}: list_shots shows the exact codes.`,
    withoutImage.length && `${withoutImage.length} of them have no image yet: ${firstOf(withoutImage)}.`,
    `${JUDGEMENT}${note ? ` (${note})` : ''}${unreadable.length ? ` Could not read: ${unreadable.join(', ')}.` : ''}`,
  ];
  // Conditions that don't hold leave false, 0 or undefined in `closing`; flatMap drops those and
  // wraps the rest as text blocks. The counts beside __imageBlocks are for the caller, so whatever
  // the model must know has to be in the words.
  return { __imageBlocks: [...blocks, ...closing.flatMap((words) => (words ? text(words) : []))], reviewed, withSketch, withoutSketch };
};

const GONE = 'fehlt auf der Platte';

/** What was measured of a shot, in short. */
function brief({ code, shotDur, voText, voPlanSec = 0, videoRel, videoFehlt, videoProbe, voRel, voFehlt, voProbe }: MediaRow): ToolResult {
  // A width or height of 0 or none shows as ?, so a probe with 9.2 seconds and no size reads "9.2
  // s, ?x?".
  const clip = videoProbe && `${videoProbe.dur} s, ${videoProbe.w || '?'}x${videoProbe.h || '?'}, Ton: ${videoProbe.hasAudio ? 'ja' : 'nein'}`;
  // Tells a line that waits for its recording from a shot with nothing to say; a text of spaces
  // counts as nothing.
  const unspoken = voText?.trim() ? 'nicht gesprochen' : '—';
  return {
    shot: code,
    clip: videoRel ? (videoFehlt ? GONE : clip) : '—',
    shotDauer: shotDur,
    stimme: voRel ? (voFehlt ? GONE : `${voProbe?.dur ?? 0} s`) : unspoken,
    schnittPlant: voPlanSec,
  };
}

const [USUAL, MOST] = [24, 60];

const reviewShotMedia: FreeTool = async (input, { ctx: { proj, folder }, signal }, studio) => {
  const { ffmpeg } = studio;
  if (!proj) return noFilm({ folder });
  // Every number in the report comes from measuring, so without ffmpeg the tool stops here and
  // doesn't fall back on stored durations.
  if (!ffmpeg) return { error: 'ffmpeg is not available in this build, so nothing can be measured on disk.' };
  const names = namesIn(input, 'shots');
  // A spoken line is enough even with no file, so that a missing recording can be reported.
  const hasMedia = (shot: Shot): boolean => shot.video !== '' || shot.voAudio !== '' || shotHasLine(shot);
  // Naming shots replaces the media test: a named shot is taken even if it has nothing to measure.
  const isMeant = names.length ? namedBy(proj, names) : hasMedia;
  const shots = boardShots(proj).filter(isMeant);
  if (!shots.length) {
    return {
      measured: 0,
      note: names.length ? 'No shot matched those codes — check them with list_shots.' : 'Nothing to measure: no shot has a clip, a recording or a spoken line yet.',
    };
  }
  // Missing or 0 falls back to 24, 100 is cut to 60, and -5 is raised to 1. Rounding comes before
  // the lower bound, so 0.4 becomes 0 and then 1.
  const limit = Math.min(MOST, Math.max(1, Math.round(readNumber(input.limit) || USUAL)));
  const rows = await measureShots(studio, ffmpeg, folder, proj, shots.slice(0, limit), signal);
  const report = buildReport(rows);
  // Taken from the rows that came back: 30 shots with the usual limit and 24 rows leave 6, and the
  // note tells the model how to reach them. At 0 the note is left out.
  const left = shots.length - rows.length;
  const unknownCodes = namingNone(proj, names, shots);
  return {
    measured: rows.length,
    summary: report.summary,
    shots: rows.map(brief),
    hint: reportHint(report),
    ...(report.findings.length && { findings: report.findings }),
    ...(unknownCodes.length && { unknownCodes }),
    ...(left && { note: `${left} further shot(s) were not measured in this batch — raise \`limit\` or name them in \`shots\`.` }),
  };
};

/**
 * `satisfies` checks the names against FreeTools and still keeps the exact keys in the type, so
 * the table that spreads this group knows which tools it brings.
 */
export const lookingTools = {
  read_reference_image: readReferenceImage,
  review_shot_images: reviewShotImages,
  review_shot_media: reviewShotMedia,
} satisfies Partial<FreeTools>;
