import assert from 'node:assert/strict';
import { renameSync } from 'node:fs';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { fullDisk } from '../../../test/support/fullDisk.ts';
import { gate, when } from '../../../test/support/gate.ts';
import { picture } from '../../../test/support/media.ts';
import { openFilm } from '../../../test/support/openFilm.ts';
import { pdfFile, storyboardPage } from '../../../test/support/pdf.ts';
import { strictModels, type Reply } from '../../../test/support/strictModels.ts';
import { testStudio } from '../../../test/support/studio.ts';
import { testTurn } from '../../../test/support/turns.ts';
import { keepBegun, mannerOf } from '../../ai/storyboard/begun.ts';
import { normalizeStoryboard } from '../../ai/storyboard/normalize.ts';
import { storyboardHandlers } from '../../ai/storyboardHandlers.ts';
import { SERVICES } from '../../core/services.ts';
import type { Dict } from '../../core/values.ts';
import { storyboardPdfHandlers } from '../../intake/storyboardPdf/handlers.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { changeProject, loadProject, PROJECT_FILE, saveProject } from '../../project/projectFile/index.ts';
import { LOCK_FILE } from '../../project/projectFile/lock.ts';
import { sceneFinder } from '../../project/scenes.ts';
import { beginSession, leaveProject } from '../../session.ts';
import { saveApiKey, saveProviderKey } from '../../settings/keyVault.ts';
import { journalFromResult } from '../host/deeds.ts';
import type { FreeToolName, PaidToolName } from '../toolTable.ts';
import type { PaidAction, ToolResult } from '../types.ts';
import { FREE_TOOLS, PAID_TOOLS } from './index.ts';

const OLD = { id: 'old', title: 'ACT 1', layers: [{ id: 'l', shots: [{ id: 'a', code: 'S01', sceneNum: 12, src: 'a.png', story: '' }, { id: 'b', code: 'S02', src: '' }] }] };

async function desk(t: TestContext, film: object = { name: 'Harbour', acts: [OLD] }) {
  const models = await strictModels(t);
  const studio = await testStudio(t, { services: { ...SERVICES, ...models.services } });
  saveApiKey(studio, 'claude-key');
  const folder = await openFilm(studio);
  await saveProject(folder, film);
  const turn = await testTurn(folder);
  /** The user names the file in the conversation, or the assistant may not open it. */
  const says = (content: string): string => {
    turn.conversation.messages.push({ role: 'user', content });
    return content;
  };
  const file = async (name: string, content: string | Buffer): Promise<string> => {
    await writeFile(join(folder, '..', name), content);
    return says(join(folder, '..', name));
  };
  await file('film.png', await picture(1));
  await writeFile(join(folder, 'a.png'), await picture(1));
  return {
    ...models,
    studio,
    folder,
    file,
    says,
    turn,
    now: () => loadProject(folder),
    ask: async (name: FreeToolName, input: Dict = {}): Promise<ToolResult> => FREE_TOOLS[name](input, turn, studio),
    async card(name: PaidToolName, input: Dict): Promise<PaidAction> {
      const prepared = await PAID_TOOLS[name](input, turn, studio);
      assert.ok('confirm' in prepared, JSON.stringify(prepared));
      return prepared.confirm;
    },
    async refusal(name: PaidToolName, input: Dict): Promise<string> {
      const prepared = await PAID_TOOLS[name](input, turn, studio);
      assert.ok('answer' in prepared, JSON.stringify(prepared));
      return JSON.stringify(prepared.answer);
    },
  };
}

/** Three scenes, each as long as one request takes. */
const SCENES = ['INT. KITCHEN - DAY', 'EXT. QUAY - NIGHT', 'INT. LAMP ROOM - DAWN'].map((heading, index) => `${heading}\n\n${`Nela does thing ${index}. `.repeat(250)}`);
const SCRIPT = SCENES.join('\n\n');
const part = (title: string): Reply => ({
  text: JSON.stringify({ name: 'Other', acts: [{ title, layers: [{ lt: 'A', shots: [{ code: 'S01', desc: title }, { code: 'S02', desc: 'On' }] }, { lt: 'B', shots: [{ code: 'S01', desc: 'In', insertAfter: 'S02' }] }] }] }),
});
const LOOK: Reply = { text: 'A wet harbour on 35mm film.' };

