/** A picture that goes along with the next message. */
export type Attachment = { dataURL: string; name: string };

/** The panel of this page. The conversation itself lives in the main process. */
export const panel = {
  isOpen: false,
  /** Whether the assistant is at work, also on what another page has asked for. */
  isRunning: false,
  /** Whether Stop was pressed since the last message. */
  isStopped: false,
  lastUserText: '',
  attachments: [] as Attachment[],
};
