/**
 * Which image model a film uses. A film is anchored to a family with two keys, one for plain
 * pictures and one for pictures made from references, so that adding a reference never moves
 * it to whichever sibling happens to be the cheapest.
 */
import { asText, isDict } from '../core/values.ts';
import type { Loose, ModelAnchor, Project } from '../project/records.ts';
import { cheapestOf, isEditOnly, isSameModel, isTextToImage, modelTakesRefs } from './models.ts';
import type { ImageModelEntry } from './types.ts';

/** A model as the anchor and the assistant see it. */
export type ModelCapabilityEntry = {
  key: string;
  label: string;
  provider: string;
  family?: string;
  refCapable: boolean;
  /** Works on a given picture only. */
  refRequired: boolean;
  textToImage: boolean;
  maxRefs: number;
  /** Only orders a list, and is never shown. */
  cost: number;
};

type Catalog = readonly ModelCapabilityEntry[];
type By = ModelAnchor['by'];

/** The anchor as a film holds it; every field is empty for a film without one. */
export type FilmAnchor = Omit<ModelAnchor, 'by'> & { by: By | '' };

const NO_ANCHOR: FilmAnchor = { key: '', refKey: '', family: '', at: '', by: '' };

const isBy = (by: string): by is By => by === 'user' || by === 'agent' || by === 'seed';

const plain = (text: string): string => text.trim().toLowerCase();

export const capabilityEntry = (model: ImageModelEntry | ModelCapabilityEntry): ModelCapabilityEntry =>
  'refRequired' in model
    ? model
    : {
        key: model.key,
        label: model.label,
        provider: model.providerLabel,
        family: model.family,
        refCapable: modelTakesRefs(model),
        refRequired: isEditOnly(model),
        textToImage: isTextToImage(model),
        maxRefs: model.maxRefs,
        cost: model.cost,
      };

const takesRefs = ({ refCapable, refRequired, maxRefs }: ModelCapabilityEntry): boolean =>
  refCapable || refRequired || maxRefs > 0;

const find = (catalog: Catalog, key: string): ModelCapabilityEntry | undefined =>
  catalog.find((entry) => plain(entry.key) === plain(key) && plain(key) !== '');

/** What is cut from the end of a key, in this order, to leave the name its siblings share. */
const ENDINGS = [
  /-(text-to-image|image-to-image|t2i|i2v)$/,
  /-(edit|ref|reference)(-.*)?$/,
  /-(ultra|pro|plus|lite|fast|turbo|max)$/,
  /-v?\d+([._-]\d+)*$/,
  /-\d+$/,
];

/** The family an entry names, else the one its key tells. */
export function familyOf(model: string | Pick<ModelCapabilityEntry, 'key' | 'family'>): string {
  if (typeof model !== 'string') return plain(model.family ?? '') || familyOf(model.key);
  const key = plain(model);
  return ENDINGS.reduce((name, ending) => name.replace(ending, ''), key) || key;
}

/** Another form of a model; else the cheapest of its family, rather where it is sold than elsewhere. */
function siblingOf(catalog: Catalog, one: ModelCapabilityEntry, able: (model: ModelCapabilityEntry) => boolean): ModelCapabilityEntry | undefined {
  const family = catalog.filter((model) => familyOf(model) === familyOf(one) && able(model));
  const atHome = family.filter(({ provider }) => provider === one.provider);
  return atHome.find(({ key }) => isSameModel(key, one.key)) ?? cheapestOf(atHome) ?? cheapestOf(family);
}

export function makeAnchor(catalog: Catalog, key: string, by: string): ModelAnchor | undefined {
  const found = find(catalog, key);
  if (!found) return undefined;
  const family = familyOf(found);
  // As a film's everyday model, an edit-only one would tie every new picture to an old one's pixels.
  const text = found.refRequired ? (siblingOf(catalog, found, (model) => model.textToImage) ?? found) : found;
  const reference = [found, text].find(takesRefs) ?? siblingOf(catalog, found, takesRefs);
  return { key: text.key, refKey: reference?.key ?? '', family, at: '', by: isBy(by) ? by : 'seed' };
}

/** The anchor of any project, whatever state its file is in. */
export function anchorFor(project: Loose<Project> | null | undefined): FilmAnchor {
  const stored: unknown = project?.ai?.image?.modelAnchor;
  if (!isDict(stored)) return NO_ANCHOR;
  const by = asText(stored.by);
  return {
    key: asText(stored.key).slice(0, 80),
    refKey: asText(stored.refKey).slice(0, 80),
    family: asText(stored.family).slice(0, 40),
    at: asText(stored.at).slice(0, 40),
    by: isBy(by) ? by : '',
  };
}

const firstTextModel = (catalog: Catalog): string => catalog.find((model) => model.textToImage)?.key ?? '';

/** The anchor a new film starts with: the user's default model, else the first that needs no picture. */
export const seedAnchor = (globalDefault: string, catalog: Catalog): ModelAnchor | undefined =>
  makeAnchor(catalog, globalDefault, 'seed') ?? makeAnchor(catalog, firstTextModel(catalog), 'seed');

type AnchorKeys = Pick<ModelAnchor, 'key' | 'refKey' | 'family'>;

export type OverrideDecision = {
  key: string;
  overridden: boolean;
  anchored: boolean;
  /** For the assistant to pass on; empty when there is nothing to say. */
  note: string;
  /** The model that was asked for and replaced. */
  blocked?: string;
};

/**
 * Whether the assistant may leave the film's model: only inside the family, or when it says that
 * the user asked for it. It is answered with the film's model and a note, never with a refusal,
 * which would cost it a call and invite it to argue.
 */
export function overrideDecision({
  catalog,
  anchor = NO_ANCHOR,
  requested = '',
  modelReason = '',
}: {
  catalog: Catalog;
  anchor?: AnchorKeys;
  requested?: string;
  modelReason?: string;
}): OverrideDecision {
  const wanted = requested.trim();
  const reason = modelReason.trim();
  const keep = (note = ''): OverrideDecision => ({ key: anchor.key, overridden: false, anchored: true, note });

  if (!wanted) return keep();
  const found = find(catalog, wanted);
  if (!found) {
    return keep(
      `There is no model "${wanted}". The film's own was used: ${anchor.key || '(none)'}.`,
    );
  }
  const { key } = found;
  if (!anchor.key) return { key, overridden: false, anchored: false, note: '' };
  const inFamily = [anchor.key, anchor.refKey].some((own) => plain(own) === plain(key));
  if (inFamily || familyOf(found) === plain(anchor.family)) return { key, overridden: false, anchored: true, note: '' };
  if (reason) {
    const note = `Not the film's own model (${anchor.key}), as asked for: ${reason.slice(0, 160)}`;
    return { key, overridden: true, anchored: false, note };
  }
  const refusal =
    `The film is anchored to ${anchor.key}. "${key}" was NOT used, since the user has not asked for it. ` +
    'If they want it, give their reason in modelReason.';
  return { ...keep(refusal), blocked: key };
}
