import assert from 'node:assert/strict';
import { test } from 'node:test';
import { AMOUNTS, type GradeAmount } from '../../../../project/gradeAmounts.ts';
import type { Grade } from '../../../../project/records.ts';
import { showGrade } from './asInFilm.ts';
import { gradeCSS, gradeFxHTML } from './preview.ts';

test('the browser draws a grade with filters on the picture and layers over it', () => {
  const cases: [grade: Partial<Grade> | null, filter: string, layers: RegExp[]][] = [
    [null, 'none', []],
    [{ exposure: 0, lut: 'warm.cube' }, 'none', []],
    [{ exposure: 100, contrast: -100, saturation: 50, blur: 50 }, 'brightness(1.600) contrast(0.500) saturate(1.500) blur(2.50px)', []],
    [{ temperature: -50, tint: 100 }, 'none', [/70 150 255\).*overlay;opacity:0\.110/, /230 70 200\).*overlay;opacity:0\.200/]],
    [{ vignette: 100 }, 'none', [/transparent 22%, rgb\(0 0 0 \/ 0\.850\) 115%/]],
    [{ vhs: true }, 'none', [/repeating.*multiply/, /90deg.*screen/, /noise.*140px.*overlay;opacity:0\.180/]],
    [{ dirt: 100, grain: 100, vhs: true }, 'none', [/multiply/, /screen/, /200px.*multiply;opacity:0\.350/, /140px.*opacity:0\.550/]],
  ];
  for (const [grade, filter, layers] of cases) {
    assert.equal(gradeCSS(grade), filter);
    const drawn = gradeFxHTML(grade).toString().match(/<i .*?>/g) ?? [];
    assert.equal(drawn.length, layers.length, JSON.stringify(grade));
    layers.forEach((layer, i) => assert.match(drawn[i]!, layer));
  }
});

test('each amount of a grade is seen on the board, on small pictures and on large ones', () => {
  /** The markup and the filters that a large picture gets. */
  const drawnLarge = (grade: Partial<Grade>): string => {
    const [picture, filter, layers] = [{ style: { filter: '' } }, { innerHTML: '' }, { innerHTML: '' }];
    const effects = { firstChild: {}, querySelector: () => filter, lastElementChild: layers };
    showGrade(picture as unknown as HTMLElement, effects as unknown as Element, grade);
    return [picture.style.filter, filter.innerHTML, layers.innerHTML].join();
  };
  const isUnseen = (name: GradeAmount): boolean => {
    const grade = { [name]: 50 };
    return (gradeCSS(grade) === 'none' && !gradeFxHTML(grade)) || drawnLarge(grade) === drawnLarge({});
  };
  assert.deepEqual(AMOUNTS.filter(isUnseen), []);
});
