import { same } from '../../../../project/merge.ts';
import { topDialog } from '../../common/dialog.ts';
import { keptName } from '../../common/keptNames.ts';
import { publish } from '../../common/operations.ts';
import { readPreference, writePreference } from '../../common/preferences.ts';
import { filmHere } from '../state.ts';
import type { Editing } from './editing.ts';
import { readForm } from './fields.ts';
import type { ShotForm } from './shotForm.ts';

/**
 * What is typed into the editor reaches its shot only when it is saved. Until then it is kept aside
 * in the browser, so that neither a crash of the page nor the closing of the window takes it away.
 */
export type Draft = Editing & { form: ShotForm };

const draftKey = (): string => keptName('draft', filmHere());

export const forgetDraft = (): void => writePreference(draftKey(), '');

export function keepDraft(): void {
  const editing = topDialog<Partial<Editing>>()?.data;
  // Another dialog may lie over the editor by now.
  if (!editing?.opened) return;
  const form = readForm(editing.opened);
  if (same(form, editing.opened) && !editing.picked) forgetDraft();
  else writePreference(draftKey(), JSON.stringify({ ...editing, form }));
}

/** What an earlier page could neither save nor discard. It is handed out once: a damaged one must not come back. */
export function takeDraft(): Draft | undefined {
  const kept = readPreference(draftKey());
  if (!kept) return undefined;
  forgetDraft();
  return JSON.parse(kept) as Draft;
}

publish({ keepDraft });