test('a script becomes shots with codes of their own, and each shot finds its scene', async (t) => {
  const { file, card, script, asked, refusals, now, turn, ask } = await desk(t);
  script.push(part('ACT 1'), part('ACT 2'), part('ACT 3'), LOOK);
  const action = await card('import_script', { path: await file('harbour.txt', SCRIPT), detail: 'maximum', preset: 'HORROR' });
  assert.deepEqual([action.card.chunks, action.card.scenesPicked, action.card.sceneTotal, asked.length], [4, 3, 3, 0]);
  const { codes: told, ...result } = await action.run();
  assert.deepEqual(result, { imported: true, addedActs: 3, shots: 9, mode: 'append' });
  assert.deepEqual([asked.length, refusals, asked[0]!.body.model], [4, [], action.card.model]);
  const film = await now();
  const codes = boardShots(film).map(({ code }) => code);
  assert.deepEqual(told, codes.slice(-9), 'its shots are told by the names they have here');
  assert.equal(new Set(codes).size, 11, codes.join());
  const [main, inserts] = film.acts[1]!.layers;
  assert.equal(inserts!.shots[0]!.insertAfter, main!.shots[1]!.id);
  assert.deepEqual([film.name, film.ai.image!.cineDefault, film.acts.map(({ title }) => title)], ['Harbour', LOOK.text, ['ACT 1', 'ACT 2', 'ACT 3', 'ACT 4']]);
  const placesOfActs = ({ acts, ai }: typeof film): (string | undefined)[] =>
    acts.slice(1).map(({ layers }) => sceneFinder(ai.script)(layers[0]!.shots[0]!)?.slug);
  const places = ['INT. KITCHEN - DAY', 'EXT. QUAY - NIGHT', 'INT. LAMP ROOM - DAWN'];
  assert.deepEqual(placesOfActs(film), places);
  assert.deepEqual(turn.ctx.proj!.acts, film.acts);

  const { unmatchedShotScenes } = await ask('attach_screenplay', { path: await file('revised.txt', `INT. ATTIC - DAY\n\nDust falls.\n\n${SCRIPT}`) });
  assert.deepEqual([placesOfActs(await now()), unmatchedShotScenes], [places, [12]], 'a new scene in front moves none of the others');
});

const fault = (status: number, type: string): Reply => ({ error: { status, type, message: 'Not today.' } });
const REFUSED = fault(400, 'invalid_request_error');

test('a script that broke off goes into the film once the same call has read the rest, and only then for what was there', async (t) => {
  const { file, card, script, asked, now } = await desk(t);
  const wish = { path: await file('harbour.txt', SCRIPT), detail: 'maximum', mode: 'replace' };
  script.push(part('ACT 1'), REFUSED, part('ACT 3'));
  const broken = await (await card('import_script', wish)).run();
  assert.equal(broken.imported, false);
  assert.match(String(broken.error), /scene 2 \(EXT. QUAY - NIGHT\): Not today.*2 of 3 parts.*only the rest is paid for/);
  assert.deepEqual((await now()).acts.map(({ id }) => id), ['old']);

  const again = await card('import_script', wish);
  assert.equal(again.card.chunks, 2, 'the part that failed, and the look');
  script.push(part('ACT 2'), LOOK);
  const { codes: _, note, ...told } = await again.run();
  assert.match(String(note), /Backups/);
  assert.deepEqual(told, { imported: true, addedActs: 3, shots: 9, mode: 'replace' });
  assert.deepEqual([(await now()).acts.map(({ title }) => title), asked.length], [['ACT 1', 'ACT 2', 'ACT 3'], 5]);
});

test('once the disk is full no door pays for more of a script, and with room again only the rest is', async (t) => {
  const { file, card, script, asked, studio } = await desk(t);
  const path = await file('harbour.txt', SCRIPT);
  let makeRoom!: () => void;
  script.push(() => {
    ({ makeRoom } = fullDisk(t));
    return part('ACT 1');
  });
  const { imported, error } = await (await card('import_script', { path, detail: 'maximum' })).run();
  assert.equal(imported, false);
  assert.match(String(error), /The disk of .* is full.*1 of 3 parts/);
  const { aiGenerateStoryboard } = storyboardHandlers(studio);
  const wish = { scriptText: SCRIPT, customPrompt: 'In one take.' };
  for (const of of [undefined, { script: SCRIPT, targetSec: 0, index: 1, storyboards: [null, null, null] }]) {
    assert.match(JSON.stringify(await aiGenerateStoryboard({ ...wish, of })), /The disk of .* is full/);
  }
  // What is paid for goes into the film all the same.
  const storyboard = normalizeStoryboard(JSON.parse(part('ACT 9').text!));
  assert.deepEqual(await storyboardHandlers(studio).aiApplyToProject(storyboard, 'append', SCENES[0]), { ok: true });
  assert.equal(asked.length, 1);
  makeRoom();
  assert.equal((await card('import_script', { path })).card.chunks, 3, 'two parts, and the look');
});

