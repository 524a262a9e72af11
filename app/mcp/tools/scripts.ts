/*
 * Turns a storyboard PDF or a script into shots of the open film by way of a language model. Both
 * tools check the input, put together an order, and without `confirm` stop at a dry run that only
 * counts. With it, `drawingsIntoFilm` or `scriptIntoFilm` does the reading and the writing, and a
 * failure of theirs is returned unchanged. What was read before a break-off is kept, so both dry
 * runs count only what is still to be paid for. The PDF tool wants the key even for its dry run,
 * the script tool only for the real one.
 */
import { readFile } from 'node:fs/promises';
import { z } from 'zod';
import { drawingsIntoFilm } from '../../ai/storyboard/drawingsIntoFilm.ts';
import { isForOpenai } from '../../ai/storyboard/index.ts';
import { oddlyImported, planScript, scriptIntoFilm } from '../../ai/storyboard/scriptIntoFilm.ts';
import { scriptReader } from '../../ai/storyboard/scriptReader.ts';
import { isFile } from '../../files/exists.ts';
import { countPages } from '../../files/pdf.ts';
import { presetFor, presetSaying } from '../../film/directorPrompts/choice.ts';
import { readSource, SHORTEST_SCRIPT } from '../../intake/script/source.ts';
import { accountOf } from '../../intake/storyboardPdf/account.ts';
import { pagesPaidFor } from '../../intake/storyboardPdf/paidPages.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { loadApiKey } from '../../settings/keyVault.ts';
import { readLearnedStyles } from '../../settings/learnedStyles.ts';
import { presetFolder } from '../../settings/presetHandlers.ts';
import { getAllPresets } from '../../settings/presetStore.ts';
import { readSetting } from '../../settings/settings.ts';
import { confirmSchema } from '../paidRun.ts';
import { projectStatusIfReadable } from '../projectStatus.ts';
import { noKey } from '../spending.ts';
import { tool } from '../tool.ts';

/** What a language model reads for money. Its tokens go to the user's own account there, and the cap knows nothing of them. */

const NO_FILE = 'No such file: ';

