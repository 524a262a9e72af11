import { oneLine } from '../../core/values.ts';

/** A built-in director style as it is written down; the line breaks inside its German texts are the source’s only. */
export type PresetText = {
  name: string;
  description: string;
  color: string;
  /** Who the model is and what it never gives up. */
  persona: string;
  /** Heading to guidance, in the order they are read. */
  points: Record<string, string>;
  closing: string;
};

export const promptOf = ({ persona, points, closing }: PresetText): string =>
  [
    oneLine(persona),
    Object.entries(points)
      .map(([heading, guidance]) => `${heading}: ${oneLine(guidance)}`)
      .join('\n'),
    oneLine(closing),
  ].join('\n\n');
