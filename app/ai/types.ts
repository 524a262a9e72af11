import type { Answer, Refusal } from '../core/answers.ts';
import type { Dict } from '../core/values.ts';
import type { GeneratedStoryboard } from '../project/generated.ts';
import type { CostEstimate, TokenUsage } from '../llm/types.ts';

/** What whoever reads one part of a script has to know of the rest. */
export type PlaceInScript = {
  /** Counts from 1. */
  part: number;
  parts: number;
  /** The numbers of its first and last scene in the whole script. */
  scenes?: readonly [first: number, last: number];
  /** The first of them began in the part before. */
  beginsWithin?: boolean;
  /** The titles of the acts that the other parts have so far. */
  actsBefore: readonly string[];
  actsAfter: readonly string[];
};

/** How a script, or one part of it, is to be broken down. */
export type BreakdownWish = {
  scriptText: string;
  place?: PlaceInScript;
  additionalContext?: string;
  /** The key of the cut style that the film has. */
  cutStyle?: string;
  lang?: string;
  detail?: string;
  angleCoverage?: string;
  /** Seconds that the shots of this request add up to; 0: any. */
  targetSec?: number;
};

/** In which way a script is read. Its model is no part of that, nor is the film's cut style: both may change before its end. */
export type Manner = Required<Pick<BreakdownWish, 'additionalContext' | 'lang' | 'detail' | 'angleCoverage' | 'targetSec'>> & {
  /** The director style: what a good storyboard is, and the form it has to come in. */
  systemPrompt: string;
};

/** What has been read of a script that is not in the film yet, part by part. */
export type ScriptBegun = { manner: Manner; storyboards: (GeneratedStoryboard | null)[]; keptAt: number };

export type Breakdown = {
  storyboard: GeneratedStoryboard;
  usage: TokenUsage;
  estimatedCost: CostEstimate;
  /** The service's own name of the model. */
  model: string;
  /** The levels of detail, when a shorter answer had to be asked for. */
  downshifted?: { from: string; to: string };
};

/** What a page asks of the breakdown. A prompt the user typed, even an emptied one, takes the place of the preset's. */
export type StoryboardWish = BreakdownWish & {
  model?: string;
  presetId?: string | null;
  customPrompt?: string | null;
  /** Of which script this is a part, when that is read for the film in the window. */
  of?: PartOf;
};

/** What comes of the part waits beside the film, with what was read of the script before. */
export type PartOf = Pick<ScriptBegun, 'storyboards'> & Pick<Manner, 'targetSec'> & { script: string; index: number };

export type GeneratedAnswer = ({ ok: true } & Breakdown) | (Refusal & { truncated?: boolean });

export type ApplyMode = 'append' | 'replace' | 'newProject';

/** Dollars, for estimates only. */
type Cost = { cost: number };

export type RefinedDescription = Answer<{ refined: string } & Cost>;
export type ShotDescription = Answer<{ desc: string; fromImage: boolean }>;
export type MotionWish = {
  code?: string;
  desc?: string;
  cameraType?: string;
  /** The user's own notes, in any language. */
  rough?: string;
  duration?: number;
  src?: string;
  model?: string;
};
export type MotionPrompt = Answer<{ prompt: string; fromImage: boolean; refined: boolean; model: string }>;
/** `fallback`: the model had no usable idea. */
export type SuggestedSize = Answer<{ code: string; fallback?: true }>;
export type CraftedPrompt = Answer<{ prompt: string; usage: TokenUsage; from: 'sketch' | 'image' }>;
export type WrittenPreset = Answer<{ preset: Dict; usage: TokenUsage; estimatedCost: CostEstimate }>;

export type ScriptBible = Answer<{ bible: string } & Cost>;

export type TitleWish = { shots: { id: string; code: string; src: string }[]; style?: string };
/** Headings by the id of their shot, also those read before something failed. */
type Titles = { titles: Record<string, string>; skipped: string[]; done: number };
export type TitledShots = ({ ok: true } & Titles) | (Refusal & Partial<Titles>);

/** An act with inserts that have no place yet; a key is the act's position, "-" and the insert's number. */
export type InsertsToPlace = {
  act: number;
  mainShots: { code: string; desc: string }[];
  inserts: { key: string; code: string; desc: string }[];
};
/** The code of the main shot after which each insert plays, by the insert's key. */
export type PlacedInserts = Answer<{ map: Record<string, unknown> }>;