test('a script is read no further for a film that is out of reach, and what was read by then is paid for once', async (t) => {
  const { file, card, script, asked, folder } = await desk(t);
  const path = await file('harbour.txt', SCRIPT);
  const away = `${folder} away`;
  script.push(() => {
    renameSync(folder, away);
    return part('ACT 1');
  });
  const { error } = await (await card('import_script', { path, detail: 'maximum' })).run();
  assert.match(String(error), /is not reachable.*1 of 3 parts/);
  renameSync(away, folder);
  assert.deepEqual([(await card('import_script', { path })).card.chunks, asked.length], [3, 1], 'two parts, and the look');
});

test('a script that broke off on the board is gone on with as it was begun there, unless another way is named', async (t) => {
  const { file, card, script, asked, studio, now } = await desk(t);
  const { aiGenerateStoryboard, findScriptBegun } = storyboardHandlers(studio);
  const wish = { scriptText: SCRIPT, customPrompt: 'In one take.', additionalContext: 'CONTINUITY BIBLE:\nNela: red coat\n\nNo music.', detail: 'maximum' };
  script.push(part('ACT 1'));
  await aiGenerateStoryboard({ ...wish, of: { script: SCRIPT, targetSec: 0, index: 0, storyboards: [null, null, null] } });
  const path = await file('harbour.txt', `${SCRIPT.replaceAll('\n', '\r\n')}\r\n`);
  assert.equal((await card('import_script', { path, preset: 'HORROR' })).card.chunks, 4);
  const action = await card('import_script', { path });
  assert.equal(action.card.chunks, 3, 'two parts, and the look');

  script.push(part('ACT 2'), part('ACT 3'), LOOK);
  assert.equal((await action.run()).shots, 9);
  for (const { body } of asked.slice(0, 3)) assert.match(JSON.stringify(body), /In one take\..*No music\./);
  assert.equal(await findScriptBegun(SCRIPT), null);
  assert.equal((await now()).ai.image?.characterContext, 'Nela: red coat');
});

test('a card that waits while its script is begun, or comes into the film, another way orders nothing any more', async (t) => {
  const { file, card, script, asked, studio, folder } = await desk(t);
  const path = await file('harbour.txt', SCRIPT);
  const { run: early } = await card('import_script', { path });
  await keepBegun(folder, SCRIPT, mannerOf({ systemPrompt: 'In one take.' }), [JSON.parse(part('ACT 1').text!)]);
  assert.match(String((await early()).error), /begun anew in another way/);
  const { run } = await card('import_script', { path });
  script.push(LOOK);
  const storyboard = normalizeStoryboard(JSON.parse(part('ACT 1').text!));
  assert.deepEqual(await storyboardHandlers(studio).aiApplyToProject(storyboard, 'append', SCRIPT), { ok: true });
  assert.match(String((await run()).error), /come into the film meanwhile/);
  assert.equal(asked.length, 1);
});

test('a part of a script that fails twice by itself is left out and named, and the others stand behind the old acts', async (t) => {
  const { file, card, script, asked, now } = await desk(t);
  const wish = { path: await file('harbour.txt', SCRIPT), detail: 'maximum', mode: 'replace' };
  const tries: [replies: Reply[], told: RegExp][] = [
    // Whatever is asked without credit fails, so nothing else is.
    [[part('ACT 1'), fault(402, 'billing_error')], /1 of 3 parts/],
    [[fault(401, 'authentication_error')], /1 of 3 parts/],
    [[REFUSED, part('ACT 3')], /2 of 3 parts/],
    [[fault(402, 'billing_error')], /2 of 3 parts/],
  ];
  for (const [replies, told] of tries) {
    script.push(...replies);
    assert.match(String((await (await card('import_script', wish)).run()).error), told);
    assert.deepEqual([script.length, (await now()).acts.length], [0, 1]);
  }
  script.push(REFUSED, LOOK);
  const { note, codes: _, ...told } = await (await card('import_script', wish)).run();
  assert.deepEqual(told, { imported: true, addedActs: 2, shots: 6, mode: 'append', partial: true });
  assert.match(String(note), /not in the film: scene 2 \(EXT. QUAY - NIGHT\): Not today.*old acts/);
  assert.deepEqual([(await now()).acts.length, asked.length], [3, 8]);
});

