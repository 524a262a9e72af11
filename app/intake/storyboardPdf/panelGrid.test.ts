import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cellsFor, detectGrid, inkBounds, panelCells, snapToCell, withoutHeader, type PixelRect, type Raster } from './panelGrid.ts';

type Mark = [x: number, y: number, width: number, height: number, grey?: number];

/** White paper with rectangles on it. */
function paper(width: number, height: number, marks: readonly Mark[]): Raster {
  const data = new Uint8Array(width * height).fill(255);
  for (const [left, top, wide, high, grey = 0] of marks) {
    for (let y = top; y < top + high; y++) data.fill(grey, y * width + left, y * width + left + wide);
  }
  return { data, width, height };
}

const frame = (x: number, y: number, width: number, height: number): Mark[] => [
  [x, y, width, 1], [x, y + height - 1, width, 1], [x, y, 1, height], [x + width - 1, y, 1, height],
];
const sketch = (x: number, y: number, width: number, height: number): Mark[] =>
  Array.from({ length: height / 4 }, (_, index) => [x + ((index * 17) % (width - 10)), y + index * 4, 10, 3]);

/** Number, drawing and story; the rows of 100 pixels begin at 40, below a tinted header without a line of its own. */
const table = (rows: number, separator = 0): Mark[] => [
  [20, 20, 360, 20, 225], [30, 26, 20, 8],
  ...Array.from({ length: rows - 1 }, (_, index): Mark => [20, 140 + index * 100, 361, 1, separator]),
  ...frame(20, 20, 361, 21 + rows * 100),
  [60, 20, 1, 20 + rows * 100], [240, 20, 1, 20 + rows * 100],
];

test('the cells of the drawings are found between the lines of a table', () => {
  const drawings = [0, 1, 2].flatMap((row) => [...frame(80, 50 + row * 100, 140, 80), ...sketch(90, 60 + row * 100, 120, 60)]);
  const words = [0, 1, 2].flatMap((row): Mark[] => [[30, 50 + row * 100, 10, 8], [250, 50 + row * 100, 110, 8]]);
  for (const separator of [0, 210, 230]) {
    const found = panelCells(paper(400, 400, [...table(3, separator), ...drawings, ...words]));
    assert.ok(found.ok, found.reason);
    assert.deepEqual([found.columns, found.rows, found.storyboardCol], [3, 3, 1]);
    assert.deepEqual(found.cells.map(({ top, height }) => [top, top + height]), [[39, 140], [140, 240], [240, 340]]);
    assert.deepEqual([found.cells[0]?.left, found.cells[0]?.width], [60, 180]);
  }
});

test('a header between lines of its own is no place for a drawing', () => {
  const ruled = (...lines: number[]): Mark[] => [...frame(20, 20, 361, lines.at(-1)! - 19), ...lines.map((y): Mark => [20, y, 361, 1]), ...sketch(30, 70, 340, 160)];
  const placesFor = (drawings: number, ...lines: number[]): number[] =>
    withoutHeader(panelCells(paper(400, 400, ruled(...lines))), drawings).cells.map(({ top }) => top);
  assert.deepEqual(placesFor(2, 50, 150, 250), [50, 150]);
  assert.deepEqual(placesFor(3, 50, 150, 250), [20, 50, 150]);
  // The first of three drawings, one of which a list forgot.
  assert.deepEqual(placesFor(2, 100, 180, 260), [20, 100, 180]);
});

test('close lines are one, and a page without a table says why', () => {
  const across = (...ys: number[]): Mark[] => ys.map((y) => [0, y, 400, 1]);
  const sides: Mark[] = [[0, 0, 1, 300], [399, 0, 1, 300]];
  const found = detectGrid(paper(400, 300, [...sides, ...across(10, 20, 30, 200, 214, 290)]));
  assert.deepEqual(found.ok && found.hLines, [15, 30, 207, 290]);

  const cases: [marks: Mark[], reason: RegExp][] = [
    [[], /keine Tabelle gefunden \(waagerechte Striche: 0\)/],
    [frame(20, 20, 150, 200), /keine Tabelle gefunden/],
    [across(10, 50), /zu flach/],
    [across(10, 200), /keine Spaltenlinien/],
    [[...frame(20, 20, 361, 200), [200, 20, 1, 200]], /keine Zeichenspalte/],
  ];
  for (const [marks, reason] of cases) assert.match(panelCells(paper(400, 300, marks)).reason, reason);
  assert.match(panelCells({ data: new Uint8Array(10), width: 20, height: 20 }).reason, /kein Bild/);
  const drawn = paper(400, 400, [...table(3), ...sketch(90, 60, 120, 60)]);
  assert.match(panelCells(drawn, { columnCount: 4 }).reason, /gemessen 3 Spalten, die Kopfzeile nennt 4/);
  assert.equal(panelCells(drawn, { storyboardCol: 2 }).cells[0]?.left, 240);
});

