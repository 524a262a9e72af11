/*
 * Opens the context menu of a shot's card, by right click, by Shift+F10 or from a button. A table
 * lists the entries with the operation each one calls and the condition under which it is offered.
 * When the menu opens, the table is filtered for the shot at hand and turned into rows, whose
 * operations get the shot's id first. Nothing is kept between two openings.
 */
import { ic } from '../../common/icons.ts';
import type { IconName } from '../../common/iconDrawings.ts';
import { findOperation, publish } from '../../common/operations.ts';
import { openCtxMenu } from '../../common/ctxMenu.ts';
import { cardOf } from '../drawing/index.ts';
import { hasGradeClipboard } from '../grading/clipboard.ts';
import { gradeFor } from '../grading/preview.ts';
import { findShot } from '../lookups.ts';
import { atPoint } from '../../common/places.ts';
import '../copies/saveCopies.ts';
import { showDuplicateMenu } from '../selection/index.ts';
import type { BoardShot } from '../state.ts';

/** Everything that can be done with one shot. */

type Entry = {
  label: string;
  icon: IconName;
  keys?: string;
  look?: string;
  /** The operation, given the shot's id and then these. */
  calls: string;
  /**
   * Worked out when the menu opens, so the row carries the values the shot had at that moment.
   */
  also?: (shot: BoardShot) => string[];
  /**
   * Without it the entry is offered for every shot. False, 0 or an empty text hides the entry;
   * null or undefined counts as yes.
   */
  when?: (shot: BoardShot) => unknown;
};

const hasImage = ({ src }: BoardShot): boolean => Boolean(src);
/**
 * Asks for both pictures: a last frame without a main image does not count.
 */
const hasLastFrame = ({ src, srcLast }: BoardShot): boolean => Boolean(src && srcLast);

/**
 * The inner lists are the menu's groups, in the order shown. Several entries share one operation
 * and differ only in what they add: openSingleImageGen gets the id alone for the main image, and
 * "srcFirst" or "srcLast" after it for a frame. Video versions are offered only if one of them is
 * not the current video.
 */
const GROUPS: readonly (readonly Entry[])[] = [
  [
    { label: 'Edit shot…', icon: 'pencil', calls: 'editShot' },
    { label: 'Open in Lightbox', icon: 'expand', keys: 'Dbl-Click', calls: 'openLightbox' },
    { label: 'Generate AI Image', icon: 'refresh', calls: 'openSingleImageGen' },
    { label: 'Rebuild image (edit)…', icon: 'pencil', calls: 'openEditImageGen', when: hasImage },
    { label: 'Generate AI Video', icon: 'film', calls: 'openSingleVideoGen' },
    { label: 'Add coverage angles…', icon: 'copy', calls: 'openCoverageAngles', when: hasImage },
    { label: 'Generate first frame (video start)…', icon: 'film', calls: 'openSingleImageGen', also: () => ['srcFirst'], when: hasImage },
    { label: 'Generate last frame (video end)…', icon: 'film', calls: 'openSingleImageGen', also: () => ['srcLast'], when: hasImage },
    {
      label: 'Use current image as last frame', icon: 'film', calls: 'useEditImageResult',
      // Shown only while the last frame is empty, so it never stands beside "Clear last frame".
      also: ({ src }) => [src, 'last'], when: (shot) => hasImage(shot) && !hasLastFrame(shot),
    },
    { label: 'Set first frame from file…', icon: 'image', calls: 'pickFirstFrame', when: hasImage },
    { label: 'Set last frame from file…', icon: 'image', calls: 'pickLastFrame', when: hasImage },
    { label: 'Clear last frame', icon: 'x', calls: 'clearLastFrame', when: hasLastFrame },
    { label: '⇄ Mirror (horizontal)', icon: 'image', calls: 'flipShotImage', also: () => ['horizontal', 'src'], when: hasImage },
    { label: '⇄ Mirror last frame', icon: 'image', calls: 'flipShotImage', also: () => ['horizontal', 'srcLast'], when: hasLastFrame },
    { label: 'Image versions…', icon: 'copy', calls: 'openVersions', when: ({ versions }) => versions.length > 0 },
    { label: 'Video versions…', icon: 'film', calls: 'openVideoVersions', when: ({ video, videoVersions }) => videoVersions.some(({ path }) => path !== video) },
    { label: 'Composite / BG replace…', icon: 'film', calls: 'openVideoComp' },
    { label: 'Remove video (keep image)', icon: 'film', calls: 'removeShotVideo', when: ({ video }) => video },
    { label: 'Color grade…', icon: 'sliders', calls: 'openGradingPanel', when: hasImage },
    {
      label: 'Paste grade here', icon: 'copy', calls: 'pasteShotGrade',
      // The clipboard is asked at each opening, so the entry can come and go without any change to
      // the shot.
      when: (shot) => hasImage(shot) && hasGradeClipboard(),
    },
    {
      label: 'Export graded PNG…', icon: 'download', calls: 'exportGradedImage',
      when: (shot) => hasImage(shot) && gradeFor(shot) !== null,
    },
    { label: 'Draw / paint over', icon: 'pencil', calls: 'openDrawingMode' },
    { label: '3D Scene Editor', icon: 'box', calls: 'openSceneEditor' },
  ],
  [
    { label: 'Duplicate to layer…', icon: 'copy', calls: 'duplicateFromMenu' },
    { label: 'Export image as PNG…', icon: 'download', calls: 'exportShotImage' },
  ],
  [{ label: 'Delete shot', icon: 'x', keys: 'Del', look: 'danger', calls: 'deleteShot' }],
];

