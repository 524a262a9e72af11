import { answering, CANCELLED } from '../../../core/answers.ts';
import { DEFAULT_KEY } from '../../../film/cutting/cutTemplates.ts';
import { frameNameOf, frameOf, type FrameSize } from '../../../film/shape.ts';
import { gatherItems, hasOwnCut, isSeen, type MediaItem } from '../../../render/cutItems.ts';
import { api } from '../common/api.ts';
import { missingPictures } from '../common/exporting.ts';
import { publish } from '../common/operations.ts';
import { ask } from '../common/questions.ts';
import { printStoryboard } from '../common/printing/index.ts';
import { reloadShots } from './film.ts';
import { toSrc } from './media.ts';
import { shotLabel } from './naming.ts';
import { hasProject, S } from './state.ts';
import { T } from './texts/index.ts';
import { isBusy, tellFailure, toast, whileBusy } from './work.ts';

/** The finished film, its stills and its storyboard, as files. */

const FPS = 24;

/** Also the shots without a picture: the film's notice names them. */
const cutItems = (): MediaItem[] => gatherItems(S.project?.acts ?? [], 'all', () => true);

/** Whoever has cut the film by hand would take what comes from here for that. */
const mayLeaveCut = async (): Promise<boolean> =>
  !S.project || !hasOwnCut(S.project.timeline) ||
  ask({
    title: 'Ohne deinen Schnitt ausgeben?',
    message: 'Dieser Film ist auf der Timeline geschnitten. Hier kommt er in der Reihenfolge des Storyboards heraus, ohne diesen Schnitt und seine Musik. Den geschnittenen Film gibst du im WORKSPACE unter „Editing“ aus.',
    yes: 'STORYBOARD AUSGEBEN',
    no: 'ABBRECHEN',
  });

/** In the film's own shape, unless another one is wanted. */
async function assemble(wanted?: FrameSize): Promise<void> {
  if (isBusy()) return;
  const film = S.project;
  const items = cutItems();
  if (!film) return toast('Erst einen Film öffnen.');
  if (!items.some(isSeen)) return toast('Noch kein Shot hat ein Bild oder einen Clip.');
  const { defaultImageSize } = await api.getSettings();
  if (!(await mayLeaveCut()) || isBusy()) return;
  const own = frameOf(film, defaultImageSize);
  const [width, height] = wanted ?? own;
  const { grade = null, cutGenre } = film;
  const cutTemplate = cutGenre || DEFAULT_KEY;
  const render = () => api.assembleFinalCut({ items, width, height, fps: FPS, colorGrade: grade, cutTemplate, voiceOver: { enabled: true } });
  const answer = await whileBusy('Baue den Film zusammen — Speicherort wählen …', () => answering(render), { kind: 'film' });
  if (answer.ok) {
    const hasBars = own[0] * height !== own[1] * width;
    const bars = hasBars ? [T(`Bilder in ${frameNameOf(film, defaultImageSize)} haben darin schwarze Balken.`)] : [];
    return toast([(answer.notices.length ? '⚠ ' : '') + T('Film fertig: ') + answer.outPath, ...bars, ...answer.notices].join('\n'));
  }
  if (!('cancelled' in answer && answer.cancelled)) tellFailure(answer.error || 'Der Zusammenbau ist fehlgeschlagen.');
}

async function exportStills(): Promise<void> {
  if (isBusy()) return;
  const items = S.shots.flatMap(({ src, code }, index) => (src ? { image: src, shotCode: code || shotLabel(index) } : []));
  if (!items.length) return toast('Es gibt noch keine Bilder zum Ausgeben.');
  const answer = await whileBusy(`Kopiere ${items.length} Bilder — Zielordner wählen …`, () => answering(() => api.exportShotsImages(items)));
  if (!answer.ok) return answer.error === CANCELLED ? undefined : tellFailure(answer.error || 'Ausgeben fehlgeschlagen.');
  const { copied, failed } = answer;
  if (!failed.length) return toast(`${copied} Bilder ausgegeben.`);
  tellFailure([T(`${copied} fertig, ${failed.length} fehlgeschlagen.`), failed[0]].join('\n'));
}

async function exportPdf(): Promise<void> {
  if (isBusy()) return;
  const { project } = S;
  if (!project) return toast('Erst einen Film öffnen.');
  if (!S.shots.some(({ src }) => src)) return toast('Noch kein Shot hat ein Bild — das PDF wäre leer.');
  const answer = await whileBusy('Baue das Storyboard-PDF — Speicherort wählen …', () =>
    answering(() => printStoryboard({ project, watermark: '', addressOf: toSrc })),
  );
  if (!answer.ok) return answer.error === CANCELLED ? undefined : tellFailure(T('PDF fehlgeschlagen: ') + answer.error);
  const done = T('PDF fertig: ') + answer.path;
  const missing = await missingPictures(S.shots);
  toast(missing ? `⚠ ${done}\n${T('Diese Bilder fehlen darin, weil ihre Dateien nicht mehr da sind: ')}${missing}` : done);
}

async function openFolder(): Promise<void> {
  if (!hasProject()) return toast('Kein Projektordner bekannt.');
  const answer = await answering(() => api.openProjectFolder());
  if (!answer.ok) toast(T('Der Ordner ließ sich nicht öffnen: ') + answer.error);
}

/** By the number that the window of an export carries. */
const TARGETS: readonly (() => Promise<void>)[] = [() => assemble([1920, 1080]), () => assemble([1080, 1920]), exportStills, exportPdf];

/** Others may have worked on the film since the desk read it: a line recorded meanwhile is to be heard. */
const ofFilmNow = (write: () => Promise<void>) => async (): Promise<void> => {
  if (isBusy()) return;
  if (S.project) await reloadShots();
  await write();
};

publish({ exportFilm: ofFilmNow(assemble), openFolder, exportTarget: (target: number) => ofFilmNow(TARGETS[target] ?? exportPdf)() });
