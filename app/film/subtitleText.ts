/** Who is no character goes unnamed. */
const NARRATOR = /narrat|erzähl|\bvoice[- ]?over\b|^vo$/i;

/** What is read of a subtitle: who speaks, and the words. */
export const subtitleText = ({ text, speaker }: { text: string; speaker: string }): string =>
  speaker && !NARRATOR.test(speaker) ? `${speaker}: ${text}` : text;
