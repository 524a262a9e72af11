/** Extensions come without a dot; "*" stands for every file. */
export type FileKind = { name: string; extensions: readonly string[] };

export type OpenQuestion = {
  title: string;
  kinds?: readonly FileKind[];
  /** Where the dialog starts. */
  startIn?: string;
  several?: boolean;
};

export type FolderQuestion = Pick<OpenQuestion, 'title' | 'startIn'>;

export type SaveQuestion = {
  title: string;
  /** A file name or a whole path. */
  suggested: string;
  kinds?: readonly FileKind[];
  /** Dismisses the dialog for its user, who has stopped what it asks for. */
  signal?: AbortSignal;
};

export type MessageQuestion = {
  kind: 'warning' | 'error';
  title: string;
  message: string;
  detail?: string;
  /** The first one is the default, and the answer to dismissing the dialog. */
  buttons: readonly [string, string?];
  /** Dismisses the dialog for its user, who can't find it. */
  signal?: AbortSignal;
};

/**
 * The operating system's own dialogs. A dismissed one answers an empty list or null; one that
 * cannot be shown fails with a sentence for the user. A question for files dismisses the one that still waits.
 */
export type Dialogs = {
  openFiles(question: OpenQuestion): Promise<string[]>;
  openFolder(question: FolderQuestion): Promise<string | null>;
  /** Several folders at once, where the system's dialog can. */
  openFolders(question: FolderQuestion): Promise<string[]>;
  saveFile(question: SaveQuestion): Promise<string | null>;
  /** Ends the question for files that still waits, as its user could. */
  dismiss(): void;
  /** The position of the button pressed. */
  message(question: MessageQuestion): Promise<number>;
};
