/** A PDF of A4 pages, each drawn by the instructions given. "F" is a plain font, "J" a Japanese one it does not bring. */
export function pdfFile(pages: readonly string[]): string {
  const first = 10;
  const objects = pages.flatMap((content, index) => {
    const page = first + 2 * index;
    return [
      `${page} 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents ${page + 1} 0 R` +
        '/Resources<</Font<</F 3 0 R/J 4 0 R>>>>>> endobj',
      `${page + 1} 0 obj <</Length ${content.length}>> stream\n${content}\nendstream endobj`,
    ];
  });
  return [
    '%PDF-1.4',
    '1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj',
    `2 0 obj <</Type/Pages/Count ${pages.length}/Kids[${pages.map((_, index) => `${first + 2 * index} 0 R`).join(' ')}]>> endobj`,
    '3 0 obj <</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>> endobj',
    '4 0 obj <</Type/Font/Subtype/Type0/BaseFont/Gothic/Encoding/UniJIS-UTF16-H/DescendantFonts[5 0 R]>> endobj',
    '5 0 obj <</Type/Font/Subtype/CIDFontType0/BaseFont/Gothic/FontDescriptor 6 0 R' +
      '/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>>> endobj',
    '6 0 obj <</Type/FontDescriptor/FontName/Gothic/Flags 4>> endobj',
    ...objects,
    'trailer <</Root 1 0 R>>',
  ].join('\n');
}

/** A drawing is a number of strokes; none leaves its cell empty. */
export type DrawnRow = { id: string; story: string; strokes?: number };

const COLUMNS = [40, 90, 330, 555];
const TOP = 800;
const HEADER = 20;
const LINE_LENGTH = 40;

const text = (x: number, y: number, words: string): string => `BT /F 9 Tf ${x} ${y} Td (${words.replace(/[()\\]/g, '\\$&')}) Tj ET`;

function wrapped(words: string): string[] {
  const lines = [''];
  for (const word of words.split(' ')) {
    if (`${lines.at(-1)} ${word}`.length > LINE_LENGTH) lines.push(word);
    else lines[lines.length - 1] = `${lines.at(-1)} ${word}`.trim();
  }
  return lines;
}

/** Curves all over a cell, the same ones each time. */
function sketch(left: number, bottom: number, width: number, height: number, strokes: number): string {
  const at = (step: number): string => `${(left + ((step * 37) % 97) * (width / 97)).toFixed(1)} ${(bottom + ((step * 61) % 89) * (height / 89)).toFixed(1)}`;
  return Array.from({ length: strokes }, (_, index) => `${at(index)} m ${at(index + 1)} ${at(index + 2)} ${at(index + 5)} c S`).join('\n');
}

/** A page of a storyboard as spreadsheets print it: number, drawing and story of a shot in each row. */
export function storyboardPage(rows: readonly DrawnRow[], header = ['No', 'Storyboard', 'Story']): string {
  const height = Math.min(220, (TOP - HEADER - 40) / rows.length);
  const rowTop = (index: number): number => TOP - HEADER - index * height;
  const bottom = rowTop(rows.length);
  return [
    `0.9 g 40 ${TOP - HEADER} 515 ${HEADER} re f 0 g`,
    ...COLUMNS.map((x) => `${x} ${TOP} m ${x} ${bottom} l S`),
    ...[TOP, ...[...rows, null].map((_, index) => rowTop(index))].map((y) => `40 ${y} m 555 ${y} l S`),
    ...header.map((words, index) => text(COLUMNS[index]! + 4, TOP - 14, words)),
    ...rows.flatMap(({ id, story, strokes = 60 }, index) => [
      text(44, rowTop(index) - 12, id),
      sketch(100, rowTop(index + 1) + 10, 220, height - 20, strokes),
      ...wrapped(story).map((line, number) => text(334, rowTop(index) - 12 - number * 11, line)),
    ]),
  ].join('\n');
}
