/** People name models loosely: "Nanobanana", "das günstigste Veo", "kie seedance", "best". */
import { splitModelKey } from './modelKeys.ts';
import { cheapestOf } from './models.ts';

type Named = { readonly key: string; readonly label?: string };

type NamedVideo = Named & {
  readonly mode?: string;
  readonly needsFirstFrame?: boolean;
  readonly cost: number;
};

/** Names as they are compared: "Seedream v5.0 Lite" and "seedream-5-0-lite" are one, "GPT Image 2" and "2.6" are not. */
const normal = (text: string): string =>
  text
    .toLowerCase()
    .replace(/(?<![a-z])v(?=\d)/g, '')
    .replace(/(?<=\d)[\s._-]+(?=\d)/g, '#')
    .replace(/[\s._-]+/g, '')
    .replaceAll('#', '.');

/** Whether a name holds another one, and no longer number in place of that one's last. */
function holds(name: string, part: string): boolean {
  const at = name.indexOf(part);
  const goesOn = /\d$/.test(part) && /^[.\d]/.test(name.slice(at + part.length));
  return at >= 0 && !goesOn;
}

/** What a model is called, with and without whoever sells it. */
const namesOf = ({ key, label = '' }: Named): string[] =>
  [key, splitModelKey(key).localKey, label, label.replace(/\s*\([^()]*\)$/, '')].map(normal);

/** Whether a text is a model's name or a part of it. */
const isCalled = (model: Named, want: string): boolean => namesOf(model).some((one) => holds(one, normal(want)));

/** The model that a text names as a whole: written exactly or alike. */
function called(want: string, models: readonly Named[]): Named | undefined {
  const exact = want.trim();
  return models.find(({ key }) => key === exact) ?? models.find((model) => namesOf(model).includes(normal(exact)));
}

/** The same, also where the text is a part of a name. A later version is meant only where none of the `others` is called so. */
function namedWhole(want: string, models: readonly Named[], others: readonly Named[] = []): Named | undefined {
  const found = called(want, models) ?? models.find((model) => isCalled(model, want));
  if (found || called(want, others)) return found;
  const name = normal(want);
  return models.find((model) => namesOf(model).some((one) => one.includes(name)));
}

/**
 * The key of the model a text means, or the empty text. Where no name holds all of it, it means the model whose key it
 * holds, unless all of it names one of the `others`, which can't be had: "GPT Image 2.6" is no GPT Image 2.
 */
export function resolveModelKey(want: string, models: readonly Named[], others: readonly Named[] = []): string {
  const name = normal(want);
  if (!name) return '';
  const whole = namedWhole(want, models, others);
  if (whole) return whole.key;
  if (name.length < 3 || namedWhole(want, others)) return '';
  const own = ({ key }: Named): string => normal(splitModelKey(key).localKey);
  const [longest] = models.filter((model) => holds(name, own(model))).sort((one, other) => own(other).length - own(one).length);
  return longest?.key ?? '';
}

/** Whole words; the language's own word boundary takes "ü" for a gap. */
const words = (pattern: string, after = ''): RegExp =>
  new RegExp(`(?<![\\p{L}\\p{N}_])(?:${pattern})(?![\\p{L}\\p{N}_])${after}`, 'gu');

const blank = (text: string, pattern: RegExp): string => text.replace(pattern, ' ').replace(/\s+/g, ' ').trim();

type Wish = 'cheap' | 'fast' | 'best';

const WISHES: Readonly<Record<Wish, RegExp>> = Object.freeze({
  cheap: /cheap|g[uü]nstig|billig|preiswert|low.?cost/,
  fast: /fast|quick|schnell|speed|rapid/,
  best: /best|highest|h[oö]chste|top|premium|quality|qualit[aä]t|maximum/,
});

const CONNECTING = words('on|at|from|of|via|bei|von|über|auf');
/** Wishes and the small words around them, which would hide the model's name. */
const WISHING = words(
  [
    '(?:cheap|g[uü]nstig|billig|preiswert|fast|quick|schnell|best)(?:e?st)?(?:e[mnrs]?)?|h[oö]chste?s?|qualit[aä]te?',
    'low.?cost|speed|rapid|highest|top|premium|quality|maximum',
    'das|the|die|der|den|model|modell',
  ].join('|'),
);
const PUNCTUATION = /[()[\]{}.,:;!?"'*]/g;

const providerOf = ({ key }: Named): string => splitModelKey(key).providerId.toLowerCase();

const cheapestFirst = <One extends NamedVideo>(models: readonly One[]): One[] => models.toSorted((a, b) => a.cost - b.cost);

const CHOICES: Readonly<Record<Wish, (models: readonly NamedVideo[]) => NamedVideo | undefined>> = Object.freeze({
  cheap: cheapestOf,
  fast: (models) => models.find(({ key, label = '' }) => /fast/i.test(`${key} ${label}`)) ?? cheapestOf(models),
  best: (models) => cheapestFirst(models).at(-1),
});

/**
 * The image-to-video model a request means, or the empty text. A model named in it comes before
 * a wish for the best, fastest or cheapest, which then chooses within that model's family, and among those that are able.
 */
export function pickVideoModel<One extends NamedVideo>(
  models: readonly One[],
  want: string,
  preferProvider = '',
  isAble: (model: One) => boolean = () => true,
): string {
  // A clip animates the shot's still.
  const candidates = models.filter(({ mode, needsFirstFrame }) => mode === 'i2v' || needsFirstFrame);
  const request = want.trim().toLowerCase();
  if (!candidates.length || !request) return '';

  const providers = [...new Set(candidates.map(providerOf))];
  const anyProvider = `(${providers.join('|')})(?:\\.ai)?`;
  const asked = words(anyProvider).exec(request)?.[1];
  const preferred = asked ?? preferProvider;
  const name = blank(blank(request, words(anyProvider, '(?!:)')), CONNECTING) || request;

  /** The same model at the preferred provider, where it is sold there too. */
  const atPreferred = (key: string): string => {
    const { localKey } = splitModelKey(key);
    const sibling = candidates.find(
      (model) => providerOf(model) === preferred && splitModelKey(model.key).localKey === localKey,
    );
    return sibling && (isAble(sibling) || !candidates.some((model) => model.key === key && isAble(model))) ? sibling.key : key;
  };

  const exact = candidates.find(({ key }) => key.toLowerCase() === name);
  if (exact) return atPreferred(exact.key);

  /** What the first of these wishes that the request holds chooses. */
  const wished = (from: readonly One[], ...wishes: Wish[]): string | undefined => {
    const wish = wishes.find((one) => WISHES[one].test(request));
    const able = from.filter(isAble);
    return wish && CHOICES[wish](able.length ? able : from)?.key;
  };

  const model = blank(blank(name, WISHING), PUNCTUATION);
  const atAsked = candidates.filter((one) => providerOf(one) === asked);
  const sold = asked && (!model || resolveModelKey(model, atAsked)) ? atAsked : candidates;
  const named = resolveModelKey(model, sold);
  if (!named) return wished(sold, 'cheap', 'fast', 'best') ?? atPreferred(resolveModelKey(name, sold));

  const start = normal(model).slice(0, 4);
  const family = sold.filter(({ key, label = '' }) => normal(key).includes(start) || normal(label).includes(start));
  const wish = wished(cheapestFirst(family), 'cheap', 'best', 'fast');
  if (wish) return atPreferred(wish);
  // "Kling" is several models, and whoever says no more means one that can.
  const able = sold.filter((one) => isAble(one) && isCalled(one, model));
  return atPreferred(able.length && !able.some(({ key }) => key === named) ? able[0]!.key : named);
}
