import { count as counted, someOf } from '../../../../core/count.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { asText, isDict, nonEmptyTexts, readNumber, type Dict } from '../../../../core/values.ts';

/** What a card says of the work it asks for. Nothing is ordered that it does not name. */

export type CardWords = {
  question: Markup;
  /** What the work is done with. */
  details: string;
  /** It is another model than the film's own, and nobody has asked for that. */
  isOddModel: boolean;
};

const NOUNS: Readonly<Record<string, readonly [one: string, many: string]>> = Object.freeze({
  generate_images: ['image', 'images'],
  generate_videos: ['video', 'videos'],
  generate_voiceovers: ['voiceover', 'voiceovers'],
  generate_character_sheet: ['character-sheet view', 'character-sheet views'],
  generate_location_sheet: ['location-sheet angle', 'location-sheet angles'],
  lipsync_shots: ['lip-synced clip', 'lip-synced clips'],
});

const HERKUNFT: Readonly<Record<string, string>> = Object.freeze({
  anchor: " (the film's anchored model)",
  agent: " — NOT the film's anchored model, the agent chose it",
  default: ' (no anchor set on this film — the app default)',
  unpaid: " — NOT the film's anchored model, for which there is no key",
  gone: " — NOT the film's anchored model, which no longer exists",
  'sees-pictures': " (the film's own model can't see the reference pictures)",
});

const LANGUAGES: Readonly<Record<string, string>> = Object.freeze({ de: 'German', en: 'English' });

const countOf = (value: unknown): number => Math.max(0, readNumber(value)) || 0;
const own = (table: Readonly<Record<string, string>>, key: unknown): string => {
  const name = asText(key);
  return Object.hasOwn(table, name) ? table[name]! : '';
};

const PRICE = 'This costs money at your provider. Nothing is generated unless you confirm.';

/** An import that replaces takes away what was paid for, and a mode in brackets warns nobody. */
function goneTold({ mode, replaced }: Dict): Markup | string {
  const gone = mode === 'replace' ? countOf(replaced) : 0;
  return gone ? html` <b>${counted(gone, 'shot')} that ${gone === 1 ? 'is' : 'are'} there now will be replaced</b>, and the timeline edit with them.` : '';
}

/** Whoever asks again may only have forgotten that it is there. */
const twiceTold = ({ mode, inFilm }: Dict): Markup | string =>
  mode !== 'replace' && countOf(inFilm) ? html` <b>The film has this script already</b>: scenes whose shots are there would get them twice.` : '';

const importing = (what: string, file: string, work: string, card: Dict): Markup =>
  html`The agent wants to ${what} <b>${file}</b> (${work}, mode: ${card.mode === 'replace' ? 'replace' : 'append'}).${goneTold(card)}${twiceTold(card)} Uses your API key. Only on confirmation.`;

function scriptOptions({ preset, model, lang, scenesPicked, sceneTotal }: Dict): string {
  const [style, key, language] = [asText(preset).trim(), asText(model).trim(), own(LANGUAGES, lang)];
  const [picked, total] = [countOf(scenesPicked), countOf(sceneTotal)];
  const parts = [
    style && `Style: ${style}`,
    key && `Model: ${key}`,
    language && `Descriptions: ${language}`,
    picked && total && `Scenes: ${picked} of ${total}`,
  ];
  return parts.filter(Boolean).join(' · ');
}

/** Whoever has given a shot photos expects to see them in its picture. */
function unseenTold(unseen: unknown): string {
  const shots = countOf(unseen);
  return shots ? ` — it is shown no pictures: the references and the cast’s photos of ${counted(shots, 'shot')} stay out` : '';
}

/** Their photos would have gone along, had somebody said that they are there. */
function untaggedTold(untagged: unknown): string {
  const names = nonEmptyTexts(untagged);
  return names.length ? ` · No photo of ${someOf(names, 4)} goes along where nobody has tagged them` : '';
}

/** Shots with references are often made by another model, which costs something else. */
function othersTold({ model, makers }: Dict): string {
  const others = isDict(makers) ? Object.entries(makers).filter(([key]) => key !== model) : [];
  return others.map(([key, stills]) => ` · ${countOf(stills)} by ${key}`).join('');
}

/** What makes it, and what that gets to see. */
const madeWith = (card: Dict): string =>
  [`Model: ${asText(card.model)}`, own(HERKUNFT, card.modelSource), othersTold(card), unseenTold(card.unseen), untaggedTold(card.untagged), clipTold(card)].join('');

/** How long clips will be, and how large; nothing of what the model decides. */
function clipTold({ seconds, resolution, ratio, isTurned }: Dict): string {
  const [length, size, shape] = [seconds, resolution, ratio].map((part) => asText(part).trim());
  const parts = [length && `${length} s`, size, shape].filter(Boolean).map((part) => ` · ${part}`);
  return parts.join('') + (isTurned === true ? ', though not all stills lie that way' : '');
}

export function cardWords(card: Dict): CardWords {
  const { tool, file } = card;
  if (tool === 'import_storyboard_pdf') {
    const pages = countOf(card.pages);
    const work = `${pages} page${pages === 1 ? '' : 's'} read with Claude vision`;
    return { question: importing('import the storyboard PDF', asText(file) || 'Storyboard', work, card), details: '', isOddModel: false };
  }
  if (tool === 'import_script') {
    const calls = countOf(card.chunks);
    const work = `${calls} AI call${calls === 1 ? '' : 's'}`;
    return { question: importing('read the script', asText(file) || 'Skript', work, card), details: scriptOptions(card), isOddModel: false };
  }
  const count = countOf(card.count);
  const name = asText(tool);
  const whose = nonEmptyTexts(card.whose).join(', ');
  const [one, many] = Object.hasOwn(NOUNS, name) ? NOUNS[name]! : ['item', 'items'];
  return {
    question: html`The agent wants to generate <b>${count}</b> ${count === 1 ? one : many}${whose && `: ${whose}`}. ${PRICE}`,
    details: card.model ? madeWith(card) : '',
    isOddModel: ['agent', 'unpaid', 'gone'].includes(asText(card.modelSource)),
  };
}
