import { messageOf, refuse, type Answer } from '../core/answers.ts';
import { isFile } from '../files/exists.ts';
import { boardShots } from '../project/boardOrder.ts';
import { changeProject } from '../project/projectFile/index.ts';
import { attachStoryToShots, type AttachedStories } from './storyboardPdf/attach.ts';
import { readShotList } from './storyboardPdf/index.ts';

export type ListAttached = AttachedStories & { rows: number };

/** Gives the shots of a film the words of their author's list, a PDF whose own text is read: no model is asked. */
export async function attachShotList(film: string, pdfPath: string, { force = false }: { force?: boolean } = {}): Promise<Answer<ListAttached>> {
  if (!(await isFile(pdfPath))) return refuse(`No such file: ${pdfPath}`);
  let rows;
  try {
    rows = (await readShotList(pdfPath)).flatMap((page) => page.rows);
  } catch (error) {
    return refuse(`Could not read the PDF text layer: ${messageOf(error)}`);
  }
  return changeProject(film, (project) => {
    const shots = boardShots(project);
    if (!shots.length) return refuse('This film has no shots yet — import the storyboard first, then attach the shot list.');
    return { ok: true as const, rows: rows.length, ...attachStoryToShots(shots, rows, { force }) };
  });
}
