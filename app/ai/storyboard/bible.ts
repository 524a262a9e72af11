/** The continuity bible of a script stands among the notes that go along with it, and comes into the film with its shots. */

const BIBLE_HEADING = 'CONTINUITY BIBLE — these must look identical in every shot:';
/** Ends with the first blank line behind its mood, with which every bible closes: whoever edits it may empty a line before. */
const BIBLE = /CONTINUITY BIBLE[^\n]*\n?((?:[^]*?^[ \t]*Mood:)?[^]*?)(?:\n[ \t]*\n|(?![^]))/im;

const withoutBlankLines = (text: string): string => text.trim().replace(/\n\s*\n/g, '\n');

/** Puts a bible in front of the user's own notes, in place of an earlier one; an empty one only takes that away. */
export function withBible(context: string, bible: string): string {
  const notes = context.replace(BIBLE, '').trim();
  const lines = withoutBlankLines(bible);
  return [lines && `${BIBLE_HEADING}\n${lines}`, notes].filter(Boolean).join('\n\n');
}

/** The bible as the user has left it among the notes; empty without one. */
export const bibleIn = (context: string): string => withoutBlankLines(BIBLE.exec(context)?.[1] ?? '');
