/*
 * Runs the request for further camera angles against a film in a temporary folder, with scripted
 * language models and picture providers. The tests check which shots land on the board, how the
 * spoken line is spread over them, and what is paid for. Several hold a provider's poll at a gate,
 * change, stop or leave the film while an angle is under way, and then let the work go on. Waiting
 * for the poll before interfering is what makes that order certain.
 */
import assert from 'node:assert/strict';
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp from 'sharp';
import { filmAtWork } from '../../../test/support/filmAtWork.ts';
import { gate } from '../../../test/support/gate.ts';
import { languageModels } from '../../../test/support/languageModels.ts';
import { picture } from '../../../test/support/media.ts';
import { copyTree } from '../../files/copyTree.ts';
import { isKeptAside } from '../../files/keptAside.ts';
import { leaveProject } from '../../session.ts';
import { boardShots, placeOfShot } from '../../project/boardOrder.ts';
import { changeProject, loadProject } from '../../project/projectFile/index.ts';
import type { Shot } from '../../project/records.ts';
import { modelDefForKey } from '../../providers/index.ts';
import { saveApiKey } from '../../settings/keyVault.ts';
import { coverageHandlers } from './index.ts';

const LINE = 'The lamp went out, nobody came, and the sea took the bridge.';
/**
 * Case and punctuation differ from the line on purpose: the boards below must show the line's own
 * spelling, "The lamp" and "nobody came", and not the model's.
 */
const PARTS = ['the lamp went out,', 'Nobody came,', 'and the sea took the bridge.'];
/**
 * Three angles, while `cover` without a count asks for two, so the last one must not turn up on
 * the board.
 */
const ANGLES = [{ angle: 'cu', desc: 'Her face' }, { angle: 'Over the shoulder', desc: 'Past her shoulder' }, { angle: 'wide' }];

/**
 * The first shot has a still to cover and the second has none; it stands behind so that tests can
 * see the angles land between the two. Fields in `shot` override the defaults.
 */
async function setUp(t: TestContext, shot: object = {}) {
  const models = await languageModels(t);
  const shots = [{ id: 'one', code: 'S 1', desc: 'A keeper', src: 'refs/a.jpg', duration: 6, ...shot }, { id: 'two', code: 'S02' }];
  const desk = await filmAtWork(t, shots, {}, models.services);
  saveApiKey(desk.studio, 'a-key');
  await mkdir(join(desk.folder, 'refs'));
  await writeFile(join(desk.folder, 'refs/a.jpg'), await picture(1));
  // The answer is wrapped in a code fence, so reading the plan has to cope with one.
  const plan = (voParts: string[], angles: object[] = ANGLES): void =>
    models.reply(/COVERAGE/, { text: `\`\`\`json\n${JSON.stringify({ voParts, angles })}\n\`\`\`` });
  const { generateCoverageAngles } = coverageHandlers(desk.studio);
  // Leaving `count` out tests the default of two angles.
  const cover = (count?: number, editModelKey = 'gpt-image-2-edit') => generateCoverageAngles({ shotId: 'one', count, editModelKey });
  // One string per shot in board order, `code|line|seconds`, so that a single comparison covers
  // order, text and length.
  const told = async (): Promise<string[]> =>
    boardShots(await loadProject(desk.folder)).map(({ code, vo, duration }: Shot) => `${code}|${vo}|${duration}`);
  return { ...desk, models, plan, cover, told };
}

const SCENE = { characters: ['mara'], castLocked: true, locationId: 'quay', sceneNum: 4, cine: 'Fog.' };

