import { messageOf } from '../../../../core/answers.ts';
import { publish } from '../../common/operations.ts';
import { progressToast, toast } from '../../common/toast.ts';
import { findShot } from '../lookups.ts';
import type * as Editor from './editor.ts';

/** The way into the 3D scene editor, which comes after the board: its library is two megabytes that a film does without. */

const NOTICE_MS = 10_000;

let editor: typeof Editor | undefined;
let failure = '';
/** The shot to open as soon as the editor is there. */
let wanted = '';
const waiting = progressToast();

const tellFailure = (): void => toast(`3D SCENE unavailable — the 3D library failed to load: ${failure}`, NOTICE_MS);

function openSceneEditor(shotId: string): Promise<void> | void {
  const shot = findShot(shotId);
  if (!shot) return;
  if (editor) return editor.open(shot);
  if (failure) return tellFailure();
  wanted = shotId;
  waiting.tell('The 3D library is still loading. The scene opens in a moment.');
}

export async function loadSceneEditor(): Promise<void> {
  try {
    editor = await import('./editor.ts');
    if (wanted) void openSceneEditor(wanted);
  } catch (error) {
    failure = messageOf(error);
    console.error('[scene3d]', error);
    tellFailure();
  } finally {
    waiting.end();
  }
}

publish({ openSceneEditor });
