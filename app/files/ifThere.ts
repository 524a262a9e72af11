/** Awaits work on a file or folder that may not exist, and answers nothing then; other failures are raised. */
export const ifThere = <T>(work: Promise<T>): Promise<T | undefined> =>
  work.catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return undefined;
    throw error;
  });
