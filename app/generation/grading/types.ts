import type { Refusal } from '../../core/answers.ts';
import type { Grade } from '../../project/records.ts';
import type { Cancelled } from '../../render/types.ts';

/** A LUT by the name of its file, which grades hold, and by the one it is shown with. */
export type LutEntry = { name: string; label: string };
export type LutLibrary = { bundled: LutEntry[]; user: LutEntry[] };

export type Corrections = Pick<Grade, 'exposure' | 'contrast' | 'saturation' | 'temperature' | 'tint'>;
export type Match = NonNullable<Grade['match']>;

export type ImportedLut = { ok: true; name: string } | Refusal | Cancelled;
export type GradedImage =
  | {
      ok: true;
      path: string;
      graded: boolean;
      /** Whole sentences on what the picture lacks of its grade. */
      notices: string[];
    }
  | Refusal
  | Cancelled;
