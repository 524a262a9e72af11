import { asText, isDict, listOrEmpty, type Dict } from '../../core/values.ts';
import { CANCELLED } from '../../core/answers.ts';
import { hundredths } from '../../core/rounding.ts';
import { namesIn, wordsIn } from '../../edits/reading.ts';
import { mediaFile } from '../../files/mediaFile.ts';
import { makeSheetInFilm } from '../../generation/sheets/intoFilm.ts';
import type { SheetKind } from '../../generation/sheets/types.ts';
import { viewsOf } from '../../generation/sheets/views.ts';
import { paintersForAgent } from '../../providers/agentModel.ts';
import { payableImageModels } from '../../settings/modelLists.ts';
import { defaultImageModel } from '../../settings/settings.ts';
import type { ToolResult } from '../types.ts';
import { FILM_CHANGED } from './changing.ts';
import { answer, inFilm, onFilm, outcome } from './paying.ts';

type Entry = {
  concept: string;
  name: string;
  views: string[];
  seedImage?: string;
  /** The number that names its picture. */
  place?: number;
};

const KINDS = Object.freeze({
  character: {
    kind: 'charsheet',
    list: 'characters',
    nothing:
      'Describe at least one character (a `concept`) to build a sheet for — e.g. "weathered forest ranger, late 20s, shapeshifter, worn leather, amber eyes".',
  },
  location: {
    kind: 'locsheet',
    list: 'locations',
    nothing:
      'Describe at least one room/location (a `concept`) to build a sheet for — e.g. "1950s American diner, long counter with stools along the right wall, red ' +
      'vinyl booths down the left, checkerboard floor, neon in the windows".',
  },
} as const);

/** The sheets that a call asks for, each with the views it will really get. */
function entriesIn(input: Dict, kind: SheetKind, attachments: readonly string[]): Entry[] {
  const listed = listOrEmpty(input[KINDS[kind].list] as unknown[]).filter(isDict);
  return (listed.length ? listed : [input]).flatMap((entry) => {
    const concept = wordsIn(entry, 'concept');
    const { seedAttachmentIndex: index } = entry;
    const number = typeof index === 'number' ? index : Number(asText(index).trim() || NaN);
    const place = number >= 0 ? number : undefined;
    const seedImage = place === undefined ? undefined : attachments[place];
    if (!concept && !(kind === 'location' && place !== undefined)) return [];
    // Models also name them once for everybody, and leave each one's own list empty.
    const own = namesIn(entry, 'views');
    const named = own.length ? own : namesIn(input, 'views');
    // All other views of a person are made from the front.
    const views = viewsOf(kind, kind === 'character' && named.length ? ['front', ...named] : named);
    return [{ concept, name: wordsIn(entry, 'name'), views, seedImage, place }];
  });
}

/** The first number that names no picture: the sheet would show somebody else. */
async function numberOfNone(folder: string, entries: readonly Entry[]): Promise<number | undefined> {
  for (const { place, seedImage } of entries) {
    if (place !== undefined && !(await mediaFile(folder, seedImage, 'picture'))) return place;
  }
  return undefined;
}

const LOCATION_READY =
  'Location sheet ready — tag the shots that play there with set_shot_location, then (re)generate their images on a reference/edit model so the room stays ' +
  'consistent.';

const sheetTool = (kind: SheetKind) =>
  inFilm(async (input, proj, turn, studio) => {
    const words = KINDS[kind];
    const entries = entriesIn(input, kind, turn.conversation.attachments);
    if (!entries.length) return answer({ error: words.nothing });
    const none = await numberOfNone(turn.ctx.folder, entries);
    if (none !== undefined) {
      return answer({ error: `There is no picture with seedAttachmentIndex ${none} in this chat. Take the number that stands beside the picture, or ask the user to attach it again.` });
    }
    const models = payableImageModels(studio);
    if (!models.length) return answer({ error: 'No image key is set. Ask the user to add one in Settings → API Keys.' });
    const painters = paintersForAgent(models, proj, {
      named: wordsIn(input, 'model'), namedForOthers: wordsIn(input, 'editModel'), modelReason: wordsIn(input, 'modelReason'), usual: defaultImageModel(studio),
    });
    if ('unknown' in painters) return answer({ error: `No image model matches "${painters.unknown}". Call list_models, then pass an exact key.` });
    const { front, others, note: modelNote } = painters;
    const costOf = ({ seedImage }: Entry, views: number): number => (seedImage || !views ? 0 : front.cost) + Math.max(0, views - 1) * others.cost;
    const total = entries.reduce((sum, { views }) => sum + views.length, 0);
    const estCost = hundredths(entries.reduce((sum, entry) => sum + costOf(entry, entry.views.length), 0));

    const run = () =>
      onFilm(turn, studio, async (film, job) => {
        const told: ToolResult[] = [];
        const stop = AbortSignal.any([turn.signal, job.signal]);
        let isStopped = false;
        /** Why nobody further is begun: all would end the same way. */
        let endedBy: string | undefined;
        let [done, cost] = [0, 0];
        const lost = { inARow: 0 };
        for (const entry of entries) {
          isStopped ||= stop.aborted;
          if (isStopped || endedBy !== undefined) break;
          const { name, concept, views, seedImage } = entry;
          const wish = { kind, concept, views, seedImage, modelKey: front.key, editModelKey: others.key };
          const before = done;
          const sheet = await makeSheetInFilm(studio, film, wish, {
            name,
            signal: stop,
            lost,
            onProgress(step) {
              studio.send('charsheet:progress', step);
              if (step.phase === 'generating') turn.emit({ type: 'progress', done: before + step.current, total });
            },
          });
          done += views.length;
          endedBy = sheet.endedBy;
          // Whoever cancels a sheet on the board means those after it too.
          isStopped ||= sheet.ok ? sheet.results.some((result) => 'error' in result && result.error === CANCELLED) : sheet.error === CANCELLED;
          if (!sheet.ok) {
            told.push({ name: name || concept.slice(0, 30), error: sheet.error || 'failed' });
            continue;
          }
          const made = sheet.results.filter((result) => 'path' in result).length;
          cost += costOf(entry, made);
          told.push(
            sheet.unsaved === undefined
              ? { name: sheet.name, views: made, failed: sheet.results.length - made }
              : { name: sheet.name, error: `images were generated but the ${kind} could not be saved: ${sheet.unsaved}`, files: sheet.references },
          );
        }
        turn.emit(FILM_CHANGED);
        const created = told.filter(({ error }) => error === undefined).length;
        const notBegun = endedBy === undefined ? 0 : entries.length - told.length;
        const notes = [
          (isStopped || stop.aborted) && `stopped partway through — kept the ${words.list} already finished`,
          notBegun && `${notBegun} further ${words.list} were not begun: ${endedBy}`,
          kind === 'location' && created && LOCATION_READY,
        ];
        const note = notes.find(Boolean);
        const result = { [`${words.list}Created`]: created, [words.list]: told, cost, ...(note && { note }), ...(modelNote && { modelNote }) };
        return outcome(created, told, result);
      });
    // A picture that is there is the first view, and nobody orders it.
    const seeds = entries.filter(({ seedImage }) => seedImage).length;
    const card = { count: total - seeds, chars: entries.length, estCost, model: front.key, modelNote };
    return { confirm: { kind: words.kind, shotIds: [], card, run } };
  });

export const generateCharacterSheet = sheetTool('character');
export const generateLocationSheet = sheetTool('location');
