import { readFile } from 'node:fs/promises';
import { messageOf } from '../../core/answers.ts';
import { lastPathPart } from '../../core/fileNames.ts';
import { drawingsIntoFilm } from '../../ai/storyboard/drawingsIntoFilm.ts';
import { behindTold } from '../../ai/storyboard/intoFilm.ts';
import { noFilm } from '../../edits/views/index.ts';
import { countPages } from '../../files/pdf.ts';
import { accountOf } from '../../intake/storyboardPdf/account.ts';
import { storyCoverageWarning } from '../../intake/storyboardPdf/attach.ts';
import { pagesPaidFor } from '../../intake/storyboardPdf/paidPages.ts';
import { isClaudeKey } from '../../llm/claudeModels.ts';
import { loadApiKey } from '../../settings/keyVault.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { WAY_BACK } from '../../project/wayBack.ts';
import { readSetting } from '../../settings/settings.ts';
import { fileFor } from './paths.ts';
import { answer, onFilm } from './paying.ts';
import { NO_FILE, STOPPED } from './scripts.ts';
import type { PaidTool } from './tool.ts';

const PDF = [{ name: 'PDF', extensions: ['pdf'] }];
const USUAL_READER = 'claude-sonnet-4-6';

/** A storyboard that was drawn by hand: each of its pages is looked at for money. */
export const importDrawings: PaidTool = async (input, turn, studio) => {
  const { ctx, signal, emit } = turn;
  if (!ctx.proj || !ctx.folder) return answer(noFilm(ctx));
  const apiKey = loadApiKey(studio);
  if (!apiKey) return answer({ error: 'No Claude API key set — the page reader uses Claude vision (add one in Settings).' });
  try {
    const pdfPath = await fileFor(turn, studio, input.path, { title: 'Choose a hand-drawn storyboard PDF', kinds: PDF });
    if (!pdfPath) return answer(NO_FILE);
    if (!/\.pdf$/i.test(pdfPath)) return answer({ error: 'Storyboard import needs a PDF file.' });
    if (signal.aborted) return answer(STOPPED);
    const counted = await countPages(await readFile(pdfPath)).catch(messageOf);
    if (typeof counted === 'string') return answer({ error: `Could not open the PDF: ${counted}` });
    if (!counted) return answer({ error: 'The PDF has no readable pages (it may be image-only, empty or password-protected).' });

    const mode = input.mode === 'replace' ? 'replace' : 'append';
    const replaced = mode === 'replace' ? boardShots(ctx.proj).length : 0;
    const chosen = readSetting(studio, 'storyboardReadModel');
    const model = isClaudeKey(chosen) ? chosen : USUAL_READER;
    const pages = counted - (await pagesPaidFor(studio.userData, { pdfPath }));
    if (signal.aborted) return answer(STOPPED);
    return {
      confirm: {
        kind: 'storyboardpdf',
        shotIds: [],
        card: { file: lastPathPart(pdfPath), pages, mode, replaced },
        run: () =>
          onFilm(turn, studio, async (film, job) => {
            const order = {
              pdfPath,
              apiKey,
              model,
              // Whoever stops it or leaves the film pays for no further page, and keeps those that were read.
              mayAsk: () => !signal.aborted && !job.signal.aborted,
              onProgress(progress: { phase: string; page?: number; total?: number }) {
                if (progress.phase === 'read' && !signal.aborted) emit({ type: 'tool', name: `Storyboard: Seite ${progress.page}/${progress.total} gelesen…` });
              },
            };
            const read = await drawingsIntoFilm(studio, film, order, { isReplacing: mode === 'replace' });
            if (!read.ok) return { imported: false, error: read.error };
            const { shotCount: shots, pages, panelSaved, missBox, withStory, withoutStory, unreadPages, isReplaced } = read;
            const behind = [behindTold({ isReplacing: mode === 'replace', isReplaced, isWhole: !unreadPages.length }), isReplaced && replaced && WAY_BACK].filter(Boolean).join(' ');
            const warning = storyCoverageWarning(read);
            return {
              imported: true, shots, mode: isReplaced ? 'replace' : 'append', pages, panelSaved, missBox, withStory, withoutStory,
              ...(warning && { warning }),
              ...(unreadPages.length && { partial: true }),
              ...((unreadPages.length || behind) && { note: [...accountOf(read), behind].join(' ').trim() }),
            };
          }),
      },
    };
  } catch (error) {
    return answer({ error: `The storyboard import could not be prepared: ${messageOf(error)}` });
  }
};
