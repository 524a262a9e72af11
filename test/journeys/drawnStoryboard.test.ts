import assert from 'node:assert/strict';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { answer } from '../support/answer.ts';
import { gate } from '../support/gate.ts';
import { languageModels } from '../support/languageModels.ts';
import { openBoard, until } from '../support/openBoard.ts';
import { pdfFile, storyboardPage } from '../support/pdf.ts';

test('a drawn storyboard goes from the dialog to a board of its own, with its pictures', async (t) => {
  const models = await languageModels(t);
  const { app, press } = await openBoard(t, undefined, { services: models.services, pace: 0.01 });
  const { page } = app;
  await app.api('saveApiKey', 'sk-ant-0123456789');
  const seen = gate();
  models.reply(/STORYBOARD/, { text: '[]', until: seen.opened }, { error: { status: 400, type: 'invalid_request_error', message: 'Too dark.' } });

  const pdf = join(app.documents, 'Harbour.pdf');
  const row = (number: number) => ({ id: String(number), story: `WIDE SHOT ${number} of the harbour.`, strokes: number === 5 ? 0 : 60 });
  await writeFile(pdf, pdfFile([storyboardPage([1, 2, 3].map(row)), storyboardPage([4, 5, 6].map(row))]), 'latin1');
  const target = join(app.documents, 'harbour');
  await mkdir(target);
  app.dialogs.answers.push([pdf], target);

  await press('openAiImport');
  await page.locator('[data-click=importStoryboardPdf]').click();
  await app.tells('reading page 1/2');
  seen.open();
  const [, account] = await Promise.all([page.waitForNavigation(), answer(page, true)]);
  assert.match(account, /6 shots from 2 pages, 5 drawings saved\./);
  assert.match(account, /Claude could not read page 2: Too dark\..*only the pages that could not be read are paid for/s);
  assert.match(account, /1 shot without a picture: nothing is drawn there\./);

  await Promise.all([page.waitForNavigation(), page.locator('::-p-xpath(//h3[text()="Harbour"])').click({ count: 2 })]);
  await page.waitForFunction(() => [...document.querySelectorAll<HTMLImageElement>('.card img')].filter(({ naturalWidth }) => naturalWidth).length === 5);
});

test('whoever leaves the board meanwhile still hears what became of a storyboard', async (t) => {
  const models = await languageModels(t);
  const { app, press } = await openBoard(t, undefined, { services: models.services, pace: 0.01 });
  await app.api('saveApiKey', 'sk-ant-0123456789');
  const left = gate();
  models.reply(/STORYBOARD/, { text: '[]', until: left.opened });
  const pdf = join(app.documents, 'Harbour.pdf');
  await writeFile(pdf, pdfFile([storyboardPage([{ id: '1', story: 'The harbour.' }])]), 'latin1');
  const target = join(app.documents, 'harbour');
  await mkdir(target);
  app.dialogs.answers.push([pdf], target);

  await press('openAiImport');
  await app.page.locator('[data-click=importStoryboardPdf]').click();
  await until('the page is read', () => models.asked.length === 1);
  assert.equal(await app.close(), false, 'nobody closes the studio over it unasked');
  await app.go('projects');
  left.open();
  await until('the end is told', () => /1 shot from 1 page/.test(JSON.stringify(app.dialogs.asked.at(-1))));
});