test('angles stand behind their shot, share its moment, and its line runs on over them', async (t) => {
  const { folder, providers, shotNow, plan, cover, told } = await setUp(t, { vo: LINE, voAudio: 'ai-voice/a.mp3', insertAfter: '', ...SCENE });
  // Turning the still a quarter makes it upright, which the sizes of both orders, 1024x1536, have
  // to follow.
  await sharp(await picture(1)).rotate(90).toFile(join(folder, 'refs/a.jpg'));
  plan(PARTS);
  const answer = await cover();
  assert.ok(answer.ok, JSON.stringify(answer));
  assert.deepEqual(providers.orders.map(({ input }) => input.size), ['1024x1536', '1024x1536']);
  assert.deepEqual([answer.added, answer.splitVo], [2, true]);
  // The covered shot gives up its 6 seconds for the 3 that its part of the line needs. Codes are
  // made from the angle's name in capitals, cut to twelve characters, hence "OVER THE SHO".
  assert.deepEqual(await told(), [
    'S 1|The lamp went out,|3', 'S 1 · CU|nobody came,|2', 'S 1 · OVER THE SHO|and the sea took the bridge.|4', 'S02||3',
  ]);
  const project = await loadProject(folder);
  const [first, second] = boardShots(project);
  assert.deepEqual([first!.angle, first!.beatId, second!.beatId], ['MASTER', answer.beatId, answer.beatId]);
  // Laying the scene's fields over the new shot changes nothing only if it has every one of them
  // already.
  assert.deepEqual({ ...second, ...SCENE }, second, 'the same people in the same place');
  // The number at the end starts at 2, since the covered shot counts as the first view of the
  // moment.
  assert.match(second!.src, /^ai-generated\/cov-s-1_b[0-9a-f]{8}-2\.jpg$/);
  assert.notEqual((await shotNow()).voAudioFor, '');
  assert.ok(project.budget.total > 0);
});

test('angles that a model calls alike have codes of their own', async (t) => {
  const { cover, plan, told } = await setUp(t);
  // "cu" and "CU" become the same code, and the second one has to be told apart by a suffix.
  plan([], [{ angle: 'cu', desc: 'Her face' }, { angle: 'CU', desc: 'Her hands' }]);
  assert.ok((await cover()).ok);
  assert.deepEqual((await told()).map((one) => one.split('|')[0]), ['S 1', 'S 1 · CU', 'S 1 · CU_2', 'S02']);
});

test('a line stays whole when it was changed, belongs to several people, or the model has other words', async (t) => {
  const two = [{ speaker: 'Mara', line: 'Wait' }, { speaker: 'Tom', line: 'No' }];
  // Three reasons to keep the line whole: a part says "a bridge" where the line has "the", two
  // speakers take turns, and the line is edited while the pictures are being made.
  const cases: [shot: object, parts: string[], line: string, edit?: string][] = [
    [{ vo: LINE }, [...PARTS.slice(0, 2), 'and the sea took a bridge.'], LINE],
    [{ vo: 'Wait\nNo', voSpeaker: 'Mara', voLines: two }, ['Wait', 'No', ''], 'Wait\nNo'],
    [{ vo: LINE }, PARTS, 'New words', 'New words'],
  ];
  for (const [shot, parts, line, edit] of cases) {
    const { folder, plan, cover, told, providers } = await setUp(t, shot);
    plan(parts);
    const change = gate();
    // The poll is held until the edit is in the film, so the third case changes the line after it
    // was planned and before the angles are inserted.
    providers.next('poll', { until: change.opened });
    const covering = cover(2);
    await providers.once('poll');
    if (edit) await changeProject(folder, (project) => void (placeOfShot(project, 'one')!.shot.vo = edit));
    change.open();
    const answer = await covering;
    assert.ok(answer.ok && !answer.splitVo);
    // The angles are still added when the line isn't split; they just have nothing to say.
    assert.deepEqual((await told()).map((shot) => shot.split('|')[1]), [line, '', '', '']);
  }
});

