import type { Project } from '../project/records.ts';
import { hasOwnCut } from '../render/cutItems.ts';

const KEPT =
  'The film has an edit of its own on the timeline, which keeps its order and its lengths: this has changed the storyboard alone. The user changes that edit on ' +
  'the board, under “Editing”.';

/** What else there is to say of a new order or new lengths. */
export const keptCut = ({ timeline }: Pick<Project, 'timeline'>): string => (hasOwnCut(timeline) ? KEPT : '');