test('whoever stops an import or leaves its film pays for no further part, and finds what was read with the next call', async (t) => {
  for (const isLeaving of [false, true]) {
    const { file, card, script, asked, now, turn, studio } = await desk(t);
    let left: Promise<void> | undefined;
    turn.emit = ({ type }) => {
      if (type !== 'progress') return;
      if (isLeaving) left = leaveProject(studio);
      else turn.stop();
    };
    script.push(part('ACT 1'));
    const wish = { path: await file('harbour.txt', SCRIPT), detail: 'maximum' };
    const result = await (await card('import_script', wish)).run();
    await left;
    assert.match(String(result.error), /It was stopped.*1 of 3 parts/);
    assert.deepEqual([asked.length, (await now()).acts.length], [1, 1]);
  }
});

test('whoever stops an import waits for no part of it, which is kept all the same, unless the film is left', async (t) => {
  for (const isLeaving of [false, true]) {
    const { file, card, script, asked, turn, studio, folder } = await desk(t);
    const kept = async (): Promise<number> => {
      const aside = (await readdir(folder)).find((name) => name.includes('import'))!;
      return (JSON.parse(await readFile(join(folder, aside), 'utf8')) as { answers: unknown[] }).answers.filter(Boolean).length;
    };
    const come = gate();
    const wish = { path: await file('harbour.txt', SCRIPT), detail: 'maximum' };
    script.push(part('ACT 1'), { ...part('ACT 2'), until: come.opened });
    const running = (await card('import_script', wish)).run();
    await when(() => asked.length === 2);
    turn.stop();
    assert.match(String((await running).error), /1 of 3 parts.*under way/);
    if (isLeaving) await leaveProject(studio);
    come.open();
    await when(async () => (await kept()) === (isLeaving ? 1 : 2));
  }
});

test('a drawn storyboard of which a page can’t be read is in the film once, whoever asks again', async (t) => {
  const { file, card, script, asked, now, folder } = await desk(t);
  const page = '100 500 m 200 700 400 300 500 600 c S';
  const path = await file('board.pdf', Buffer.from(pdfFile([page, page, page]), 'latin1'));
  const found = (shotId: string): Reply => ({ text: JSON.stringify([{ shotId, description: 'A wave.', box: [0.1, 0.1, 0.9, 0.5] }]) });
  const tries: [pages: number, replies: Reply[], told: RegExp][] = [
    [3, [found('1'), fault(402, 'billing_error'), REFUSED], /could not read pages 2–3: Not today.*only the others/],
    [2, [found('2'), fault(401, 'authentication_error')], /could not read page 3/],
  ];
  for (const [pages, replies, told] of tries) {
    script.push(...replies);
    const action = await card('import_storyboard_pdf', { path });
    assert.equal(action.card.pages, pages);
    const { imported, error } = await action.run();
    assert.deepEqual([imported, script.length, (await now()).acts.length], [false, 0, 1]);
    assert.match(String(error), told);
    assert.deepEqual(await readdir(join(folder, 'storyboard')), [], 'drawings of no shot');
  }
  script.push(REFUSED);
  const { imported, shots, partial, note } = await (await card('import_storyboard_pdf', { path })).run();
  assert.deepEqual([imported, shots, partial, asked.length], [true, 3, true, 6]);
  assert.match(String(note), /could not read page 3: Not today.*page 3 became one shot/);
  assert.deepEqual(boardShots(await now()).slice(2).map(({ src }) => src), ['1', '2', 'p3_ganze_seite'].map((name) => `storyboard/${name}.png`));
});

