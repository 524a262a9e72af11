import { joinAssistant } from '../common/assistant/index.ts';
import { beginAgentEdits, finishAgentEdits, saveAll } from './persistence/index.ts';
import { showResults } from './persistence/throughMain.ts';
import { board } from './state.ts';
import { showAnew } from './stills/versions/commit.ts';

/** The assistant works on the film that the board shows, while its user goes on. */
export const joinFilm = (): Promise<void> =>
  joinAssistant({
    flush: saveAll,
    begin: beginAgentEdits,
    finish: finishAgentEdits,
    reload: showResults,
    showAnew: (shotIds) => shotIds.forEach(showAnew),
    selection: () => [...board.selection],
  });
