import type { ChosenMedia } from '../chooseMedia.ts';
import type { ShotForm } from './shotForm.ts';

/** What the open editor is about. */
export type Editing = {
  /** The shot that is edited; absent for a new one. */
  shotId?: string;
  /** Where a new shot goes. */
  layerId?: string;
  /** The fields as they were filled in. */
  opened: ShotForm;
  picked?: ChosenMedia;
};
