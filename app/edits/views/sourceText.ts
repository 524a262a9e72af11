import type { Project, Shot } from '../../project/records.ts';
import { sceneFinder } from '../../project/scenes.ts';

/** What tells what happens in a shot, apart from its prompt. */
export type SourceText = {
  /** The author's own words for this shot. */
  story?: string;
  /** It was drawn, and nobody has said what the drawing shows: its prompt is a guess. */
  noSourceText?: true;
};

export type Source = SourceText & {
  /** Of the screenplay, where the shot has no words of its own. */
  scene?: string;
};

export function sourceIn({ ai }: Pick<Project, 'ai'>): (shot: Shot) => Source {
  const sceneOf = sceneFinder(ai.script);
  return (shot) => {
    const { story, references } = shot;
    if (story?.trim()) return { story: story.trim() };
    const scene = sceneOf(shot)?.text.trim();
    if (scene) return { scene };
    return references.some((path) => path.trim()) ? { noSourceText: true } : {};
  };
}
