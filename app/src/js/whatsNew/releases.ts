/**
 * Holds the release notes as plain data, a record per version. The dialog picks those newer than
 * the version last seen and prints them in the order they stand here.
 */
type Release = {
  /**
   * Compared through `isNewer` with the stored version, and printed after the word VERSION, so it
   * carries no v of its own.
   */
  version: string;
  /** The month in words, and the year. */
  date: string;
  /**
   * Printed in this order as a definition list: icon and title make the term, text its
   * description.
   */
  items: readonly { icon: string; title: string; text: string }[];
};

/** What each release brought its users, newest first; older entries stay. */
export const WHATS_NEW: readonly Release[] = [
  {
    version: '1.0.0',
    date: 'January 2027',
    items: [
      { icon: '🎬', title: 'The storyboard', text: 'Acts, layers and shots in four views, with pictures, clips, sounds and texts beside each other.' },
      { icon: '✨', title: 'Pictures, clips and voices', text: 'Made for one shot or for all that lack them, from a script that becomes a storyboard by itself.' },
      { icon: '🎞', title: 'The finished film', text: 'Cut on a timeline with voices, music and subtitles. Out come videos, a PDF, or an XML for other editing programs.' },
      { icon: '📥', title: 'Everything comes in', text: 'Drop pictures, clips, sounds and whole folders onto the board; large pictures are made smaller on the way.' },
      { icon: '🛟', title: 'Nothing gets lost', text: 'Every save keeps the film before it, and a film that was damaged comes back from its newest good copy.' },
      { icon: '🔑', title: 'Your own keys', text: 'Settings → API Keys tells which one you need first, and tests it.' },
    ],
  },
];
