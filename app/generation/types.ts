import type { Answer } from '../core/answers.ts';
import type { Shot } from '../project/records.ts';

/** What making stills and clips takes and answers, as pages and the main process both see it. */

/** A step on the way to a result; what else it tells depends on its phase. */
export type GenProgress = {
  phase: string;
  message?: string;
  status?: string;
  attempt?: number;
  current?: number;
  total?: number;
  count?: number;
  model?: string;
  what?: 'first-frame' | 'last-frame';
  kept?: number;
  dropped?: number;
  totalKB?: number;
  url?: string;
};

/** Which picture of a shot: the still, or the frame its clip ends on. */
export type Slot = 'src' | 'srcLast';

export type StillWish = {
  shotId: string;
  modelKey: string;
  size?: string;
  customPrompt?: string | null;
  /** A text, even an empty one, is the staging of this still alone. A last frame has no other. */
  customBlocking?: string | null;
  /** A text, even an empty one, is the film look of this still alone. */
  customCine?: string | null;
  /** The custom prompt is the action alone; style, cast and bible are put around it. */
  promptIsActionOnly?: boolean;
  noRefs?: boolean;
  /** "auto": the film's own look; "none": no look; else the key of one. */
  lookStyle?: string;
  slot?: Slot;
  /** It is made for the clip to begin with, which goes on ending as it did. */
  isFirstFrame?: boolean;
};

/** How a result has come into its shot. */
export type Arrival = {
  /** Something else was chosen for the shot since the order, so it only joined the versions. */
  isVersion?: true;
  /** What belonged to the picture before, and is kept as a version. */
  letGo?: ('clip' | 'last frame')[];
  /** Its colours had been matched by the picture before, which says nothing of this one. */
  isUnmatched?: true;
};

type Made = { relativePath: string; absolutePath: string; modelLabel: string };

export type ShotImageResult = Made & {
  ok: true;
  /** Another than was asked for after a change of model. */
  effectiveModelKey: string;
  cost: number;
} & Arrival & Homeless;

export type ShotVideoResult = Made & { ok: true; cost: number; poster?: string } & Arrival & Homeless;

/** What was bought for a shot, and what it showed when that was ordered. */
export type Bought = {
  slot: Slot | 'video';
  /** How a still has come about, unless it was made from the words of its shot. */
  kind?: string;
  /** Joins the versions alone: its user has yet to choose it. */
  isVersion?: boolean;
  path: string;
  model: string;
  cost: number;
  /** A frame of the clip, for a shot without a still. */
  poster?: string;
  before: Pick<Shot, Slot | 'video'>;
};

/** What was paid for and is on disk, but could not be attached to its shot. */
export type Homeless = {
  persistWarning?: string;
  /** For whoever brings the shot back. */
  bought?: Bought;
};

export type ForShot<Result> = Result | { ok: false; error: string; shotId?: string };

export type EditWish = {
  shotId?: string;
  modelKey: string;
  instruction: string;
  size?: string;
  /** A path, or a data address. */
  baseImage: string;
  extraRefs?: string[];
  replaceShot?: boolean;
};
export type EditedImage = (Made & { ok: true; shotId: string | null } & Arrival) | (LostResult & Pick<Homeless, 'bought'>);

export type FlipWish = { shotId: string; axis?: 'horizontal' | 'vertical'; source?: Slot };
export type FlippedImage =
  | { ok: true; relativePath: string; field: Slot; axis: 'horizontal' | 'vertical'; replaced: string; note?: string }
  | { ok: false; error: string; relativePath?: string };

export type VariantMode = 'replace' | 'first' | 'last';
export type VariantWish = { shotId: string; relPath: string; mode?: VariantMode; model?: string };
export type CommittedVariant = Answer<{ src: string; srcLast: string; clearedLast: boolean }>;

export type AssetWish = { prompt: string; modelKey: string; size?: string; kind?: string };
export type MadeAsset = (Made & { ok: true }) | { ok: false; error: string; relativePath?: string };

export type ClipSettings = {
  /** Seconds; each shot's own length unless told. */
  duration?: number;
  resolution?: string;
  /** That of the still unless told. */
  ratio?: string;
  generateAudio?: boolean;
  lookStyle?: string;
};
export type ClipWish = ClipSettings & {
  shotId: string;
  modelKey: string;
  useLastFrame?: boolean;
  customPrompt?: string | null;
};