test('a drawn storyboard is read behind the film, and its drawings take the place of none', async (t) => {
  const { file, card, refusal, script, now, folder } = await desk(t);
  const page = storyboardPage([1, 2].map((number) => ({ id: `73_0${number}`, story: `WIDE SHOT ${number} of the harbour.`, strokes: 60 })));
  await file('board.PDF', Buffer.from(pdfFile([page]), 'latin1'));
  const path = join(folder, '../board.PDF');
  script.push({ text: '[]' }, { text: '[]' });
  for (const total of [4, 6]) {
    const action = await card('import_storyboard_pdf', { path });
    assert.equal(action.card.pages, 1);
    const result = await action.run();
    assert.deepEqual([result.imported, result.shots, result.panelSaved, result.withStory], [true, 2, 2, 2]);
    assert.equal(boardShots(await now()).length, total);
  }
  const drawn = boardShots(await now()).slice(2);
  assert.deepEqual(drawn.map(({ code, sceneNum }) => [code, sceneNum]), [['73_01', 73], ['73_02', 73], ['73_01_2', 73], ['73_02_2', 73]]);
  assert.equal(new Set(drawn.map(({ src }) => src)).size, 4);
  assert.match(await refusal('import_storyboard_pdf', { path: await file('broken.pdf', 'no pdf') }), /Could not open the PDF/);
});

test('what was read before the studio was killed is not paid for again', async (t) => {
  const { file, card, script, asked, now, turn, folder, studio } = await desk(t);
  const wish = { path: await file('harbour.txt', SCRIPT), detail: 'maximum', mode: 'replace' };
  const { emit } = turn;
  turn.emit = () => {
    throw new Error('killed');
  };
  script.push(part('ACT 1'));
  await assert.rejects((await card('import_script', wish)).run(), /killed/);
  turn.emit = emit;
  assert.equal((await now()).acts.length, 1);

  assert.equal((await card('import_script', { ...wish, lang: 'de' })).card.chunks, 4);
  // Where credit has run out, another model goes on.
  saveProviderKey(studio, 'openai', 'gpt-key');
  assert.equal((await card('import_script', { ...wish, model: 'gpt-4o' })).card.chunks, 2);
  const again = await card('import_script', wish);
  assert.equal(again.card.chunks, 3);
  await changeProject(folder, (project) => void Object.assign(project, { ofALaterStudio: 'kept' }));
  script.push(part('ACT 2'), part('ACT 3'), LOOK);
  const { codes: _, note, ...told } = await again.run();
  assert.match(String(note), /Backups/);
  assert.deepEqual(told, { imported: true, addedActs: 3, shots: 9, mode: 'replace' });
  const film = await now();
  assert.deepEqual([asked.length, film.name, film.acts.length, (film as Dict).ofALaterStudio], [4, 'Harbour', 3, 'kept']);
  assert.equal((await readdir(folder)).some((name) => name.includes('import')), false);
});

test('a script takes the place of no shots that somebody has worked on since it was begun', async (t) => {
  const { file, card, script, now, folder } = await desk(t);
  const wish = { path: await file('harbour.txt', SCRIPT), detail: 'maximum', mode: 'replace' };
  const working = () => changeProject(folder, (project) => void (boardShots(project)[1]!.src = 'a.png'));
  script.push(part('ACT 1'), part('ACT 2'), () => ({ ...part('ACT 3'), until: working() }), LOOK);
  const { mode, note } = await (await card('import_script', wish)).run();
  assert.deepEqual([mode, (await now()).acts.length, boardShots(await now())[1]!.src], ['append', 4, 'a.png']);
  assert.match(String(note), /somebody has worked on them/);
});

test('a script takes the place of no shots for which something is being made, be it only since the look was asked for', async (t) => {
  for (const begunWith of ['ACT 1', 'look']) {
    const { file, card, script, now, studio } = await desk(t);
    const made = gate();
    let making: Promise<unknown> | undefined;
    const begin = (): void => void (making = studio.jobs.run('clips', 'busy', () => made.opened, { what: 'clip' }));
    const replies = { 'ACT 1': part('ACT 1'), 'ACT 2': part('ACT 2'), 'ACT 3': part('ACT 3'), look: LOOK };
    script.push(...Object.entries(replies).map(([name, reply]) => () => {
      if (name === begunWith) begin();
      return reply;
    }));
    const { mode, note } = await (await card('import_script', { path: await file('harbour.txt', SCRIPT), detail: 'maximum', mode: 'replace' })).run();
    made.open();
    await making;
    assert.deepEqual([mode, (await now()).acts.length], ['append', 4]);
    assert.match(String(note), /something is being made for them/);
  }
});

