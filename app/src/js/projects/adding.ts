/*
 * Brings films onto the shelf in three ways: a new one from the dialog, the bundled sample, or a
 * folder that exists already. Each asks the main process to do the work, tells the outcome in a
 * notice and, on success, loads the shelf again, since nothing here adds the film to it directly.
 */
import { CANCELLED } from '../../../core/answers.ts';
import { count } from '../../../core/count.ts';
import { html, type Markup } from '../../../core/escape.ts';
import type { TemplateSummary } from '../../../project/types.ts';
import { api } from '../common/api.ts';
import { openDialog, topDialog } from '../common/dialog.ts';
import { oneAtATime } from '../common/oneAtATime.ts';
import { publish } from '../common/operations.ts';
import { ask } from '../common/questions.ts';
import { chosenColour, colourField, PROJECT_COLORS } from './colours.ts';
import { fieldText } from './fields.ts';
import { notice } from '../common/toast.ts';
import { loadProjects, projectCount } from './shelf.ts';

/**
 * Longer reading time for the notice that names the folder of the sample.
 */
const SAMPLE_NOTICE_MS = 5000;

const templateOption = ({ file, name, shots, acts }: TemplateSummary): Markup =>
  html`<option value="${file}">${name} (${count(shots, 'shot')}, ${count(acts, 'act')})</option>`;

/** Every new film begins with the next colour, so that neighbours on the shelf differ. */
const nextColour = (): string => PROJECT_COLORS[projectCount() % PROJECT_COLORS.length]![0];

/**
 * The templates are fetched first, so the dialog opens with its list complete; if that fails, the
 * empty project is still on offer. The colour goes by the number of films: with as many films as
 * colours, the remainder is 0 and the first colour comes round again.
 */
async function openNewProjectModal(): Promise<void> {
  const templates = await api.listProjectTemplates().catch(() => []);
  openDialog({
    title: 'New project',
    body: html`
      <label class="field">
        <span>Project Name *</span>
        <input class="input" id="project-name" placeholder="e.g. My Short Film" data-keydown="confirmNewProject" data-key="Enter" />
      </label>
      <label class="field">
        <span>Start From <small>(optional skeleton)</small></span>
        <select class="input" id="project-template">
          <option value="">— Empty project —</option>
          ${templates.map(templateOption)}
        </select>
      </label>
      <label class="field">
        <span>Subtitle (optional)</span>
        <input class="input" id="project-subtitle" placeholder="e.g. Sci-fi noir prototype" />
      </label>
      ${colourField('Color', nextColour())}
      <p class="hint">
        → Folder will be created automatically in your project location<br />
        (Settings → Storage Paths to change the default)
      </p>
    `,
    footer: html`
      <button class="button apart" data-click="loadSampleProject" data-tip="Install and link the bundled example film">EXAMPLE PROJECT</button>
      <button class="button" data-click="closeDialog">Cancel</button>
      <button class="button accent" data-click="confirmNewProject">CREATE</button>
    `,
  });
}

/**
 * Enter in the name field and the CREATE button both lead here, hence the wrapper around it.
 */
const confirmNewProject = oneAtATime(async (): Promise<void> => {
  const name = fieldText('project-name');
  if (!name) return notice('PROJECT NAME REQUIRED');
  // Held on to before the wait, so that the form which was sent is closed and not whatever is on
  // top afterwards.
  const form = topDialog();
  const answer = await api.createNewProject({
    name,
    subtitle: fieldText('project-subtitle'),
    color: chosenColour(),
    template: fieldText('project-template'),
  });
  // Returns before the form is closed, so what was typed stays for another try.
  if (!answer.ok) return notice(`ERROR: ${answer.error}`);
  form?.close();
  notice('✓ PROJECT CREATED');
  await loadProjects();
});

const loadSampleProject = oneAtATime(async (): Promise<void> => {
  const isWanted = await ask({
    title: 'Install the sample project?',
    message: 'It will be copied to your Documents folder and linked.',
    yes: 'Install',
  });
  // Declining ends it without a notice, and nothing has been copied yet.
  if (!isWanted) return;
  const answer = await api.installSampleProject();
  if (!answer.ok) return notice(`FAILED: ${answer.error}`);
  notice(`✓ Sample installed at ${answer.folderPath}`, SAMPLE_NOTICE_MS);
  await loadProjects();
});

const pickAndLink = oneAtATime(async (): Promise<void> => {
  const answer = await api.pickAndLink();
  if (answer.ok) {
    notice('✓ FOLDER LINKED');
    // Linking a folder changes what the shelf has to show. A picker that was cancelled also comes
    // back as not ok, but is passed over in silence below, since the user knows about it.
    await loadProjects();
  } else if (answer.error !== CANCELLED) notice(`ERROR: ${answer.error}`);
});

publish({ openNewProjectModal, confirmNewProject, loadSampleProject, pickAndLink });
