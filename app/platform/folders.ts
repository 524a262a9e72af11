/** The standard folders of the person at the machine, and the program's own. */
export type Folders = {
  /** Where programs keep their data, one folder each. */
  appData: string;
  home: string;
  documents: string;
  pictures: string;
  videos: string;
  temp: string;
  /** The folder the program lies in, with its pages, templates and packages. */
  program: string;
};