test('nothing is read for a film that somebody else has taken over', async (t) => {
  const { file, card, asked, folder } = await desk(t);
  const wishes: [PaidToolName, Dict][] = [
    ['import_script', { path: await file('harbour.txt', SCRIPT) }],
    ['import_storyboard_pdf', { path: await file('board.pdf', Buffer.from(pdfFile(['100 500 m 200 700 400 300 500 600 c S']), 'latin1')) }],
  ];
  await writeFile(join(folder, LOCK_FILE), JSON.stringify({ pid: 1, ts: new Date().toISOString(), host: 'another machine' }));
  for (const [tool, wish] of wishes) assert.match(String((await (await card(tool, wish)).run()).error), /Another copy of the studio/);
  assert.equal(asked.length, 0);
});

test('after Stop no further page of a drawn storyboard is paid for, and none is in the film', async (t) => {
  const { file, card, script, asked, now, turn } = await desk(t);
  const page = '100 500 m 200 700 400 300 500 600 c S';
  const path = await file('board.pdf', Buffer.from(pdfFile([page, page, page]), 'latin1'));
  script.push(() => {
    turn.stop();
    return { text: '[]' };
  });
  const { imported, error } = await (await card('import_storyboard_pdf', { path })).run();
  assert.deepEqual([imported, asked.length, (await now()).acts.length], [false, 1, 1]);
  assert.match(String(error), /stopped.*only the rest is paid for/);
});

test('pages of a drawn storyboard that were read before the studio was killed are not paid for again', async (t) => {
  const { file, card, script, asked, now, turn, studio } = await desk(t);
  const page = (scene: number) => storyboardPage([{ id: `${scene}_01`, story: `WIDE SHOT of quay ${scene}.`, strokes: 60 }]);
  const path = await file('board.pdf', Buffer.from(pdfFile([page(73), page(74)]), 'latin1'));
  const { emit } = turn;
  turn.emit = (event) => {
    if (event.type === 'tool' && event.name.includes('2/2')) throw new Error('killed');
  };
  script.push({ text: '[]' });
  await assert.rejects((await card('import_storyboard_pdf', { path })).run(), /killed/);
  turn.emit = emit;
  assert.deepEqual([asked.length, (await now()).acts.length], [1, 1]);

  const again = await card('import_storyboard_pdf', { path });
  assert.equal(again.card.pages, 1);
  script.push({ text: '[]' });
  assert.equal((await again.run()).shots, 2);
  assert.equal(asked.length, 2);
  assert.equal((await readdir(studio.userData)).some((name) => name.includes('import')), false);
});

test('a drawn storyboard that breaks off with the assistant is read to its end by the board, with another model', async (t) => {
  const { file, card, script, asked, studio, folder } = await desk(t);
  const page = '100 500 m 200 700 400 300 500 600 c S';
  const path = await file('board.pdf', Buffer.from(pdfFile([page, page]), 'latin1'));
  script.push({ text: '[]' }, fault(402, 'billing_error'));
  assert.equal((await (await card('import_storyboard_pdf', { path })).run()).imported, false);
  studio.database.setSetting('storyboardReadModel', 'claude-haiku-4');
  studio.dialogAnswers.push([path], join(folder, '../own'));
  await mkdir(join(folder, '../own'));
  script.push({ text: '[]' });
  assert.equal((await storyboardPdfHandlers(studio).importStoryboardPdf()).ok, true);
  assert.equal(asked.length, 3);
});

