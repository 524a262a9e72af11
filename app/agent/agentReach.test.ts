import assert from 'node:assert/strict';
import { test } from 'node:test';
import { REQUESTS } from '../bridge/requests/index.ts';
import { pruefe, REACH } from './agentReach.ts';
import { PAID_TOOLS, READ_TOOLS, WRITE_TOOLS } from './declarations/index.ts';

/** Requests of the pages' own housekeeping, which make nothing that the assistant could want. */
const HOUSEKEEPING = [
  'update:check',
  'update:openDownload',
  'projects:isAtWork',
  'project:loadResults',
  'image:missingFiles',
  'characters:keptSheets',
  'characters:dropKeptSheet',
  'jobs:now',
  'jobs:stop',
];

test('whatever a page can do to a film, the table tells how the assistant does it, or why not', () => {
  const tools = [...READ_TOOLS, ...WRITE_TOOLS, ...PAID_TOOLS].map(({ name }) => name);
  const { nichtEingetragen, verwaist, totesWerkzeug, unbegruendet, offenZahl, erreichtZahl, begruendetZahl } = pruefe(Object.values(REQUESTS), tools);
  assert.deepEqual({ nichtEingetragen, verwaist, totesWerkzeug, unbegruendet }, { nichtEingetragen: HOUSEKEEPING, verwaist: [], totesWerkzeug: [], unbegruendet: [] });
  assert.deepEqual([new Set(REACH.map(({ kanal }) => kanal)).size, erreichtZahl + begruendetZahl + offenZahl], [REACH.length, REACH.length]);
});

test('a request nobody thought of, and a tool with another name, are found', () => {
  const report = pruefe(['film:unheardOf', 'settings:get'], ['list_shots']);
  assert.deepEqual([report.gesamt, report.nichtEingetragen], [1, ['film:unheardOf']]);
  assert.ok(report.totesWerkzeug.includes('cut:listTemplates → set_cut_template'));
});