/** A shot as its user saw it when ordering: what it has been given since is neither bought again nor replaced. */
export type Shown = Pick<Shot, 'id' | 'src' | 'srcLast' | 'video'>;

export type StillBatch = {
  shots: Shown[];
  modelKey: string;
  size?: string;
  lookStyle?: string;
  noRefs?: boolean;
  /** Makes pictures from references; the film's own unless told, and with an empty text the nearest of its family. */
  refModel?: string;
  /** Nobody has asked for that model: what it can't make may be made by any other. */
  mayLeaveFamily?: boolean;
};
export type ClipBatch = ClipSettings & {
  shots: Shown[];
  modelKey: string;
  useLastFrame?: boolean;
  /** Has a language model look at each still first, and say what moves in it. */
  readsStills?: boolean;
};

export type BatchResults = {
  success: ({ shotId: string; code: string; file: string; cost: number; model?: string } & Arrival)[];
  /** With a file, where something was made and is not on its shot. */
  failed: { shotId: string; code?: string; error: string; file?: string }[];
  /** Shots that were deleted, or given what was to be made for them, before their turn came. */
  leftOut: { shotId: string; code: string }[];
  cancelled: boolean;
  /** The first shot that whoever spends within a limit would not pay. */
  beyondLimit?: string;
  /** Why going on was pointless, with shots left whose turn never came. */
  endedBy?: string;
};
export type BatchAnswer = Answer<{ results: BatchResults }>;

export type CoverageWish = {
  shotId: string;
  /** How many further angles, from 1 to 4. */
  count?: number;
  /** A model that works from a picture. */
  editModelKey: string;
};
export type Coverage = Answer<{
  added: number;
  beatId: string;
  splitVo: boolean;
  /** Why there are fewer than planned. */
  failure?: string;
}>;
export type CoverageProgress =
  | { phase: 'thinking' | 'done' }
  | { phase: 'generating'; current: number; total: number; angle: string }
  | { phase: 'angle-failed'; angle: string; error: string };

/** While a batch runs: where it is, and what its shot is at; at the end its results. */
export type BatchProgress =
  | { phase: 'done'; results: BatchResults }
  | (GenProgress & { shotId: string; shotCode: string; error?: string; bought?: Bought; from?: string; to?: string });

/** A single picture out of a clip, as a data address. */
export type ClipFrame = Answer<{ dataUrl: string }>;
/** `seconds` is how long the clip is. */
export type TakenFrame = Answer<{ dataUrl: string; seconds: number }>;

export type SplitWish = {
  src: string;
  /** How much a frame must differ from the one before it to begin a shot, from 0.05 to 0.9. */
  threshold?: number;
  /** Seconds. */
  minLen?: number;
  /** Looks for the cuts and writes nothing. */
  detectOnly?: boolean;
};
/** One scene of a clip, in seconds; with its own clip and its first picture once the clip is split. */
export type SplitSegment = { start: number; duration: number; video?: string; poster?: string };
export type SplitClip = Answer<{ count: number; totalDuration: number; segments: SplitSegment[]; dir?: string }>;
export type SplitProgress = { stage: 'probe' | 'detect' | 'split'; done: number; total: number };

/** A foreground over a background; both are paths as a film names them, or whole ones. */
export type KeyWish = {
  fgPath: string;
  bgPath: string;
  bgIsImage?: boolean;
  /** The foreground brings its own transparency; its screen is not looked for. */
  preKeyed?: boolean;
  /** The colour of the screen, as 0xRRGGBB. */
  color?: string;
  similarity?: number;
  blend?: number;
  /** Takes the tint of the screen out of what stands before it. */
  despill?: boolean;
  spillType?: 'green' | 'blue';
};
type ForShotNamed = { shotId: string; shotCode?: string };
export type CompositeWish = KeyWish & ForShotNamed & { keepAudio?: boolean };
export type CompositeResult = { ok: true; relativePath: string; poster: string | null } | LostResult;

export type MatteWish = { fgPath: string; shotCode?: string; model?: string };

export type MergeWish = ForShotNamed & {
  fgPath: string;
  prompt: string;
  model?: string;
  /** Shows the model the new background. */
  refImagePath?: string;
};
export type MergeResult = { ok: true; relativePath: string; shotId: string } | LostResult;

/** What was made is on disk, where there is a path, and not in the film. */
type LostResult = { ok: false; error: string; relativePath?: string };
