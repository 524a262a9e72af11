/*
 * Runs `ordersFor` on a table of small films and compares its orders, put into short words, with
 * those expected. A case gives the shots, the key of the chosen model, whether references are
 * withheld, and one line for each shot in the order of the film.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { boardShots } from '../../../../project/boardOrder.ts';
import { normalizeProject } from '../../../../project/projectFile/index.ts';
import { allModels } from '../../../../providers/index.ts';
import { ordersFor } from './orders.ts';

const MODELS = allModels(['atlas', 'fal']);
const modelOf = (key: string) => MODELS.find((model) => model.key === key)!;

/**
 * One photo each, so the number of references equals the number of people sent: of these four,
 * three fit and Dora is told as left out.
 */
const people = ['Ann', 'Ben', 'Cem', 'Dora'].map((name) => ({ id: name, name, references: [`characters/${name}.jpg`] }));
const everybody = people.map(({ id }) => id);

test('a batch tells which model makes each shot, and who is not sent', () => {
  const cases: [shots: object[], model: string, noRefs: boolean, told: string[]][] = [
    [[{ references: ['a.jpg'] }, {}], 'seedream-v5-edit', false, ['seedream-v5-edit 1', 'seedream-v5-lite 0']],
    // The second angle of a moment gets to see the first.
    [[{ beatId: 'm' }, { beatId: 'm' }], 'seedream-v5-lite', false, ['seedream-v5-lite 0', 'seedream-v5-edit 1']],
    // Its file is gone.
    [[{ references: ['gone.jpg'] }], 'seedream-v5-edit', false, ['seedream-v5-lite 0']],
    [[{ references: ['a.jpg'] }, {}], 'seedream-v5-lite', true, ['seedream-v5-lite 0', 'seedream-v5-lite 0']],
    [[{ characters: everybody }], 'qwen-image-edit-plus', false, ['qwen-image-edit-plus 3 without Dora']],
    [[{}], 'qwen-image-edit-plus', false, ['qwen-image-edit-plus 0 hopeless']],
  ];
  for (const [shots, key, noRefs, told] of cases) {
    // The case comes last in the spread, so its fields win over the default id and description.
    const given = shots.map((shot, index) => ({ id: `s${index}`, desc: 'They wait', ...shot }));
    const film = normalizeProject({ characters: people, acts: [{ id: 'a', layers: [{ id: 'l', shots: given }] }] });
    const orders = ordersFor(film, boardShots(film), MODELS, modelOf(key), noRefs, new Set(['gone.jpg']));
    // Joins model, number of references, people without room and hopelessness, as in
    // "qwen-image-edit-plus 0 hopeless".
    const words = orders.map(({ model, references, noRoom, isHopeless }) =>
      [model.key, references, ...(noRoom.length ? ['without', ...noRoom] : []), ...(isHopeless ? ['hopeless'] : [])].join(' '),
    );
    assert.deepEqual(words, told, key);
  }
});
