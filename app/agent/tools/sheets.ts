import { asText, isDict, listOrEmpty, type Dict } from '../../core/values.ts';
import { CANCELLED } from '../../core/answers.ts';
import { hundredths } from '../../core/rounding.ts';
import { namesIn, wordsIn } from '../../edits/reading.ts';
import { mediaFile } from '../../files/mediaFile.ts';
import { objectionToSheet } from '../../generation/sheets/index.ts';
import { makeSheetInFilm } from '../../generation/sheets/intoFilm.ts';
import { forgetOpenSheets, planSheet, planTold, sheetPrice, type SheetPlan } from '../../generation/sheets/plan.ts';
import type { SheetKind } from '../../generation/sheets/types.ts';
import { paintersForAgent } from '../../providers/agentModel.ts';
import { payableImageModels } from '../../settings/modelLists.ts';
import { defaultImageModel } from '../../settings/settings.ts';
import type { ToolResult } from '../types.ts';
import { FILM_CHANGED } from './changing.ts';
import { answer, inFilm, onFilm, outcome } from './paying.ts';

type Entry = {
  concept: string;
  name: string;
  /** Those that are asked for, if any are. */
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

/** The sheets that a call asks for. */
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
    return [{ concept, name: wordsIn(entry, 'name'), views: own.length ? own : namesIn(input, 'views'), seedImage, place }];
  });
}

/** The first number that names no picture: the sheet would show somebody else. */
async function numberOfNone(folder: string, entries: readonly Entry[]): Promise<number | undefined> {
  for (const { place, seedImage } of entries) {
    if (place !== undefined && !(await mediaFile(folder, seedImage, 'picture'))) return place;
  }
  return undefined;
}

type Planned = Entry & { nth: number; plan: SheetPlan };

/** What each of them comes to; why nothing is ordered where one is unclear. */
async function planned(folder: string, kind: SheetKind, entries: readonly Entry[]): Promise<Planned[] | string> {
  const all: Planned[] = [];
  const isAlike = (one: Entry) => (other: Entry) => one.name === other.name && one.concept === other.concept;
  for (const [index, entry] of entries.entries()) {
    const nth = entries.slice(0, index).filter(isAlike(entry)).length;
    const plan = await planSheet(folder, { kind, ...entry, beginsAtFront: true, nth });
    if (!plan.ok) return plan.error;
    all.push({ ...entry, nth, plan });
  }
  return all;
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
    const all = await planned(turn.ctx.folder, kind, entries);
    if (typeof all === 'string') return answer({ error: all });
    const forget = (): Promise<void> => forgetOpenSheets(turn.ctx.folder, all.map(({ plan }) => plan.call));
    const sheets = all.filter(({ plan }) => plan.count || !plan.joins);
    if (!sheets.length) {
      await forget();
      return answer({ skipped: true, note: 'The same call has made all of this already. Once more makes it anew.' });
    }
    for (const { plan: { views, seedImage }, concept } of sheets) {
      const wish = { kind, concept, views, seedImage, modelKey: front.key, editModelKey: others.key };
      const error = await objectionToSheet(studio, turn.ctx.folder, wish);
      if (error !== undefined) return answer({ error });
    }
    const costOf = (plan: SheetPlan, count: number): number => sheetPrice(plan, count, front.cost, others.cost);
    const total = sheets.reduce((sum, { plan }) => sum + plan.views.length, 0);
    const estCost = hundredths(sheets.reduce((sum, { plan }) => sum + costOf(plan, plan.count), 0));

    const run = () =>
      onFilm(turn, studio, async (film, job) => {
        const told: ToolResult[] = [];
        const stop = AbortSignal.any([turn.signal, job.signal]);
        let isStopped = false;
        /** Why nobody further is begun: all would end the same way. */
        let endedBy: string | undefined;
        let [done, cost] = [0, 0];
        const lost = { inARow: 0 };
        for (const { plan, place: _, ...entry } of sheets) {
          isStopped ||= stop.aborted;
          if (isStopped || endedBy !== undefined) break;
          const { name, concept } = entry;
          // Whoever was meant at the click may be called otherwise by now.
          const charId = name ? plan.owner?.id : undefined;
          const wish = { kind, ...entry, charId, beginsAtFront: true, modelKey: front.key, editModelKey: others.key };
          const before = done;
          const sheet = await makeSheetInFilm(studio, film, wish, {
            signal: stop,
            lost,
            isOneOfSeveral: all.length > 1,
            onProgress(step) {
              studio.send('charsheet:progress', step);
              if (step.phase === 'generating') turn.emit({ type: 'progress', done: before + step.current, total });
            },
          });
          done += plan.views.length;
          endedBy = sheet.endedBy;
          // Whoever cancels a sheet on the board means those after it too.
          isStopped ||= sheet.ok ? sheet.results.some((result) => 'error' in result && result.error === CANCELLED) : sheet.error === CANCELLED;
          if (!sheet.ok) {
            told.push({ name: name || concept.slice(0, 30), error: sheet.error || 'failed' });
            continue;
          }
          const made = sheet.results.filter((result) => 'path' in result).length;
          const [why] = sheet.results.flatMap((result) => ('error' in result ? result.error : []));
          cost += costOf(plan, sheet.results.filter((result) => 'path' in result && !result.fromSeed).length);
          told.push(
            sheet.unsaved === undefined
              ? { name: sheet.name, views: made, failed: sheet.results.length - made, ...(why !== undefined && { why }) }
              : { name: sheet.name, error: `images were generated but the ${kind} could not be saved: ${sheet.unsaved}`, files: sheet.references },
          );
        }
        turn.emit(FILM_CHANGED);
        const created = told.filter(({ error }) => error === undefined).length;
        const notBegun = endedBy === undefined ? 0 : sheets.length - told.length;
        if (told.length === sheets.length && told.every(({ error, failed }) => error === undefined && !failed)) await forget();
        const notes = [
          (isStopped || stop.aborted) && `stopped partway through — kept the ${words.list} already finished`,
          notBegun && `${notBegun} further ${words.list} were not begun: ${endedBy}`,
          kind === 'location' && created && LOCATION_READY,
        ];
        const note = notes.find(Boolean);
        const result = { [`${words.list}Created`]: created, [words.list]: told, cost, ...(note && { note }), ...(modelNote && { modelNote }) };
        return outcome(created, told, result);
      });
    const count = sheets.reduce((sum, { plan }) => sum + plan.count, 0);
    const fronts = sheets.reduce((sum, { plan }) => sum + sheetPrice(plan, plan.count, 1, 0), 0);
    const makers = { ...(fronts && { [front.key]: fronts }), ...(count > fronts && { [others.key]: count - fronts }) };
    const whose = sheets.flatMap(({ plan }) => planTold(plan) ?? []);
    const card = { count, chars: sheets.length, ...(whose.length && { whose }), estCost, model: fronts ? front.key : others.key, makers, modelNote };
    return { confirm: { kind: words.kind, shotIds: [], card, run } };
  });

export const generateCharacterSheet = sheetTool('character');
export const generateLocationSheet = sheetTool('location');