test('angles that were finished when the studio was killed are not paid for again, also in a copy of the film', async (t) => {
  const killed = await setUp(t, { vo: LINE });
  killed.plan(PARTS);
  killed.providers.polls = 0;
  const end = gate();
  // The first angle is finished at once and the second hangs at the gate. Copying the folder at
  // that moment gives what a killed studio would leave on disk: a plan, one paid picture and one
  // missing.
  killed.providers.next('poll', {}, { until: end.opened });
  const covering = killed.cover(2);
  await killed.providers.once('poll', 2);
  // The killed run used the first model and the later ones use the other, so the budget shows by
  // name which picture was bought when.
  const [first, other] = ['gpt-image-2-edit', 'seedream-v5-edit'].map((key) => modelDefForKey(key)!);
  const spread = ['The lamp went out,', 'nobody came,', 'and the sea took the bridge.', ''];
  const replaceStill = (folder: string) => changeProject(folder, (project) => void (placeOfShot(project, 'one')!.shot.src = 'refs/b.jpg'));
  // Puts the finished picture into the film on another shot. It then no longer counts as waiting
  // to be added, and a new plan and two new pictures are expected.
  const addAngle = async (folder: string) => {
    const [name] = await readdir(join(folder, 'ai-generated'));
    await changeProject(folder, (project) => void (placeOfShot(project, 'two')!.shot.src = `ai-generated/${name}`));
  };
  const removeAngles = (folder: string) => rm(join(folder, 'ai-generated'), { recursive: true });
  // With a count of 2 the plan and the first picture are reused and one is bought. A count of 1
  // buys nothing, and its line stays whole because the plan cut it for three shots, not two. A
  // count of 4 finishes the two that were planned and says so in `failure`. Deleted pictures are
  // bought again from the old plan, while another still needs a new plan too.
  const cases: [count: number, bought: { planned: number; made: number }, counted: object, lines: string[], change?: (folder: string) => Promise<void>][] = [
    [2, { planned: 0, made: 1 }, { [first!.label]: first!.cost, [other!.label]: other!.cost }, spread],
    [1, { planned: 0, made: 0 }, { [first!.label]: first!.cost }, [LINE, '', '']],
    [4, { planned: 0, made: 1 }, { [first!.label]: first!.cost, [other!.label]: other!.cost }, [LINE, '', '', '']],
    [2, { planned: 0, made: 2 }, { [other!.label]: 2 * other!.cost }, spread, removeAngles],
    [2, { planned: 1, made: 2 }, { [other!.label]: 2 * other!.cost }, spread, replaceStill],
    [2, { planned: 1, made: 2 }, { [other!.label]: 2 * other!.cost }, spread, addAngle],
  ];
  for (const [count, bought, counted, lines, change] of cases) {
    const { folder, plan, cover, providers, models, told } = await setUp(t);
    // Every case gets its own copy, because covering uses up what the killed run left behind.
    await copyTree(killed.folder, folder);
    await writeFile(join(folder, 'refs/b.jpg'), await picture(2));
    await change?.(folder);
    plan(PARTS);
    const answer = await cover(count, 'seedream-v5-edit');
    assert.ok(answer.ok, JSON.stringify(answer));
    assert.deepEqual({ planned: models.asked.length, made: providers.orders.length }, bought);
    assert.deepEqual((await told()).map((shot) => shot.split('|')[1]), lines);
    assert.deepEqual((await loadProject(folder)).budget.byModel, counted);
    assert.equal(answer.failure !== undefined, count > 2);
    assert.deepEqual((await readdir(folder)).filter(isKeptAside), []);
  }
  // The first film's request is still hanging at its gate and has to end before the test does.
  end.open();
  await covering;
});

test('angles whose shot was gone for a while are neither paid for nor counted again', async (t) => {
  const { folder, providers, plan, cover } = await setUp(t);
  plan(PARTS);
  const change = gate();
  providers.next('poll', { until: change.opened });
  const covering = cover(1);
  await providers.once('poll');
  const { acts } = await loadProject(folder);
  // Emptying the acts takes away the shot and its layer as well, so there is no place left where
  // the angle could go.
  await changeProject(folder, (project) => void (project.acts = []));
  change.open();
  assert.match(JSON.stringify(await covering), /could not be saved .*ask for them again/);
  const { budget } = await loadProject(folder);
  assert.ok(budget.total > 0);
  await changeProject(folder, (project) => void (project.acts = acts));
  const answer = await cover(1);
  assert.ok(answer.ok && answer.added === 1, JSON.stringify(answer));
  assert.equal(providers.orders.length, 1);
  // The budget was charged when saving failed, so adding the kept picture later must leave it
  // exactly as it was.
  assert.deepEqual((await loadProject(folder)).budget, budget);
});

