import assert from 'node:assert/strict';
import { existsSync, readFileSync } from 'node:fs';
import { test } from 'node:test';
import { fileURLToPath } from 'node:url';
import type { Dict } from '../core/values.ts';
import { applyCutTemplate, CUT_TEMPLATES } from '../film/cutting/cutTemplates.ts';
import { builtinPreset } from '../film/directorPrompts/index.ts';
import { lookText } from '../film/looks/promptStyles.ts';
import { filmOrder } from './film-order.ts';
import { normalizeProject, runMigrations } from './normalForm/index.ts';

const APP = fileURLToPath(new URL('../', import.meta.url));

const seconds = (shots: { duration: number }[]): number => shots.reduce((sum, { duration }) => sum + duration, 0);

test('the templates and the sample are whole films of the length they promise', () => {
  const films: [file: string, length: number, whateverTheCut: boolean][] = [
    ['templates/blank-board.json', 3, true],
    ['templates/commercial-30s.json', 30, true],
    ['templates/music-video.json', 42, true],
    ['templates/short-film.json', 57, false],
    ['sample-project/zolt-project.json', 40, false],
  ];
  for (const [file, length, whateverTheCut] of films) {
    const project = normalizeProject(runMigrations(JSON.parse(readFileSync(APP + file, 'utf8')) as Dict));
    const order = filmOrder(project.acts);
    const shots = order.map(({ shot }) => shot);
    assert.equal(seconds(shots), length, file);
    assert.equal(new Set(shots.map(({ id }) => id)).size, shots.length, file);

    const { cutGenre, ai } = project;
    assert.ok(Object.hasOwn(CUT_TEMPLATES, cutGenre), `${file}: ${cutGenre}`);
    assert.ok(builtinPreset(ai.preset ?? ''), `${file}: ${ai.preset}`);
    assert.ok(!ai.image || lookText(ai.image.lookStyle ?? ''), `${file}: ${ai.image?.lookStyle}`);
    if (whateverTheCut) assert.equal(seconds(applyCutTemplate(shots, cutGenre).items), length, file);

    const cast = new Map(project.characters.map(({ id, name }) => [id, name]));
    const places = new Set(project.locations.map(({ id }) => id));
    for (const { shot, insert, anchorId } of order) {
      const where = `${file}, ${shot.code}`;
      assert.equal(Boolean(anchorId), insert, where);
      assert.deepEqual(shot.characters.filter((id) => !cast.has(id)), [], where);
      assert.ok(!shot.locationId || places.has(shot.locationId), where);
      assert.ok(!shot.voSpeaker || [...cast.values()].includes(shot.voSpeaker), where);
      const [spoken] = applyCutTemplate([{ ...shot, lockDur: true }], cutGenre).items;
      assert.equal(spoken!.duration, shot.duration, `${where}: the line does not fit`);
    }

    const folder = APP + file.replace(/[^/]+$/, '');
    const pictures = [
      ...shots.flatMap(({ src, references }) => [src, ...references]),
      ...project.moodBoard.map(({ src }) => src),
    ];
    assert.deepEqual(pictures.filter((path) => path && !existsSync(folder + path)), [], file);
  }
});
