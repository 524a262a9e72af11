import type { Command, Outcome } from '../commands.ts';
import type { FolderQuestion, MessageQuestion, OpenQuestion, SaveQuestion } from './dialogs.ts';

export type Question =
  | ({ ask: 'files' } & OpenQuestion)
  | ({ ask: 'folders'; several?: boolean } & FolderQuestion)
  | ({ ask: 'save' } & SaveQuestion)
  | ({ ask: 'message' } & MessageQuestion);

/** A program of the system's that shows dialogs. */
export type DialogProgram = {
  command(question: Question): Command;
  /**
   * The chosen paths, or the caption of the button pressed; nothing when the dialog was
   * dismissed. Fails when no dialog was shown.
   */
  read(outcome: Outcome, question: Question): string[];
};

export const messageText = ({ message, detail }: MessageQuestion): string => (detail ? `${message}\n\n${detail}` : message);

export const isAnyFile = (extensions: readonly string[]): boolean => extensions.includes('*');
