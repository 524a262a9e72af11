export type FileKind = { name: string; extensions: readonly string[] };

export type OpenQuestion = {
  title: string;
  kinds?: readonly FileKind[];
  /** Where the dialog starts. */
  startIn?: string;
  several?: boolean;
};

export type MessageQuestion = {
  kind: 'info' | 'warning' | 'error' | 'question';
  title: string;
  message: string;
  detail?: string;
  /** The first one is the default, and the answer to dismissing the dialog. */
  buttons: readonly [string, ...string[]];
};

/** The operating system's own dialogs. A dismissed one answers an empty list or null. */
export type Dialogs = {
  openFiles(question: OpenQuestion): Promise<string[]>;
  openFolder(question: Pick<OpenQuestion, 'title' | 'startIn'>): Promise<string | null>;
  /** `suggested` is a file name or a whole path. */
  saveFile(question: { title: string; suggested: string; kinds?: readonly FileKind[] }): Promise<string | null>;
  /** The position of the button pressed. Fails when no dialog can be shown. */
  message(question: MessageQuestion): Promise<number>;
};
