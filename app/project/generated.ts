import type { Dict } from '../core/values.ts';

/** What a breakdown makes of a script. Ids come when it enters a film; what else a model adds rides along. */
export type GeneratedShot = Dict & {
  type: string;
  code: string;
  desc: string;
  model: string;
  status: string;
  /** Seconds. */
  duration: number;
  vo: string;
  voSpeaker: string;
  angle: string;
  /** The same for all shots of one moment. */
  beatId: string;
  /** On a later layer: the code of the main-line shot of the act after which it plays. */
  insertAfter: string;
  sceneNum?: number;
  title?: string;
};
export type GeneratedLayer = { lt: string; title: string; name: string; shots: GeneratedShot[] };
export type GeneratedAct = { title: string; subtitle: string; layers: GeneratedLayer[] };
export type GeneratedStoryboard = {
  name: string;
  subtitle: string;
  /** "#rrggbb", or empty. */
  color: string;
  description: string;
  acts: GeneratedAct[];
  ai?: { image?: { characterContext?: string } };
  /** The cut style that a new film begins with. */
  cutGenre?: string;
};
