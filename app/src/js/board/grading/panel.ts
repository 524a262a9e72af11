import { refuse } from '../../../../core/answers.ts';
import type { LutLibrary } from '../../../../generation/grading/types.ts';
import { AMOUNTS, type GradeAmount } from '../../../../project/gradeAmounts.ts';
import type { Grade } from '../../../../project/records.ts';
import { api } from '../../common/api.ts';
import { topDialog, type Dialog } from '../../common/dialog.ts';
import { showIn } from '../../common/elements.ts';
import { showGrade } from './asInFilm.ts';
import { lutOptions } from './markup.ts';

/** The open panel: its controls and its picture always show the same grade. */

export type Grading = {
  shotId: string;
  /** The still without any LUT. */
  base: string;
  grade: Grade;
  /** The shot's grade as the panel found it. */
  found: Grade;
  luts: LutLibrary;
  /** The LUT that the picture has, or is about to get. */
  shownLut: string;
  resting?: ReturnType<typeof setTimeout>;
};

type Panel = Dialog<Grading>;
type Slider = GradeAmount | 'lutAmount';

const SLIDERS: readonly Slider[] = [...AMOUNTS, 'lutAmount'];
/** While a slider moves, no LUT is rendered. */
const REST_MS = 160;

export const openPanel = (): Panel => topDialog<Grading>()!;

const control = ({ element }: Panel, name: string): HTMLInputElement => element.querySelector(`[name=${name}]`)!;
const pictureOf = ({ element }: Panel): HTMLImageElement => element.querySelector('.graded-still > img')!;

export function tell({ element }: Panel, words: string): void {
  element.querySelector('.grading-status')!.textContent = words;
}

/** A match counts fully, and only where no LUT was picked. */
const lutOf = ({ lut, lutAmount, match }: Grade): { lut: string; lutAmount: number } =>
  lut ? { lut, lutAmount } : { lut: match?.lut ?? '', lutAmount: 100 };

async function showLut(panel: Panel): Promise<void> {
  const { data } = panel;
  const { lut, lutAmount } = lutOf(data.grade);
  const wanted = lut && `${lut} ${lutAmount}`;
  if (wanted === data.shownLut) return;
  data.shownLut = wanted;
  clearTimeout(data.resting);
  if (!lut) return void (pictureOf(panel).src = data.base);
  await new Promise((resolve) => (data.resting = setTimeout(resolve, REST_MS)));
  const seen = await api.previewLUT({ shotId: data.shotId, lut, lutAmount }).catch(() => refuse('no answer'));
  if (!panel.isOpen() || data.shownLut !== wanted) return;
  pictureOf(panel).src = seen.ok ? seen.dataUrl : data.base;
  if (!seen.ok) tell(panel, `✕ This LUT can’t be shown: ${seen.error}`);
}

/** Takes over what the controls say. */
export function readControls(panel: Panel): void {
  const { grade } = panel.data;
  for (const name of SLIDERS) {
    const slider = control(panel, name);
    grade[name] = Number(slider.value);
    slider.style.setProperty('--at', String((grade[name] - Number(slider.min)) / (Number(slider.max) - Number(slider.min))));
    showIn(slider.nextElementSibling!, name === 'lutAmount' ? `${slider.value}%` : slider.value);
  }
  grade.lut = control(panel, 'lut').value;
  grade.vhs = control(panel, 'vhs').checked;
  control(panel, 'lutAmount').disabled = !grade.lut;
  showGrade(pictureOf(panel), panel.element.querySelector('.graded-still > div')!, grade);
  void showLut(panel);
}

/** Sets the controls to a grade. */
export function setControls(panel: Panel, grade: Grade): void {
  panel.data.grade = grade;
  for (const name of SLIDERS) control(panel, name).value = String(grade[name]);
  control(panel, 'lut').innerHTML = lutOptions(panel.data.luts, grade.lut).toString();
  control(panel, 'vhs').checked = grade.vhs;
  readControls(panel);
}
