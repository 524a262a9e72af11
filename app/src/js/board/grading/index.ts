import { answering, type Answer } from '../../../../core/answers.ts';
import { combineGrades, gradeFilm, keptGrade, takeChanges } from '../../../../film/looks/gradeBake.ts';
import type { LutLibrary } from '../../../../generation/grading/types.ts';
import type { Grade } from '../../../../project/records.ts';
import { api } from '../../common/api.ts';
import { openDialog, type Dialog } from '../../common/dialog.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { edit } from '../edit.ts';
import { editCard } from '../editCard.ts';
import { findShot } from '../lookups.ts';
import { toSrc } from '../media.ts';
import { selectedShots } from '../selection/index.ts';
import { refreshShotEditGrade } from '../shotEditor/gradeState.ts';
import { openProject } from '../state.ts';
import { fitEffects } from './asInFilm.ts';
import { copiedGrade, copyGrade, gradeShots, ownGrade } from './clipboard.ts';
import './exporting.ts';
import { fullscreenCaption, gradingBody, gradingFooter } from './markup.ts';
import { openPanel, readControls, setControls, tell, type Grading } from './panel.ts';

/** The grade of one shot, seen while it is made. It reaches the film only when it is kept. */

const listLuts = (): Promise<LutLibrary> => api.listLUTs().catch(() => ({ bundled: [], user: [] }));

const openGradingPanel = oneAtATime(async (shotId: string): Promise<void> => {
  const luts = await listLuts();
  const shot = findShot(shotId);
  if (!shot) return;
  if (!shot.src) return toast("Generate this shot's image first.");
  const [base, grade] = [toSrc(shot), ownGrade(shot)];
  const panel = openDialog<Grading>({
    title: `COLOR GRADE — ${shot.code}`,
    body: gradingBody(base),
    footer: gradingFooter,
    size: 'wide',
    data: { shotId, base, grade, found: structuredClone(grade), luts, shownLut: '' },
  });
  fitEffects(panel.element.querySelector('.graded-still > img')!);
  setControls(panel, grade);
});

/** An editor of the shot may lie below the panel. */
function closeWith(panel: Dialog<Grading>, words: string): void {
  panel.close();
  refreshShotEditGrade(panel.data.shotId);
  toast(words);
}

function gpSave(): void {
  const panel = openPanel();
  const { shotId, found, grade } = panel.data;
  const shot = findShot(shotId);
  if (!shot) return;
  editCard(`Grade ${shot.code || shotId}`, shot, { grade: keptGrade(takeChanges(ownGrade(shot), found, grade)) });
  closeWith(panel, 'GRADE SAVED');
}

function gpApplySelection(): void {
  const panel = openPanel();
  const shots = selectedShots();
  if (!shots.length) return toast('No shots selected');
  gradeShots('Grade → selection', shots, panel.data.grade);
  closeWith(panel, `✓ Grade applied to ${shots.length} shot(s)`);
}

function gpSetProjectLook(): void {
  const panel = openPanel();
  edit('Project look', () => gradeFilm(openProject(), keptGrade(panel.data.grade)));
  closeWith(panel, 'PROJECT LOOK SET — applied under every shot');
}

function gpPaste(): void {
  const grade = copiedGrade();
  if (grade) setControls(openPanel(), grade);
}

async function gpImportLUT(): Promise<void> {
  const panel = openPanel();
  const brought = await api.importLUT().catch(() => null);
  if (!brought) return toast('LUT import failed');
  if (!brought.ok) return brought.error === undefined ? undefined : toast(`LUT import failed: ${brought.error}`);
  // The file may have taken the place of another with its name.
  Object.assign(panel.data, { luts: await listLuts(), shownLut: '' });
  if (panel.isOpen()) setControls(panel, { ...panel.data.grade, lut: brought.name });
}

/** Takes over what the main process reads from the still, beside whatever was set meanwhile. */
async function takeOver(panel: Dialog<Grading>, ask: () => Promise<Answer<{ grade: Partial<Grade> }>>, done: string): Promise<void> {
  const read = await answering(ask);
  if (!panel.isOpen()) return;
  if (!read.ok) return tell(panel, `✕ ${read.error || 'failed'}`);
  setControls(panel, { ...panel.data.grade, ...read.grade });
  tell(panel, done);
}

function gpAuto(): Promise<void> {
  const panel = openPanel();
  tell(panel, '✨ Analysing…');
  return takeOver(panel, () => api.gradeAuto({ shotId: panel.data.shotId }), '✓ Auto applied');
}

async function gpMatch(): Promise<void> {
  const panel = openPanel();
  tell(panel, 'Pick a reference image…');
  const picked = await api.pickImage().catch(() => null);
  if (!picked) return tell(panel, 'Cancelled');
  tell(panel, 'Matching…');
  const hidden = panel.data.grade.lut ? ' — seen once no LUT is picked' : '';
  await takeOver(panel, () => api.gradeMatchReference({ shotId: panel.data.shotId, refFile: picked.path }), `✓ Matched to reference${hidden}`);
}

function gpToggleFullscreen(button: HTMLElement): void {
  const isFull = openPanel().element.classList.toggle('max');
  button.innerHTML = fullscreenCaption(isFull).toString();
}

publish({
  openGradingPanel,
  openGradingNested: openGradingPanel,
  gpUpdate: () => readControls(openPanel()),
  gpReset: () => setControls(openPanel(), combineGrades()),
  gpCopy: () => copyGrade(openPanel().data.grade),
  gpPaste,
  gpSave,
  gpApplySelection,
  gpSetProjectLook,
  gpImportLUT,
  gpAuto,
  gpMatch,
  gpToggleFullscreen,
});
