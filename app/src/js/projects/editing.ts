/*
 * Edits and unlinks the films on the shelf. The edit dialog is filled from the card that
 * findProject returns, and on saving the fields are compared with that film's card again, so that
 * the request carries the differences. After a successful change loadProjects fetches the shelf
 * anew; a refused one is reported and leaves an open form as it is.
 */
import { html } from '../../../core/escape.ts';
import { USUAL_COLOUR } from '../../../project/records.ts';
import { api } from '../common/api.ts';
import { openDialog, topDialog } from '../common/dialog.ts';
import { oneAtATime } from '../common/oneAtATime.ts';
import { publish } from '../common/operations.ts';
import { ask } from '../common/questions.ts';
import { chosenColour, colourField } from './colours.ts';
import { fieldText } from './fields.ts';
import { notice } from '../common/toast.ts';
import { findProject, loadProjects } from './shelf.ts';

function openEditProjectModal(id: number): void {
  const project = findProject(id);
  // The film may have left the shelf since its button was drawn.
  if (!project) return;
  openDialog({
    title: 'Edit project',
    body: html`
      <label class="field">
        <span>Project Name</span>
        <input class="input" id="project-name" value="${project.display_name}" data-keydown="confirmEditProject" data-key="Enter" data-a0="n:${id}" />
      </label>
      <label class="field">
        <span>Subtitle (optional)</span>
        <input class="input" id="project-subtitle" value="${project.display_subtitle}" placeholder="—" />
      </label>
      ${colourField('Color (shown on the card stripe)', project.display_color || USUAL_COLOUR)}
      <p class="hint">Changes are written to <code>zolt-project.json</code> in the project folder.</p>
    `,
    footer: html`
      <button class="button" data-click="closeDialog">Cancel</button>
      <button class="button accent" data-click="confirmEditProject" data-a0="n:${id}">SAVE</button>
    `,
  });
}

/** Only what was changed: the card of a damaged film shows stand-ins, which must not replace what its backup holds. */
const changed = (value: string, before: string): string | undefined => (value === before ? undefined : value);

const confirmEditProject = oneAtATime(async (id: number): Promise<void> => {
  const name = fieldText('project-name');
  const before = findProject(id)!;
  if (!name) return notice('PROJECT NAME REQUIRED');
  // Held from before the request, so that the answer closes this form and not one opened later.
  const form = topDialog();
  // An untouched field goes out as undefined, an emptied one as empty text: the subtitle "Pilot"
  // left alone gives undefined, cleared it gives ''. The colour is compared with the same fallback
  // the dialog was opened with; otherwise a film without a colour would be given USUAL_COLOUR by
  // merely being renamed.
  const answer = await api.updateProjectMeta(id, {
    name: changed(name, before.display_name),
    subtitle: changed(fieldText('project-subtitle'), before.display_subtitle),
    color: changed(chosenColour(), before.display_color || USUAL_COLOUR),
  });
  if (!answer.ok) return notice(`ERROR: ${answer.error}`);
  form?.close();
  notice('✓ PROJECT UPDATED');
  await loadProjects();
});

/**
 * Nothing is sent unless the question is answered with yes.
 */
async function unlinkProject(id: number, name: string): Promise<void> {
  if (!(await ask({ title: `Unlink "${name}"?`, message: 'Folder stays untouched on disk.', yes: 'Unlink' }))) return;
  const answer = await api.unlinkProject(id);
  if (!answer.ok) return notice(`ERROR: ${answer.error || 'could not unlink'}`);
  await loadProjects();
  notice('✓ UNLINKED');
}

publish({ openEditProjectModal, confirmEditProject, unlinkProject });
