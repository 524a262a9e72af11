import type { Dialogs } from '../platform/dialogs/dialogs.ts';

/** Tells of every file and folder that the user chooses to open. */
export function noticingChoices(dialogs: Dialogs, tell: (paths: string[]) => void): Dialogs {
  const noticing =
    <Q, A extends string | string[] | null>(ask: (question: Q) => Promise<A>) =>
    async (question: Q): Promise<A> => {
      const chosen = await ask(question);
      tell([chosen ?? []].flat());
      return chosen;
    };
  return {
    ...dialogs,
    openFiles: noticing(dialogs.openFiles),
    openFolder: noticing(dialogs.openFolder),
    openFolders: noticing(dialogs.openFolders),
  };
}