test('scenes and films are chosen before anything is paid for, and a file is asked for once', async (t) => {
  const { file, ask, card, refusal, studio } = await desk(t);
  const numbered = await file('numbered.txt', ['30 INT. BAR - DAY', '31 EXT. STREET - DAY', '35 INT. CAR - NIGHT'].join('\n\nSomebody waits for a while.\n\n'));
  assert.deepEqual(((await ask('list_script_scenes', { path: numbered })).scenes as Dict[]).map(({ n }) => n), [30, 31, 35]);
  const picked = await card('import_script', { path: numbered, scenes: [30, 35] });
  assert.deepEqual([picked.card.scenesPicked, picked.card.sceneTotal], [2, 3]);
  assert.match(await refusal('import_script', { path: numbered, scenes: [99] }), /scenes 99 were found \(the script has 3 scene/);

  const two = await file('two.txt', `Film 1: Dawn (0:30)\n\n${SCENES[0]}\n\nFilm 2: Dusk\n\nINT. HALL - DAY\n\nA door opens and closes again.`);
  studio.dialogAnswers.push([two]);
  assert.match(await refusal('import_script', {}), /needsFilmChoice.*"durationSec":30.*welchen ich einlesen soll/);
  assert.equal((await card('import_script', { film: 1 })).card.sceneTotal, 1);
  studio.dialogAnswers.push([]);
  assert.match(await refusal('import_script', { film: 1 }), /no file chosen/);
  studio.dialogAnswers.push([two]);
  await refusal('import_script', {});
  beginSession(studio.session, studio.session.current!);
  studio.dialogAnswers.push([]);
  assert.match(await refusal('import_script', { film: 1 }), /no file chosen/, 'whoever signs in next is asked for a file of their own');
  assert.match(await refusal('import_script', { path: await file('short.txt', 'Too short') }), /too short/);
  assert.match(await refusal('import_script', { path: numbered, model: 'gpt-4o' }), /No OpenAI key/);
});

test('a shot list counts for the shots that it is attached to', async (t) => {
  const { ask, file, now } = await desk(t);
  const path = await file('list.pdf', pdfFile([storyboardPage([{ id: 'S02', story: 'Nela runs along the quay.' }, { id: 'S09', story: 'The lamp goes out.' }])]));
  const told = await ask('import_shot_list', { path });
  assert.deepEqual([told.attached, journalFromResult('import_shot_list', told)?.n, boardShots(await now())[1]!.story], [1, 1, 'Nela runs along the quay.'], JSON.stringify(told));
});

test('words in a film open no file of the user', async (t) => {
  const { ask, file, refusal, studio, turn, folder } = await desk(t);
  const diary = await file('diary.txt', SCRIPT);
  // A film can have the assistant name any path; what a tool has answered is not said by the user either.
  turn.conversation.messages.splice(0, Infinity, { role: 'user', content: [{ type: 'tool_result', tool_use_id: 'a', content: diary }] });
  studio.dialogAnswers.push([], [], [], [], null);
  assert.match(await refusal('import_script', { path: diary }), /no file chosen/);
  assert.equal((await ask('attach_screenplay', { path: diary })).note, 'no file chosen');
  assert.equal((await ask('read_reference_image', { path: join(folder, '../film.png') })).note, 'no image chosen');
  assert.equal((await ask('import_shot_list', { path: diary })).skipped, true);
  assert.equal((await ask('import_images_as_shots', { path: join(folder, '..') })).skipped, true);
  assert.match(String((await ask('import_characters_from_project', { path: join(folder, '..'), all: true })).error), /No source project yet/);
  assert.equal(studio.dialogAnswers.length, 0);

  // What was picked once in this conversation needs no second dialog, until the conversation is another one.
  studio.dialogAnswers.push([diary]);
  assert.equal((await ask('list_script_scenes')).sceneCount, 3);
  assert.equal((await ask('list_script_scenes', { path: diary })).sceneCount, 3);
  turn.conversation.picked.clear();
  studio.dialogAnswers.push([]);
  assert.equal((await ask('list_script_scenes')).note, 'no file chosen');
});

test('a screenplay is tied to drawn shots by its numbers, and one without scenes replaces none', async (t) => {
  const { ask, file, folder, now } = await desk(t);
  const done = await ask('attach_screenplay', { path: await file('a.txt', '12 INT. BAR - DAY\n\nNela pours a glass and drinks it.') });
  assert.deepEqual([done.matchedScenes, done.scenesStored, (await now()).ai.script?.isAttached], [[12], 1, true]);
  assert.match(String((await ask('attach_screenplay', { path: await file('c.txt', '99 INT. BAR - DAY\n\nNela pours a glass and drinks it.') })).nextStep), /none is linked/);
  assert.match(String((await ask('attach_screenplay', { path: await file('b.txt', 'Notes on the film, without any scene.') })).error), /No scenes could be read/);
  assert.match(await readFile(join(folder, (await now()).ai.script!.file), 'utf8'), /Nela pours/);
});

test('pictures go where they are wanted, and files that are none go nowhere', async (t) => {
  const { ask, file, says, folder, now, turn } = await desk(t, { acts: [OLD], characters: [{ id: 'ann', name: 'Ann' }] });
  const before = await readFile(join(folder, PROJECT_FILE), 'utf8');
  await writeFile(join(folder, 'key.png'), 'sk-secret');
  const refused: [tool: FreeToolName, input: Dict, why: RegExp][] = [
    ['set_shot_references', { code: 'S02', references: ['../film.png', 'key.png', 'S02'] }, /None of these paths/],
    ['add_character_reference', { character: 'Ann', shot: 'S01', attachment: 1 }, /You named 2/],
    ['add_character_reference', { character: 'Ann', path: '../film.png' }, /outside the project/],
    ['add_character_reference', { character: 'Ann', path: 'key.png' }, /no picture/],
    ['add_character_reference', { character: 'Ann', attachment: 0 }, /did not drop any/],
    ['use_shot_version', { shot: 'S01', path: 'key.png' }, /not in this shot's history/],
    ['export_character_sheets', { character: 'Bob' }, /Keine Figur/],
  ];
  for (const [tool, input, why] of refused) assert.match(String((await ask(tool, input)).error), why);
  assert.equal(await readFile(join(folder, PROJECT_FILE), 'utf8'), before);

  turn.conversation.attachments = ['', await file('dropped.png', await picture(2))];
  assert.equal((await ask('add_character_reference', { character: 'ann', shot: 's01' })).references, 1);
  const dropped = await ask('add_character_reference', { character: 'ann', attachment: 2, front: true });
  assert.equal((await now()).characters[0]!.references[0], dropped.added);
  assert.deepEqual((await ask('set_shot_references', { code: 'S02', references: ['S01', 'gone.png'] })).references, ['a.png']);
  const flipped = await ask('flip_shot_image', { code: 'S01' });
  assert.deepEqual([flipped.flipped, boardShots(await now())[0]!.src], [1, flipped.file]);
  assert.equal((await ask('use_shot_version', { code: 'S01', path: 'a.png' })).replaced, flipped.file);

  await mkdir(join(folder, '../board'));
  for (const name of ['10.png', '2.png']) await writeFile(join(folder, '../board', name), await picture(1));
  await file('board/notes.txt', 'x');
  const taken = await ask('import_images_as_shots', { path: says(join(folder, '../board')), after: 'S01' });
  assert.deepEqual([taken.order, taken.skippedFiles], [['2', '10'], ['notes.txt']]);
  assert.deepEqual([(taken.added as Dict[]).map(({ code }) => code), taken.at], [['2', '10'], 1]);
  assert.deepEqual(boardShots(turn.ctx.proj!).map(({ code }) => code), ['S01', '2', '10', 'S02']);

  // Nothing is copied into a film that can't take it.
  await writeFile(join(folder, 'zolt-project.json'), JSON.stringify({ schemaVersion: 999 }));
  turn.ctx.proj = null;
  assert.match(String((await ask('import_images_as_shots', { path: says(join(folder, '../board')) })).error), /can't be read/);
  assert.equal((await readdir(join(folder, 'imports'))).length, 2);
});

test('people of another film are found by its name and taken over, and after a new film the turn only looks', async (t) => {
  const { ask, studio, folder, now, turn } = await desk(t);
  assert.deepEqual([(await ask('list_project_characters')).count, (await ask('import_characters_from_project', { all: true })).error !== undefined], [0, true]);
  for (const name of ['Storm', 'Storm II']) {
    const other = join(folder, '..', name);
    await mkdir(other);
    await saveProject(other, { name, characters: [{ id: 'n', name: 'Nela', references: [] }], locations: [{ id: 'q', name: 'Quay', references: [] }] });
    studio.database.linkProject(other, name);
  }
  assert.equal((await ask('list_project_characters')).count, 2);
  assert.match(String((await ask('list_project_characters', { project: 'sto' })).error), /Mehrere Projekte.*Storm/);
  assert.equal((await ask('list_project_characters', { project: 'storm' })).projectName, 'Storm');
  // Without pictures there is nothing to tell her from the one who is there by then.
  for (let times = 0; times < 2; times++) assert.deepEqual((await ask('import_characters_from_project', { names: ['nela'] })).imported, ['Nela']);
  assert.deepEqual((await ask('import_locations_from_project', { project: 'Storm II', all: true })).imported, ['Quay']);
  assert.deepEqual([(await now()).characters.length, (await now()).locations.length], [1, 1]);
  const made = await ask('create_project', { name: 'Next' });
  assert.deepEqual([turn.created, (await loadProject(String(made.folder))).name], [made.folder, 'Next']);
});