/**
 * An entry also needs a published operation under its name; otherwise it is left out. Mirroring
 * the last frame of shot "s1" gets the arguments "s1", "horizontal", "srcLast". A shot that is no
 * longer found opens no menu.
 */
function openShotMenu(shotId: string, x: number, y: number): void {
  const shot = findShot(shotId);
  if (!shot) return;
  openCtxMenu({
    id: 'pq-ctx',
    groups: GROUPS.map((entries) =>
      entries
        .filter(({ calls, when }) => findOperation(calls) && (when?.(shot) ?? true))
        .map(({ label, icon, keys, look, calls, also }) => ({
          label, side: keys, look, calls, mark: ic(icon), args: [shotId, ...(also?.(shot) ?? [])],
        })),
    ),
    placing: atPoint(x, y),
  });
}

/**
 * The button's lower left corner takes the place of the mouse.
 */
function openShotMenuAt(button: Element, shotId: string): void {
  const { left, bottom } = button.getBoundingClientRect();
  openShotMenu(shotId, left, bottom);
}

/** Beside the card's own button for it, or beside the card where that has no room for the button. */
function duplicateFromMenu(shotId: string): void {
  const card = cardOf(shotId);
  const button = card?.querySelector('[data-click=showDuplicateMenu]');
  // A button that is not displayed has no client rects, so it counts like a missing one and the
  // card is used.
  if (card) showDuplicateMenu(shotId, button?.getClientRects().length ? button : card);
}

// Listens on the document, so cards drawn later need no listener of their own. Outside a card the
// browser's own menu still comes.
document.addEventListener('contextmenu', (event) => {
  const card = event.target instanceof Element && event.target.closest<HTMLElement>('.card[data-sid]');
  if (!card) return;
  event.preventDefault();
  openShotMenu(card.dataset.sid!, event.clientX, event.clientY);
});

// The keyboard's way to the same menu. It works from anything focused within a card, and the menu
// hangs below the card's picture area.
document.addEventListener('keydown', (event) => {
  const card = event.key === 'F10' && event.shiftKey && (event.target as Element).closest<HTMLElement>('.card[data-sid]');
  if (card) openShotMenuAt(card.querySelector('.card-media')!, card.dataset.sid!);
});

// duplicateFromMenu has to be published although it is used only in the table above: the menu
// finds operations by name.
publish({ openShotMenuAt, duplicateFromMenu });