test('what a failed angle was to say goes to the shot before it', async (t) => {
  const { providers, plan, cover, told } = await setUp(t, { vo: LINE });
  plan(PARTS);
  // Only the first order is refused. The second angle is still made, and the request succeeds with
  // the refusal told in `failure`.
  providers.next('order', { status: 451, body: { code: 451, msg: 'refused' } });
  const answer = await cover(2);
  assert.ok(answer.ok && answer.added === 1);
  assert.match(answer.failure!, /refused/);
  // The lost angle's "nobody came," joins the part in front of it, while the angle that was made
  // keeps its own part.
  assert.deepEqual((await told()).map((shot) => shot.split('|')[1]), ['The lamp went out, nobody came,', 'and the sea took the bridge.', '']);
});

test('no further angle is bought of a picture that was replaced meanwhile', async (t) => {
  const { folder, providers, plan, cover } = await setUp(t);
  plan(PARTS);
  const change = gate();
  providers.next('poll', { until: change.opened });
  const covering = cover(2);
  await providers.once('poll');
  // The first angle is already ordered when the still changes, so it is kept; the check before the
  // second one is what stops the buying.
  await changeProject(folder, (project) => void (placeOfShot(project, 'one')!.shot.src = 'refs/other.jpg'));
  change.open();
  const answer = await covering;
  assert.ok(answer.ok, JSON.stringify(answer));
  assert.deepEqual([answer.added, answer.failure], [1, 'Not begun: The shot was given another picture meanwhile.']);
  assert.equal(providers.orders.length, 1);
});

test('a film that is left gets the angles that were made by then, and no more are bought', async (t) => {
  // Left during the first angle, nothing is added and the line is untouched. Left during the
  // second, the first is added and also takes over what the second was to say.
  for (const made of [0, 1]) {
    const { studio, providers, plan, cover, told } = await setUp(t, { vo: LINE });
    plan(PARTS);
    providers.polls = 0;
    providers.next('poll', ...Array.from({ length: made }, () => ({})), undefined);
    const covering = cover(2);
    await providers.once('poll', made + 1);
    await leaveProject(studio);
    const answer = JSON.stringify(await covering);
    assert.match(answer, made ? /"added":1/ : /the new angles were not added/);
    // One order more than was made: the one under way when the film was left. With `made` at 0
    // this shows that the second angle wasn't begun.
    assert.equal(providers.orders.length, made + 1);
    assert.deepEqual((await told()).map((shot) => shot.split('|')[1]), made ? ['The lamp went out,', 'nobody came, and the sea took the bridge.', ''] : [LINE, '']);
  }
});

test('further angles of a shot are ordered once, and can be stopped by whoever sees them under way', async (t) => {
  const { studio, providers, plan, cover, told } = await setUp(t, { vo: LINE });
  plan(PARTS);
  providers.polls = 0;
  const stop = gate();
  providers.next('poll', { until: stop.opened });
  const covering = cover(2);
  await providers.once('poll');
  // The second request comes while the first is held at its poll, and has to be refused at once
  // without an order of its own.
  const refused = await cover(2);
  assert.match(JSON.stringify(refused), /already being made/);
  const [listed] = studio.jobs.list();
  assert.deepEqual([listed!.what, listed!.shotId, listed!.current, listed!.total], ['angles', 'one', 1, 2]);
  // Stopping waits for the piece at hand, so the angle under way is finished and added, and the
  // second one isn't ordered.
  assert.ok(studio.jobs.stopListed(listed!.id));
  stop.open();
  const answer = await covering;
  assert.ok(answer.ok && answer.added === 1, JSON.stringify(answer));
  assert.equal(providers.orders.length, 1);
  assert.equal((await told()).length, 3);
});