export const scriptTools = [
  tool('zemro_import_storyboard_pdf', {
    description:
      'PAID (tokens of the user’s Claude key). Read a drawn storyboard PDF page by page with Claude vision and turn each panel into a shot: image, ' +
      'framing, notes. DEFAULT IS A DRY RUN that counts the pages and vision reads. Nothing goes into the film while pages can’t be read: the same call ' +
      'again pays only for these.',
    schema: {
      path: z.string().describe('Absolute path to the storyboard PDF.'),
      name: z.string().optional().describe('Optional film/act name for the imported shots.'),
      confirm: confirmSchema,
    },
    isPaidInTokens: true,
    async run({ path, name = '', confirm: isConfirmed }, { machine, film, isStopping }) {
      const pdfPath = path.trim();
      if (!pdfPath) return { error: 'Pass `path` — the storyboard PDF.' };
      if (!(await isFile(pdfPath))) return { error: NO_FILE + pdfPath };
      const apiKey = loadApiKey(machine);
      if (!apiKey) return { error: `${noKey(machine, 'Anthropic (Claude)')} The page reader uses Claude vision.` };
      // `mayAsk` is a function, so it tells whether the call is being stopped at the moment it is
      // asked, not how things stood when the order was made.
      const order = { pdfPath, apiKey, model: 'claude-sonnet-4-6', name, mayAsk: () => !isStopping() };
      if (!isConfirmed) {
        // Pages that can't be counted become 0, which the answer shows as "unknown" and "several"
        // and not as a free run.
        const pages = await countPages(await readFile(pdfPath)).catch(() => 0);
        // Of 12 pages with 5 already paid for, 7 remain. The floor of 0 matters when the pages
        // couldn't be counted but some had been paid for.
        const reads = Math.max(0, pages - (await pagesPaidFor(machine.userData, order)));
        return {
          dryRun: true,
          op: 'storyboard_pdf',
          file: pdfPath,
          pages: pages || 'unknown',
          note:
            `DRY RUN — pass confirm:true to read the storyboard with Claude vision (${pages ? reads : 'several'} page vision read(s)). ` +
            'Token spend (Claude) is billed to your API account and is NOT covered by the $ session cap.',
        };
      }
      // Drawings are always added; this tool has no way to replace what the film holds.
      const read = await drawingsIntoFilm(machine, film, order, { isReplacing: false });
      if (!read.ok) return read;
      const { shotCount: shots, unreadPages } = read;
      // `unreadPages` is there only if some pages were left out. The account of them then follows
      // without its first entry, as the note has an opening sentence of its own.
      return {
        imported: true,
        shots,
        ...(unreadPages.length && { unreadPages }),
        note: [`Storyboard read and imported (${shots} shot(s) added to the project).`, ...(unreadPages.length ? accountOf(read).slice(1) : [])].join(' '),
      };
    },
  }),

  tool('zemro_import_script', {
    description:
      'PAID (tokens of the user’s Claude or OpenAI key). Parse a script file (TXT, MD, PDF, DOCX, Fountain) and turn it into shots in the open project ' +
      'through the AI storyboard generator. DEFAULT IS A DRY RUN that returns the plan: detected films, number of AI calls, approximate input tokens. ' +
      'When a call breaks off, nothing is in the film yet and what it had read is kept: the same call again pays only for the rest. ' +
      'So does a call for a script that broke off in the app; options that you leave out are as it was begun, and another one has all of it read anew.',
    schema: {
      path: z.string().describe('Absolute path to the script.'),
      mode: z
        .enum(['append', 'replace'])
        .optional()
        .describe('append (default) = add to the open project; replace = swap its acts/shots (cast, mood board, budget are kept; the app’s Tools → Backups has the old acts)'),
      film: z.number().int().optional().describe('0-based index of one film when the document holds more than one.'),
      presetId: z.string().optional().describe('A director style by id or name (default: the film’s, else the app’s).'),
      model: z.string().optional().describe('The AI model id (default: the app’s default).'),
      detail: z.enum(['balanced', 'detailed', 'maximum']).optional().describe('The shot density (default: detailed).'),
      targetSec: z.number().optional().describe('The target total length in seconds across the whole script (0 = none).'),
      additionalContext: z.string().optional().describe('Extra direction, sent with every part.'),
      confirm: confirmSchema,
    },
    isPaidInTokens: true,
    // A call that leaves `mode` out and one that says "append" come out the same here, so they
    // count as one request. The default must match the one in `run`.
    asOne: ({ mode = 'append', ...rest }) => ({ ...rest, mode }),
    async run({ path, mode = 'append', film, presetId = '', model: wanted, detail, targetSec, additionalContext, confirm: isConfirmed }, call) {
      // `film` among the arguments is an index into the document, so the open film is reached as
      // `call.film` and only its folder is taken out here.
      const { machine, film: { folder }, signal, stopped } = call;
      if (!(await isFile(path))) return { error: `Script file not found: ${path}` };
      const { text, films } = await readSource(path, film);
      if (text.trim().length < SHORTEST_SCRIPT) return { error: 'Script text too short / empty after parsing.' };
      const hasSeveral = films.length > 1;
      // With three films the indexes 0 to 2 pass, and 3 or -1 finds nothing. A document with a
      // single film isn't checked, whatever index was given.
      if (hasSeveral && film !== undefined && !films[film]) return { error: `film index out of range (0..${films.length - 1})` };

      const presets = getAllPresets(presetFolder(machine));
      const { ai, cutGenre } = await loadProject(folder);
      // Three sources for the style: the one asked for, the film's own and the app's default.
      // Which one counts is decided in `presetFor`.
      const preset = presetFor(presets, { asked: presetId, ofFilm: ai.preset, usual: readSetting(machine, 'defaultPreset') });
      // A style without a prompt is refused too, since there would be nothing to tell the model.
      if (!preset?.systemPrompt) return { error: `Preset not found: ${presetId || preset?.id}` };
      const { model, apiKey } = scriptReader(machine, wanted);
      // `systemPrompt` is filled only if a style was named in this call, while `usualPrompt`
      // always is. That keeps a choice apart from a default, so a script that broke off can go on
      // in the manner it was begun in unless another style is asked for.
      const order = {
        script: text, apiKey, model, detail, additionalContext, targetSec,
        systemPrompt: presetId.trim() && preset.systemPrompt,
        usualPrompt: preset.systemPrompt,
        cutStyle: cutGenre,
        styles: readLearnedStyles(machine.userData) ?? [],
      };
      // Made for a confirmed call as well, because the plan is what gets carried out below.
      const plan = await planScript(folder, order);
      // `calls` can be more than the missing parts, as writing the film's look is a request too.
      const { calls, inFilm, manner, missing } = plan;
      if (!isConfirmed) {
        // The style is looked up from the prompt the plan will really use, which may differ from
        // the preset chosen above when a script is resumed.
        const style = presetSaying(presets, manner.systemPrompt);
        // The tokens are a rough guess of four characters each, rounded up: 10,001 characters give
        // 2,501. They cover the whole text, even if parts of it have been read, whereas `chunks`
        // counts only the missing ones.
        return {
          dryRun: true,
          file: path,
          chars: text.length,
          estInputTokens: Math.ceil(text.length / 4),
          films: films.map(({ title, durationSec }, index) => ({ index, title: title || `Film ${index + 1}`, durationSec: durationSec || 0 })),
          importing: !hasSeveral ? 'single film' : film === undefined ? 'ALL films together (pass film:<index> to pick one)' : `film #${film}`,
          chunks: missing.length,
          calls,
          model,
          presetId: style.id,
          presetName: style.name,
          detail: manner.detail,
          targetSec: manner.targetSec,
          mode,
          targetProject: folder,
          note:
            `DRY RUN — pass confirm:true to generate: ${calls} AI call(s), spends tokens. NOTE: token spend (Claude/OpenAI) is billed to your own API ` +
            'account and is NOT covered by the $ session spend cap — only image/video/voice generation is. On a very large script this can be many chunk calls.' +
            (inFilm && mode === 'append' ? ' The film has this script already: scenes whose shots are there would get them twice.' : ''),
        };
      }
      // Checked only now, so that a plan can be had without a key. The model decides which
      // provider's key is named.
      if (!apiKey) return { error: noKey(machine, isForOpenai(model) ? 'OpenAI' : 'Anthropic/Claude') };
      // Both ways of breaking off are passed on: `stopped` and the `signal` of the call.
      const made = await scriptIntoFilm(machine.web, call.film, plan, { isReplacing: mode === 'replace' }, { stopped, inHand: signal });
      if (!made.ok) return made;
      const { addedActs, isReplaced, leftOut } = made;
      const note = oddlyImported(made, mode === 'replace');
      // `mode` tells what was really done, not what was asked for. `leftOut` and `note` appear
      // only when there is something to say.
      return {
        generated: true,
        mode: isReplaced ? 'replace' : 'append',
        addedActs,
        ...(leftOut.length && { leftOut }),
        ...(note && { note }),
        project: await projectStatusIfReadable(folder),
      };
    },
  }),
];
