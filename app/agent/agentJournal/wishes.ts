import { oneLine } from '../../core/values.ts';
import { MAX_WISH } from './entries.ts';

/** The assistant saying that it can't do something tells whoever builds its tools what they lack. */
const WUNSCH = [
  /\bich\s+kann\s+(?:(?:das|dir|es|ihn|sie)\s+)?(?:leider\s+)?nicht\b/i,
  /\bkann\s+ich\s+nicht\s+(?:selbst|selber|steuern|anlegen|erstellen|ändern|machen)\b/i,
  /\b(?:dafür|hierfür|dazu)\s+(?:habe\s+ich|gibt\s+es)\s+kein/i,
  /\bich\s+habe\s+(?:leider\s+)?kein(?:en?)?\s+(?:werkzeug|tool|möglichkeit|funktion|weg)\b/i,
  /\bes\s+gibt\s+(?:dafür\s+)?kein(?:en?)?\s+(?:werkzeug|tool|möglichkeit|funktion|weg)\b/i,
  /\bnicht\s+möglich\b/i,
  /\bI\s+(?:can't|cant|cannot)\b/i,
  /\bI\s+ha(?:ve|s)\s+no\s+(?:tool|way)\b/i,
  /\bthere\s+is\s+no\s+(?:tool|way)\s+(?:for\s+me\s+)?to\b/i,
  /\b(?:I'm|Im)\s+not\s+able\s+to\b/i,
  /\bnot\s+supported\b/i,
];

/** To refuse without the user's consent is as it should be. */
const KEIN_WUNSCH = [
  /zustimmung|freigab|einverständ|bestätig|erlaubnis|genehmig/i,
  /ohne\s+(?:dich|sie)\s+zu\s+fragen|frag(?:e|st)?\s+dich\s+(?:vorher|erst)/i,
  /\bkostet\s+(?:geld|dich)|guthaben|bezahl/i,
  /\bapprov|permission|consent|without\s+asking|costs?\s+money\b/i,
  /\bnicht\s+ohne\b/i,
];

/** The first sentence of a reply that says so. */
export function detectWish(text: string): string | null {
  const sentence = text
    // Marks of emphasis would split the words that are looked for.
    .replaceAll('*', '')
    .split(/(?<=[.!?\n])\s+/)
    .map((one) => one.trim())
    .filter(({ length }) => length >= 8 && length <= 400)
    .find((one) => WUNSCH.some((wish) => wish.test(one)) && !KEIN_WUNSCH.some((proper) => proper.test(one)));
  return sentence === undefined ? null : oneLine(sentence, MAX_WISH);
}
