import type { Dict } from '../core/values.ts';
import type { LearnedStyle } from '../film/cutting/cutStyles.ts';
import type { LoadedProject, Project } from '../project/records.ts';
import type { ModelCapabilityEntry } from '../providers/modelAnchor.ts';

export type VideoModelRow = {
  key: string;
  label: string;
  family: string;
  mode: string;
  /** It sets a shot's still in motion. */
  needsFirstFrame: boolean;
  cost: number;
  resolution: string;
  audio: boolean;
};

export type VoiceRow = { voice_id: string; name: string; category: string; labels: Dict };

/** What a door knows and a film does not hold. A door hands in what its operations need. */
export type Given = {
  /** The shots that the user has marked on the page. */
  selectedShotIds: readonly string[];
  /** Every director style of this machine. */
  presets: readonly { id: string; name: string }[];
  /** The image models that can be paid for. */
  models: readonly ModelCapabilityEntry[];
  videoModels: readonly VideoModelRow[];
  voices: readonly VoiceRow[];
  /** The account has voices, but nobody could say which. */
  areVoicesUnknown?: boolean;
  /** The cut styles that this computer has learned from films. */
  cutStyles: readonly LearnedStyle[];
  /** The names of all LUTs that the film can have. */
  luts: readonly string[];
  /** The pictures in the film's folder, relative to it. */
  projectImages: readonly string[];
  /** The present moment, as this door writes it down. */
  stamp(): string;
  /** A name for a new record: 16 hexadecimal characters. */
  newId(): string;
};

/** One sentence for whoever asked; what else it names (`unknown`, `unknownShots` …) stands beside it. */
export type Refused = { error: string } & Dict;
export type Asked<Done extends object> = (Done & { error?: undefined }) | Refused;

/**
 * A change of a film, the same for every door: it repairs what people and models send, works on the film in place
 * and says what it did. A refusal is never saved, whatever was changed by then.
 */
export type Edit<Done extends object = Dict> = (project: LoadedProject, input: Dict, given: Given) => Asked<Done>;

/** What a door knows that can be looked at. */
export type Known = Omit<Given, 'stamp' | 'newId'>;

/** What can be asked about a film. It changes nothing and fits into a conversation. */
export type View<Seen extends object = Dict> = (project: Project, input: Dict, known: Known) => Seen | Refused;
