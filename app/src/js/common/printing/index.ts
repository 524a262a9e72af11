import type { Answer } from '../../../../core/answers.ts';
import { exportName } from '../../../../core/fileNames.ts';
import { frameOf } from '../../../../film/shape.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import type { Project, Shot } from '../../../../project/records.ts';
import { api } from '../api.ts';
import { storyboardDocument, type Printed } from './document.ts';
import { printedPictures } from './pictures.ts';

type Order = Pick<Printed, 'watermark'> & {
  project: Project;
  /** Where the page loads a shot's still from. */
  addressOf(shot: Shot): string;
};

/** Makes the storyboard's PDF of a film as this page holds it, and asks where to save it. */
export async function printStoryboard({ project, addressOf, watermark }: Order): Promise<Answer<{ path: string }>> {
  const { defaultImageSize } = await api.getSettings();
  const pictures = await printedPictures(boardShots(project), addressOf);
  const pages = storyboardDocument({
    project, watermark, aspect: frameOf(project, defaultImageSize).join(':'), pictureOf: ({ src }) => pictures.get(src), date: new Date().toLocaleDateString(),
  });
  const filename = exportName(project.name || 'storyboard');
  return api.exportPDF(new Blob([pages.toString()]), { filename, landscape: true, pageSize: 'A4' });
}
