import { html } from '../../../../core/escape.ts';
import { foreignPicture } from '../../../../core/mediaExtensions.ts';
import { byId } from '../elements.ts';
import { drawSmaller } from '../loadPicture.ts';
import { toast } from '../toast.ts';
import { panel, type Attachment } from './state.ts';

/** Reference pictures for the next message: chosen, pasted or dropped. */

const MOST = 20;
const EDGE = 1200;
const QUALITY = 0.82;

/** A photo of a phone has no type where the system knows none. */
const isPicture = ({ type, name }: File): boolean => type.startsWith('image/') || foreignPicture(name) !== '';

async function readPicture(file: File): Promise<Attachment | undefined> {
  const address = URL.createObjectURL(file);
  const dataURL = await drawSmaller(address, EDGE, QUALITY).finally(() => URL.revokeObjectURL(address));
  return dataURL ? { dataURL, name: file.name || 'Bild' } : undefined;
}

export function renderAttachments(): void {
  const strip = byId('agent-atts');
  strip.hidden = !panel.attachments.length;
  strip.innerHTML = html`${panel.attachments.map(({ dataURL, name }) => html`
    <li><img src="${dataURL}" alt="${name}" data-tip="${name}"><button data-tip="Entfernen" aria-label="${`${name} entfernen`}">✕</button></li>`)}`.toString();
  strip.querySelectorAll('button').forEach((button, index) =>
    button.addEventListener('click', () => {
      panel.attachments.splice(index, 1);
      renderAttachments();
      byId('agent-input').focus();
    }),
  );
}

async function add(files: readonly File[]): Promise<void> {
  for (const file of files) {
    if (panel.attachments.length >= MOST) {
      toast(`Max. ${MOST} Referenzbilder pro Nachricht.`);
      break;
    }
    const picture = await readPicture(file);
    if (picture) panel.attachments.push(picture);
    else toast(`„${file.name}“ lässt sich nicht lesen: als JPEG speichern.`);
  }
  renderAttachments();
}

let adding: Promise<unknown> = Promise.resolve();

/** One after the other, also when more come meanwhile. What is no picture is passed over. */
export function addAttachments(files: Iterable<File>): void {
  const pictures = [...files].filter(isPicture);
  if (pictures.length) adding = adding.then(() => add(pictures));
}

/** Resolves once no picture is being read any more. */
export const attachmentsRead = (): Promise<unknown> => adding;

export function agentAttachPick(): void {
  const chooser = byId<HTMLInputElement>('agent-file');
  // The same file can be chosen again.
  chooser.value = '';
  chooser.click();
}

const carriesFiles = ({ dataTransfer }: DragEvent): boolean => Boolean(dataTransfer?.types.includes('Files'));

/** Only the panel takes what is dropped here; the page's own places for files stay as they are. */
export function takePictures(overlay: HTMLElement): void {
  const mark = (isOver: boolean): void => void overlay.classList.toggle('agent-dragging', isOver);
  byId<HTMLInputElement>('agent-file').addEventListener('change', ({ target }) => addAttachments((target as HTMLInputElement).files ?? []));
  byId('agent-input').addEventListener('paste', (event) => {
    const { files = [], types = [] } = event.clipboardData ?? {};
    const pictures = [...files].filter(isPicture);
    // Cells of a spreadsheet bring a picture of themselves along; what is wanted are their words.
    const isText = ['text/plain', 'text/html'].every((type) => types.includes(type));
    if (!pictures.length || isText) return;
    event.preventDefault();
    addAttachments(pictures);
  });
  overlay.addEventListener('dragover', (event) => {
    if (!carriesFiles(event)) return;
    event.preventDefault();
    mark(true);
  });
  overlay.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!(relatedTarget instanceof Node && overlay.contains(relatedTarget))) mark(false);
  });
  overlay.addEventListener('drop', (event) => {
    mark(false);
    if (!carriesFiles(event)) return;
    event.preventDefault();
    addAttachments(event.dataTransfer!.files);
  });
}
