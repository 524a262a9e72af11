/** What became of shots' pictures or clips that were to be copied into a folder. */
export type CopiedMedia = {
  copied: number;
  /** For each file left out, the shot's code and the reason. */
  failed: string[];
  folder: string;
};
