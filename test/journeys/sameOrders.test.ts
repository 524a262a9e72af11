import assert from 'node:assert/strict';
import { cp, mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { test } from 'node:test';
import { PAID_TOOLS } from '../../app/agent/tools/index.ts';
import { SERVICES } from '../../app/core/services.ts';
import type { Dict } from '../../app/core/values.ts';
import { createSession } from '../../app/mcp/session.ts';
import { TOOLS } from '../../app/mcp/tools/index.ts';
import { LOCK_FILE } from '../../app/project/projectFile/lock.ts';
import { saveProviderKey } from '../../app/settings/keyVault.ts';
import { picture } from '../support/media.ts';
import { openBoard } from '../support/openBoard.ts';
import { openDesk, standIns } from '../support/openDesk.ts';
import { openFilm } from '../support/openFilm.ts';
import { testStudio } from '../support/studio.ts';
import { testTurn } from '../support/turns.ts';

/** What was ordered; which picture it is differs, since each door has a shot of its own. */
const told = ({ model, input }: { model: string; input: Dict }): string =>
  JSON.stringify([model, input], (_, value: unknown) => (typeof value === 'string' && value.startsWith('http') ? 'a picture' : value));

test('whoever asks for a still and a clip of the same shot orders the same, through every door', async (t) => {
  const { options, providers } = await standIns(t);
  const { app, folder } = await openBoard(t, async (shots, folder) => {
    for (const [index, file] of ['characters/mara_front.jpg', 'locations/platform.jpg', 'refs/sketch.jpg'].entries()) {
      await mkdir(dirname(join(folder, file)), { recursive: true });
      await writeFile(join(folder, file), await picture(index));
    }
    // One shot is the mould for all four, with the same character and reference, so that a
    // difference in the orders can only come from the way they were placed.
    const shot = { ...shots[0]!, characters: ['mara'], references: ['refs/sketch.jpg'], refNotes: {} };
    // Replaces the whole film. Each way gets a shot named after it, with the id "desk" and the
    // code "DESK", so no still or clip made by one can influence another.
    shots.splice(0, Infinity, ...['board', 'desk', 'assistant', 'agent'].map((id) => ({ ...shot, id, code: id.toUpperCase() })));
  }, options);
  await app.api('saveProviderKey', 'kie', 'a-good-key-0000');
  const { page } = app;

  for (const [dialog, order, done] of [['openSingleImageGen', 'generateStill', 'IMAGE GENERATED'], ['openSingleVideoGen', 'generateClip', 'VIDEO GENERATED']] as const) {
    await page.hover('[data-sid=board]');
    await page.locator(`[data-sid=board] [data-click=${dialog}]`).click();
    await page.locator(`[data-click=${order}]`).click();
    await app.tells(done);
  }

  const desk = await openDesk(app);
  for (const [step, sheet, order, done] of [[2, 'genImage', 'sheetGenerate', 'Image done.'], [3, 'genVideo', 'sheetVideoGenerate', 'Clip done.']] as const) {
    await desk.click(`.detent:nth-child(${step})`);
    // The second shot is its own.
    await page.keyboard.press('Home');
    await page.keyboard.press('ArrowRight');
    await desk.click(`[data-click=${sheet}]`);
    await desk.click(`[data-click=${order}]`);
    await desk.notice(done);
    // The still must be finished before the clip is ordered, which also keeps the list of orders
    // in sequence.
    await desk.idle();
  }

  const studio = await testStudio(t, { services: { ...SERVICES, ...options.services } });
  saveProviderKey(studio, 'kie', 'a-key');
  const copy = await openFilm(studio);
  // The board still holds the original, so the copy is made without its lock.
  await cp(folder, copy, { recursive: true, filter: (path) => !path.endsWith(LOCK_FILE) });
  for (const tool of ['generate_images', 'generate_videos'] as const) {
    // A paid tool only prepares its order and hands back something to confirm. Nothing is ordered
    // until run is called.
    const prepared = await PAID_TOOLS[tool]({ shots: ['ASSISTANT'] }, await testTurn(copy), studio);
    assert.ok('confirm' in prepared, JSON.stringify(prepared));
    await prepared.confirm.run();
  }

  const session = createSession({ films: studio.films, machine: async () => studio });
  t.after(() => session.leave());
  for (const [name, args] of [
    ['open_project', { project: copy }],
    ['generate_image', { modelKey: '', scope: ['agent'], confirm: true }],
    ['generate_video', { modelKey: 'kie:seedance-2-i2v', scope: ['agent'], confirm: true }],
  ] as const) {
    // The signal belongs to a controller that nobody aborts, so the call runs to its end.
    await session.run(TOOLS.find((tool) => tool.name === `zemro_${name}`)!, args, { id: name, gone: new AbortController().signal });
  }

  // Four ways with two orders each make eight: the board's pair is the measure for the other six.
  // A missing or additional order fails too.
  const [still, clip, ...others] = providers.orders.map(told);
  assert.deepEqual(others, [still, clip, still, clip, still, clip]);
});
