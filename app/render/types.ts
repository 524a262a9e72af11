import type { Refusal } from '../core/answers.ts';
import type { CutItem, CutTemplate } from '../film/cutting/cutTemplates.ts';
import type { Paper } from '../platform/paper.ts';
import type { Grade, Keyframe, RemapKey, SubtitleCue } from '../project/records.ts';
import type { CutProfile } from './cutLearn.ts';

/** What became of shots' pictures or clips that were to be copied into a folder. */
export type CopiedMedia = {
  copied: number;
  /** For each file left out, the shot's code and the reason. */
  failed: string[];
  folder: string;
};

/** A timeline written for editing programs, and how many clips of each kind are in it. */
export type EditingXmlFile = { path: string; shotsExported: number; audioTracks: number };

export type AnimaticFormat = 'mp4' | 'webm' | 'mov';

export type AnimaticRequest = {
  format: AnimaticFormat;
  fps: number;
  w: number;
  h: number;
  /** Megabits a second of a WebM, and what comes to the same in an MP4. */
  quality: number;
  suggestedName: string;
};

/** A still of the animatic, in Base64, and for how many seconds it is shown. */
export type AnimaticFrame = { jpeg: string; dur: number; audio?: string };

export type PrintOptions = {
  /** How the suggested name begins. */
  filename?: string;
  landscape?: boolean;
  pageSize?: Paper['size'];
};

/** A cut style learned from a reference film. */
export type LearnedCutStyle = {
  id: string;
  name: string;
  description: string;
  /** The name of the reference film's file. */
  source: string;
  createdAt: string;
  stats: Pick<CutProfile, 'avg' | 'min' | 'max' | 'cv' | 'transitions' | 'bpm' | 'pacing'> & { shots: number };
  profile: CutTemplate;
};

export type RenderPhase =
  | 'normalize' | 'transition' | 'concat' | 'loudnorm' | 'subtitles' | 'burn' | 'overlay' | 'audio' | 'mux' | 'trim' | 'done';

export type FinalCutProgress = {
  phase: RenderPhase;
  /** Parts of the film that are finished, out of `total`. */
  step?: number;
  total?: number;
  pct?: number;
  /** A transition was asked for, but the film has too many shots for one. */
  note?: 'too-many-shots-hardcut';
};

/** The size and form of a film to be written; without a width and a height the named size counts. */
export type FilmFormat = { width?: number; height?: number; resolution?: string; fps?: number; colorGrade?: Partial<Grade> | null };

/** Keys of subtitle languages: those that can be switched on, and the one that is part of the picture. */
export type SubtitleChoice = { languages: string[]; burn: string | null };

/** A shot of the final cut, in film order. Paths are absolute or relative to the project folder. */
export type CutRequestItem = {
  id: string;
  video?: string;
  src?: string;
  audio?: string;
  duration?: number;
  lockDur?: boolean;
  vo?: string;
  voSpeaker?: string;
  voAudio?: string;
  muteClipAudio?: boolean;
  beatId?: string;
  angle?: string;
  grade?: Partial<Grade> | null;
};

export type FinalCutRequest = FilmFormat & {
  /** Those that there is nothing to see of are named in the answer. */
  items: CutRequestItem[];
  /** The key of a cut template, or a learned one. */
  cutTemplate?: string | CutTemplate;
  /** Brings the sound to the level that players expect; without it, as the template wants. */
  loudnorm?: boolean;
  /** Joins the shots without the transitions of the template. */
  hardCuts?: boolean;
  voiceOver?: { enabled: boolean; narratorVoiceId?: string; model?: string } | null;
  subtitles?: SubtitleChoice | null;
};

export type SubtitleSummary = {
  burned: string | null;
  /** How many languages can be switched on in the film. */
  tracks: number;
  languages: string[];
  /** The subtitle files beside the film. */
  srt: string[];
};

export type Rendering = Refusal & { cancelled?: boolean };
export type Cancelled = { ok: false; cancelled: true; error?: undefined };

export type Delivered = {
  ok: true;
  outPath: string;
  subtitles: SubtitleSummary | null;
  /** Whole sentences on what is not in the film as planned, each naming its shot or language. */
  notices: string[];
};

export type FinalCutAnswer =
  | (Delivered & {
      stats: {
        clips: number;
        stills: number;
        skipped: number;
        segments: number;
        voices: number;
        cut: string | CutTemplate;
        transition: CutTemplate['transition'];
        transitionDowngraded: boolean;
        seconds: number;
      };
    })
  | Rendering
  | Cancelled;

/** A clip of the timeline's main track. */
export type TimelineVideoItem = {
  id: string;
  video?: string;
  src?: string;
  startTime?: number | null;
  duration?: number;
  trimStart?: number;
  speed?: number;
  remapKeyframes?: RemapKey[];
  opacityKeyframes?: Keyframe[];
  grade?: Partial<Grade> | null;
  vo?: string;
  voSpeaker?: string;
  muteClipAudio?: boolean;
};

export type TimelineAudioItem = {
  src: string;
  startTime?: number;
  inOffset?: number;
  duration?: number;
  gain?: number;
  volumeKeyframes?: Keyframe[];
  /** Nobody speaks: the clips' own sounds need not step back. */
  isMusic?: boolean;
  /** Steps back while somebody speaks. */
  bed?: boolean;
};

export type TimelineOverlayItem = Omit<TimelineVideoItem, 'id' | 'vo' | 'voSpeaker'> & {
  id?: string;
  track?: number;
  scale?: number;
  x?: number;
  y?: number;
};

export type TimelineExportRequest = FilmFormat & {
  videoItems: TimelineVideoItem[];
  audioItems?: TimelineAudioItem[];
  overlayItems?: TimelineOverlayItem[];
  transition?: { type: CutTemplate['transition']; duration: number } | null;
  loudnorm?: boolean;
  subtitles?: SubtitleChoice | null;
  /** The subtitles that lie on the timeline; without them those that are stored with the film. */
  written?: SubtitleCue[];
  /** What is said in this cut, on the editor's clock, for a film without subtitles; without it the lines of its clips count. */
  cues?: Omit<SubtitleCue, 'id'>[];
  /** The range to export, on the clock without gaps and on the editor's own. */
  trim?: { start?: number; end?: number; absStart?: number; absEnd?: number } | null;
};

export type TimelineExportAnswer =
  | (Delivered & {
      stats: {
        clips: number;
        audioClips: number;
        overlays: number;
        overlaysRequested: number;
        overlaysFailed: boolean;
        overlayError: string;
        audio: boolean;
        audioFailed: boolean;
        audioError: string;
        totalDur: number;
      };
    })
  | Rendering
  | Cancelled;

export type CutPlanRequest = {
  /** Shots in film order; their clips are measured. On a timeline they may begin later in those, and run at another speed. */
  items: (CutItem & { id: string; video?: string; clipIn?: number; speed?: number })[];
  key?: string | CutTemplate;
};
export type CutPlan = {
  /** The new length of each shot, in order. */
  items: { id: string; duration: number }[];
  transition: { type: CutTemplate['transition']; duration: number };
  audio: { fade: number; normalize: boolean };
  hardCutEdges: boolean[];
};
