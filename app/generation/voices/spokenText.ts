/** Voices read digits badly in any language but English, and clock times in all of them. */

export type SpeechLang = 'de' | 'en';

const GERMAN = /[äöüß]|\b(der|das|und|ist|eine?|nicht|auf|uhr|wir|sie|ich|mit|dem|sich|wie|von|aber|noch|nur|wird)\b/i;
/** English words too: men die in war. */
const PERHAPS_GERMAN = /\b(die|war|den)\b/gi;
/** Only as an article does one of them stand before a noun, which German writes with a capital. */
const ARTICLE = /\b(?:[Dd]ie|[Dd]en)\s+(?:\d+\s+)?\p{Lu}/u;

export function detectSpeechLang(text: string): SpeechLang {
  const perhaps = new Set(text.toLowerCase().match(PERHAPS_GERMAN));
  return GERMAN.test(text) || (perhaps.size > 1 && ARTICLE.test(text)) ? 'de' : 'en';
}

/** No word of German is written like one of these. */
const ENGLISH =
  /\b(the|and|is|are|it|of|to|for|at|with|you|your|we|he|she|they|my|this|that|not|have|has|had|will|do|don't|go|get|wait|only|more|left|until|about|from|by|on|seconds?|minutes?|hours?|days?|weeks?|months?|years?|people|men|times?|rooms?|o'clock)\b/i;

/** The language of a line, when its words tell: "6 Jahre" leaves it to the film's other lines. */
export const toldSpeechLang = (text: string): SpeechLang | undefined =>
  detectSpeechLang(text) === 'de' ? 'de' : ENGLISH.test(text) ? 'en' : undefined;

type Words = { ones: readonly string[]; tens: readonly string[]; join(tens: string, one: string): string };

const WORDS: Readonly<Record<SpeechLang, Words>> = {
  de: {
    ones: 'null eins zwei drei vier fünf sechs sieben acht neun zehn elf zwölf dreizehn vierzehn fünfzehn sechzehn siebzehn achtzehn neunzehn'.split(' '),
    tens: 'zwanzig dreißig vierzig fünfzig sechzig siebzig achtzig neunzig'.split(' '),
    join: (tens, one) => `${one === 'eins' ? 'ein' : one}und${tens}`,
  },
  en: {
    ones: 'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(' '),
    tens: 'twenty thirty forty fifty sixty seventy eighty ninety'.split(' '),
    join: (tens, one) => `${tens}-${one}`,
  },
};

function inWords(number: number, lang: SpeechLang): string {
  const { ones, tens, join } = WORDS[lang];
  if (number < 20) return ones[number]!;
  const ten = tens[Math.floor(number / 10) - 2]!;
  return number % 10 ? join(ten, ones[number % 10]!) : ten;
}

function clockTime(hour: number, minutes: number, lang: SpeechLang): string {
  const minute = inWords(minutes, lang);
  if (lang === 'de') return `${hour === 1 ? 'ein' : inWords(hour, lang)} Uhr${minutes ? ` ${minute}` : ''}`;
  return `${inWords(hour, lang)} ${minutes ? (minutes < 10 ? `oh ${minute}` : minute) : "o'clock"}`;
}

const CLOCK = /\b([012]?\d):([0-5]\d)(?::[0-5]\d)?(\s*Uhr)?\b/gi;
/** Parts of words, amounts, longer numbers and those below zero are left to the voice. */
const SHORT_NUMBER = /(?<![\p{L}\d_.,:%]|\p{Sc}\s?|(?:^|\s)[-−])\d{1,2}(?![\p{L}\d_.,:%]|\s*[°\p{Sc}])/gu;
/** "1 Tag" or "1 Stunde": which word it is depends on the noun, and the voice knows. */
const ONE_OF = /^1\s+\p{Lu}/u;

/** A text with its clock times and short numbers in words. */
export const expandForSpeech = (text: string, lang = detectSpeechLang(text)): string =>
  text
    .replace(CLOCK, (time, hour: string, minutes: string, uhr?: string) =>
      Number(hour) > 23 ? time : clockTime(Number(hour), Number(minutes), uhr ? 'de' : lang),
    )
    .replace(/\b(?<![\d.,:])1(?=\s+Uhr\b)/g, 'ein')
    .replace(SHORT_NUMBER, (number, at: number, whole: string) =>
      lang === 'de' && ONE_OF.test(whole.slice(at, at + 9)) ? number : inWords(Number(number), lang),
    );
