import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isDict, listOrEmpty, type Dict } from '../../core/values.ts';
import { CUT_TEMPLATES } from '../../film/cutting/cutTemplates.ts';
import { KERN, suchHinweis } from '../loop/toolSearch.ts';
import { SYSTEM_PROMPT } from '../instructions/index.ts';
import { WORKING } from '../instructions/working.ts';
import { CUT_TEMPLATE_KEYS } from './cuts.ts';
import { PAID_TOOLS, READ_TOOLS, WEB_SEARCH_TOOL, WRITE_TOOLS } from './index.ts';

const ALL = [...READ_TOOLS, ...WRITE_TOOLS, ...PAID_TOOLS];

/** What the services refuse in a schema, or what a model would stumble over. */
function faultsIn(schema: Dict, place: string): string[] {
  if (schema.type === 'array') return isDict(schema.items) ? faultsIn(schema.items, `${place}[]`) : [`${place}: no items`];
  if (schema.type !== 'object') return /^(string|number|integer|boolean)$/.test(String(schema.type)) ? [] : [`${place}: ${String(schema.type)}`];
  const properties = isDict(schema.properties) ? schema.properties : {};
  return [
    ...(schema.additionalProperties === false ? [] : [`${place}: takes anything`]),
    ...listOrEmpty(schema.required as string[]).filter((name) => !(name in properties)).map((name) => `${place}.${name}: required and missing`),
    ...Object.entries(properties).flatMap(([name, inner]) => faultsIn(inner as Dict, `${place}.${name}`)),
  ];
}

test('every tool can be declared to both services, under a name of its own', () => {
  assert.equal(new Set(ALL.map(({ name }) => name)).size, ALL.length);
  assert.deepEqual(ALL.flatMap(({ name, input_schema: schema }) => faultsIn(schema, name)), []);
});

test('a model that has to search for its tools is told of each', () => {
  const patterns = suchHinweis(true).match(/\b[a-z]+_[a-z_.*]+/g)!.map((pattern) => new RegExp(`^${pattern}$`));
  assert.deepEqual(ALL.map(({ name }) => name).filter((name) => !KERN.includes(name) && !patterns.some((pattern) => pattern.test(name))), []);
});

test('the instructions tell what each paid tool is for', () => {
  assert.deepEqual(PAID_TOOLS.map(({ name }) => name).filter((name) => !WORKING.join().includes(name)), []);
});

test('texts for the model name only tools that there are, and no amount of money', () => {
  const words = [SYSTEM_PROMPT, ...ALL.map((tool) => JSON.stringify(tool))].join('\n');
  const known = new Set([...ALL.map(({ name }) => name), String(WEB_SEARCH_TOOL.name)]);
  const named = words.match(/\b(add|analyze|assign|attach|create|delete|edit|export|flip|generate|get|import|list|lipsync|project|propose|prune|read|reorder|review|set|use|web)_[a-z]+(_[a-z]+)*\b/g) ?? [];
  assert.deepEqual([...new Set(named)].filter((name) => !known.has(name)), []);
  assert.doesNotMatch(words, /[$€£]\s?\d|\d\s?(dollars?|cents?|euros?|USD|EUR)\b/i);
});

test('the rhythms a model may name are those that films are cut to', () => {
  assert.deepEqual([...CUT_TEMPLATE_KEYS].sort(), Object.keys(CUT_TEMPLATES).sort());
});
