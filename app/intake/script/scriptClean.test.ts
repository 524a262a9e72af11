import assert from 'node:assert/strict';
import { test } from 'node:test';
import { stripPdfFurniture } from './scriptClean.ts';

/** The reader's text of pages, each given with "/" between its lines. */
const cleaned = (...pages: string[]): string[] =>
  stripPdfFurniture(
    pages.map((page, index) => `${page.replaceAll('/', '\n')}\n-- ${index + 1} of ${pages.length} --\n`).join(''),
  ).text.replace(/\n(?!\n)/g, '/').split('\n/');

test('page numbers and running lines go', () => {
  const cases: [string, string[], string[]][] = [
    ['numbers from the second page on', ['a', '2.//b', '3.//c'], ['a', 'b', 'c']],
    ['a short script of two pages', ['a', '2.//INT. HAUS/b'], ['a', 'INT. HAUS/b']],
    ['a single page', ['INT. HAUS/a//- 1 -'], ['INT. HAUS/a']],
    ['a title page without a number', ['Titel', 'a//- 1 -', 'b//- 2 -'], ['Titel', 'a', 'b']],
    ['title and number in one line', ['AIRPORT\t1./a', 'AIRPORT\t2./b'], ['a', 'b']],
    ['numbers with their total', ['a//Studio | Seite 1 von 2', 'b//Studio | Seite 2 von 2'], ['a', 'b']],
    ['header and footer', ['Film/Entwurf 2//a//Studio', 'Film/Entwurf 2//b//Studio', 'Film/Entwurf 2//c//Studio'], ['a', 'b', 'c']],
    ['nothing else on the pages', ['Studio', '', 'Studio', 'Studio'], ['']],
  ];
  for (const [name, pages, expected] of cases) assert.deepEqual(cleaned(...pages), expected, name);
});

test('what may belong to the script stays', () => {
  const cases: [string, string[]][] = [
    ['a heading on every page', ['INT. HAUS//a', 'INT. HAUS//b', 'INT. HAUS//c']],
    ['the speaker of every page', ['ANNA/a', 'ANNA/b', 'ANNA/c']],
    ['a speaker at the foot of a page', ['a/b/c//ANNA', 'd//ANNA/e//ANNA', 'f/g/h//ANNA', 'i']],
    ['the numbered scenes of a single page', ['1//a//2//b']],
    ['one numbered scene or film to a page', ['Szene 1//a', 'Szene 2//b', 'Szene 3//c']],
    ['one film to a page', ['Motiv 1//a', 'Motiv 2//b', 'Motiv 3//c']],
    ['scene numbers ahead of the pages', ['30//a', '31//b', '32//c']],
    ['a line of two pages', ['Der Anfang//a', 'Der Anfang//b']],
    ['a number inside a page', ['a/b/c/d/1/e/f/g/h', 'a/b/c/d/2/e/f/g/i']],
  ];
  for (const [name, pages] of cases) assert.deepEqual(cleaned(...pages).join('//'), pages.join('//'), name);
});
