/*
 * Turns an agent's call into one MP4 and tells what went into it. `run` makes a wish from the
 * arguments, with `requested` reading the scope and `fileNameFrom` the name, lets `exportFilm`
 * render it, and measures the file before it reports success. `shownOf` and `isThere` serve the
 * case that a client gives up: the finished answer goes to a later equal call only while the film
 * says the same and the file is still the one that was made.
 */
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { z } from 'zod';
import { exportName, startInBytes } from '../../core/fileNames.ts';
import type { Dict } from '../../core/values.ts';
import { ifThere } from '../../files/ifThere.ts';
import { EXPORT_SIZES, USUAL_EXPORT } from '../../film/shape.ts';
import { filmOrder } from '../../project/film-order.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { SELECTION_WORDS, type CutRequest } from '../../project/shotSlots/index.ts';
import { cutItem, isSeen } from '../../render/cutItems.ts';
import { exportFilm } from '../../render/exportFilm.ts';
import { tool } from '../tool.ts';

/** Nobody has marked anything for an agent, but an act is named in many ways. */
const requested = (scope: string): CutRequest =>
  SELECTION_WORDS.includes(scope.toLowerCase()) ? { scope } : { act: scope };

/** Letters of every script stay: cuts that are all called "movie" would take each other's place. */
const fileNameFrom = (name: string): string =>
  startInBytes(exportName(name.slice(0, 200).normalize('NFC').toLowerCase()).replace(/^_+|_+$/g, '').slice(0, 50), 100) || 'movie';

/** All that an export is made of: a film that says the same would come out the same. */
async function shownOf(folder: string): Promise<string> {
  // Of the workspace just the aspect counts; its other settings may change without making a
  // finished export stale.
  const { name, acts, grade, cutGenre, workspace: { aspect } } = await loadProject(folder);
  // Taken in film order and after `isSeen`, so moving a shot changes the text, and so does a new
  // length, say 3 seconds for 2.
  const shots = filmOrder(acts, { keep: isSeen }).map((entry) => [entry.shot.code, cutItem(entry)]);
  // Titles of acts belong in here because `scope` can pick an act by its title: after a renaming
  // the same call may mean another part of the film.
  return JSON.stringify([name, acts.map((act) => [act.title, act.name]), grade, cutGenre, aspect, shots]);
}

/** Another export may have taken the name of a film since, or somebody the film away. */
const isThere = async ({ absolutePath, bytes }: Dict): Promise<boolean> =>
  typeof absolutePath !== 'string' || (await ifThere(stat(absolutePath)))?.size === bytes;

/**
 * `isThere` compares sizes in bytes: if a 720p export has taken the name of the 480p one, the
 * sizes differ and the 480p film is made anew. An answer without a path, such as an error, has no
 * file to lose and holds.
 */
export const exportTools = [
  tool('zemro_export_film', {
    description:
      'Assemble the shots (each one’s clip where present, else its still) into one MP4 in the project’s export/ folder, with the colour grade baked in and ' +
      'clip sound ducked under the voice-over. Shots follow the real film order (main line, inserts behind their anchors); narrowing never reorders. FREE: ' +
      'FFmpeg runs locally. Note: the MCP export is a hard cut — no crossfades, burned subtitles or loudness pass (use the app’s Editing window for those). ' +
      'If you give up waiting, the export goes on: the same call again gets its answer.',
    outlasts: { shows: shownOf, holds: isThere },
    schema: {
      resolution: z.string().optional().describe(`One of: ${EXPORT_SIZES.join(', ')}. Default ${USUAL_EXPORT}.`),
      cutTemplate: z.string().optional().describe('The cut rhythm; default the project’s own.'),
      scope: z.string().optional().describe('One act only: "act 2", or its title.'),
      shots: z.array(z.string()).optional().describe('Only these shots, by code or id.'),
      name: z.string().optional().describe('The file’s name; default the project’s, and of a part of the film also what is in it.'),
    },
    async run({ resolution, cutTemplate, scope = '', shots = [], name = '' }, { film, machine, stopped }) {
      if (!machine.ffmpeg) return { error: 'ffmpeg is not available in this environment — cannot render the film.' };
      // A name the agent gives is used as the file's name, so "My Film: Part 2!" becomes
      // my_film_part_2. The project's own goes in as `filmName`, to which the export of one act
      // adds what is in it.
      const called = name ? { fileName: fileNameFrom(name) } : { filmName: fileNameFrom((await loadProject(film.folder)).name) };
      // A list of shots wins: `scope` isn't looked at as soon as one shot is named.
      const wish = { resolution, cutTemplate, ...called, isPlain: true, ...(shots.length ? { shots } : requested(scope.trim())) };
      const made = await exportFilm(machine, film, wish, () => undefined, stopped);
      if (made.error !== undefined) return { error: made.error };

      // Empty lists of `missing` and `notices` don't reach the answer: their length is 0, and
      // spreading 0 adds no field.
      const { outPath, stats: { segments, voices }, notices, missing, cut, width, height } = made;
      const { size: bytes } = await stat(outPath);
      // Rendering without an error doesn't prove a film, so an empty file is told as a failure.
      if (!bytes) return { error: 'the film was assembled but the output file came out empty.' };
      const file = `export/${basename(outPath)}`;
      return {
        file,
        absolutePath: outPath,
        shots: segments,
        voiceOvers: voices,
        resolution: `${width}x${height}`,
        cutTemplate: cut,
        bytes,
        ...(missing.length && { missing }),
        ...(notices.length && { notices }),
        note:
          `Assembled ${segments} shot(s) into ${file} (${Math.round(bytes / 1024)} KB). Numeric colour grade baked in; clip audio ducked under any ` +
          'voice-over. NOT applied here: LUT (.cube) and match-to-reference grades, crossfades, burned subtitles, loudness pass — use the app’s Editing ' +
          'window for those.',
      };
    },
  }),
];
