import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import ts from 'typescript';
import { DICTIONARY } from './dictionary.ts';
import { MORE } from './more.ts';
import { PATTERNS } from './patterns.ts';
import { inEnglish } from './translate.ts';

const desk = join(import.meta.dirname, '..');
const own = { ...DICTIONARY, ...MORE };

const wordsOf = (text: string): string[] => text.toLowerCase().match(/\p{L}{3,}/gu) ?? [];
const englishWords = new Set(Object.values(own).flatMap(wordsOf));
const germanWords = new Set(Object.keys(own).flatMap(wordsOf).filter((word) => !englishWords.has(word)));
const germanIn = (text: string): string[] => wordsOf(text).filter((word) => germanWords.has(word) || /[äöüß]/.test(word));

/** Of texts with numbers in them, the pieces are often put together in steps. */
const patterns = PATTERNS.map(([german]) => german.replace(/\{\w\}/g, '7'));
const isPiece = (text: string): boolean => patterns.some((whole) => whole.includes(text.trim()));

/** What a reader sees of markup: its texts, and the attributes that are read out or shown. */
const readableOf = (markup: string): string[] => [
  ...markup.replace(/<!--.*?-->|<(script|style)\b.*?<\/\1>/gs, '').split(/<[^>]*>/),
  ...[...markup.matchAll(/\b(?:data-tip|placeholder|title|aria-label)="([^"]*)"/g)].map(([, text]) => text!),
];

/** The texts written in a module; whatever is put into them stands there as a number. */
function textsIn(path: string): string[] {
  const found: string[] = [];
  const look = (node: ts.Node): void => {
    if (ts.isImportDeclaration(node) || ts.isTypeNode(node)) return;
    const isMarkup = ts.isTaggedTemplateExpression(node);
    const template = isMarkup ? node.template : node;
    let text: string | undefined;
    if (ts.isStringLiteralLike(template)) ({ text } = template);
    else if (ts.isTemplateExpression(template)) {
      text = template.head.text + template.templateSpans.map(({ literal }) => `7${literal.text}`).join('');
    }
    if (text !== undefined) found.push(...(isMarkup || text.includes('</') ? readableOf(text) : [text]));
    if (isMarkup && ts.isTemplateExpression(node.template)) node.template.templateSpans.forEach(({ expression }) => look(expression));
    else if (!isMarkup) ts.forEachChild(node, look);
  };
  look(ts.createSourceFile(path, readFileSync(path, 'utf8'), ts.ScriptTarget.Latest));
  return found;
}

test('whatever the desk writes can be read in both languages', () => {
  const modules = readdirSync(desk, { recursive: true, encoding: 'utf8' })
    .filter((name) => /(?<!\.test)\.ts$/.test(name) && !/^texts\W/.test(name));
  const written: [where: string, text: string][] = [
    ...modules.flatMap((name) => textsIn(join(desk, name)).map((text): [string, string] => [name, text])),
    ...readableOf(readFileSync(join(desk, '../../create.html'), 'utf8')).map((text): [string, string] => ['create.html', text]),
  ];
  assert.ok(written.some(([, text]) => text === 'KEIN PROJEKT'), 'the texts of the desk are found');

  const onlyEnglish = new Set(Object.entries(own).flatMap(([german, english]) => (german in own && english in own ? [] : [english])));
  const gaps = written.flatMap(([where, text]) => {
    if (germanIn(inEnglish(text)).length && !isPiece(text)) return [`${where}, no English: ${text.trim()}`];
    return onlyEnglish.has(text.trim()) ? [`${where}, no German: ${text.trim()}`] : [];
  });
  assert.deepEqual(gaps, []);
});

test('what is English already stays as it is, however often it is drawn', () => {
  for (const english of Object.values(own)) assert.equal(inEnglish(english), english);
});