test('a drawing is cut out whole, and a few dots are none', () => {
  const cell = { left: 20, top: 20, width: 200, height: 100 };
  const drawing = paper(300, 200, [...frame(20, 20, 201, 101), ...frame(60, 40, 100, 60), [150, 70, 30, 2]]);
  assert.deepEqual(inkBounds(drawing, cell), { left: 59, top: 39, width: 122, height: 62 });
  assert.equal(inkBounds(paper(300, 200, [...frame(20, 20, 201, 101), [100, 60, 4, 4]]), cell), undefined);
});

test('an estimated box means the cell that it covers most, or none', () => {
  const cells: PixelRect[] = [0, 100, 200].map((top) => ({ left: 100, top, width: 100, height: 100 }));
  const cases: [box: PixelRect | undefined, top: number | undefined][] = [
    [{ left: 90, top: 120, width: 100, height: 100 }, 100],
    [{ left: 0, top: 0, width: 110, height: 100 }, undefined],
    [{ left: 0, top: 0, width: 100, height: 100 }, undefined],
    [undefined, undefined],
  ];
  for (const [box, top] of cases) assert.equal(snapToCell(box, cells)?.top, top);
});

test('with a cell for every drawing the boxes do not matter, unless two drawings stand in a row', () => {
  const ruled: Mark[] = [...frame(0, 0, 401, 401), [200, 0, 1, 400], ...[100, 200, 300].map((y): Mark => [0, y, 400, 1])];
  // Two drawings a row, each row with its captions below.
  const found = panelCells(paper(401, 401, [...ruled, ...[0, 200].flatMap((y) => [...sketch(20, y + 10, 160, 80), ...sketch(220, y + 10, 160, 80)])]));
  const box = (left: number, top: number): PixelRect => ({ left: left + 5, top: top + 5, width: 200, height: 90 });
  const places = (boxes: (PixelRect | undefined)[]): unknown[] => cellsFor(boxes, found).map((cell) => cell && [cell.left, cell.top]);
  assert.deepEqual(places([box(0, 0), box(190, 0), box(0, 200), box(190, 200)]), [[0, 0], [200, 0], [0, 200], [200, 200]]);
  assert.deepEqual(places([box(0, 300), undefined, undefined, undefined]), [[0, 0], [0, 100], [0, 200], [0, 300]]);
  assert.deepEqual(places([box(0, 200), undefined, box(0, 0)]), [[0, 200], undefined, [0, 0]]);
  // Two drawings between lines that were found are not one.
  assert.deepEqual(places([{ ...box(0, 0), height: 40 }, { ...box(0, 45), height: 40 }, box(0, 200)]), [undefined, undefined, [0, 200]]);

  // Without any box, as many a row as the document's text has.
  const words = [0, 100].map((y): Mark => [210, y + 20, 80, 20]);
  const pairs = [0, 100].flatMap((y) => [...sketch(20, y + 10, 160, 80), ...sketch(320, y + 10, 160, 80)]);
  const ruledInThree: Mark[] = [...frame(0, 0, 501, 201), [200, 0, 1, 200], [300, 0, 1, 200], [0, 100, 500, 1]];
  const inPairs = panelCells(paper(501, 201, [...ruledInThree, ...words, ...pairs]));
  const none = Array.from({ length: 4 }, () => undefined);
  assert.deepEqual(cellsFor(none, inPairs, 2).map((cell) => cell && [cell.left, cell.top]), [[0, 0], [300, 0], [0, 100], [300, 100]]);
  assert.deepEqual(cellsFor(none, inPairs), none);
});
