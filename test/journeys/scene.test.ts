/*
 * Works the 3D scene editor on the first shot of a film: placing things, saving, reopening,
 * rendering, and what happens when files, models, the graphics card or the editor's library fail.
 * A common helper prepares film, scene file and model library, opens the board and offers the
 * moves the tests share. Results are checked where they end up, in the scene's JSON, the film file
 * and the pixels of rendered pictures. Saving and rendering finish on their own time, so tests
 * wait for a message or for the canvas to go before they read.
 */
import assert from 'node:assert/strict';
import { mkdir, readdir, readFile, truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import sharp from 'sharp';
import { FRAME_SIZES } from '../../app/film/shape.ts';
import type { SceneFile } from '../../app/src/js/board/scene/sceneFile.ts';
import { answer } from '../support/answer.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';

/**
 * Three corners of three floats make 9 × 4 = 36 bytes, the length that the buffer and its view
 * state below. They have to change together.
 */
const triangle = Buffer.from(new Float32Array([0, 0, 0, 1, 0, 0, 0, 1, 0]).buffer).toString('base64');
/**
 * A complete glTF with its buffer inside the file, so a model can be written as a single piece of
 * JSON.
 */
const MODEL = {
  asset: { version: '2.0' },
  scene: 0,
  scenes: [{ nodes: [0] }],
  nodes: [{ mesh: 0 }],
  meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
  accessors: [{ bufferView: 0, componentType: 5126, count: 3, type: 'VEC3', min: [0, 0, 0], max: [1, 1, 0] }],
  bufferViews: [{ buffer: 0, byteLength: 36 }],
  buffers: [{ byteLength: 36, uri: `data:application/octet-stream;base64,${triangle}` }],
};

/**
 * The first shot's id. It names the scene file and appears in the name of the rendered picture.
 */
const SHOT = 'shot00000';

/** A film whose first shot has a clip and, when it is given, a scene. */
async function stageOf(t: TestContext, scene?: unknown) {
  const providers = await startProviders(t);
  const board = await openBoard(
    t,
    async ([first], folder) => {
      // The old picture and clip are names only. They are there to be found among the versions
      // after a render.
      Object.assign(first!, { src: 'old.jpg', video: 'old.mp4', status: 'missing' });
      await mkdir(join(folder, 'scenes'));
      // A string is written as it stands, so that a test can supply broken JSON; anything else is
      // turned into JSON first.
      if (scene) await writeFile(join(folder, `scenes/${SHOT}.json`), typeof scene === 'string' ? scene : JSON.stringify(scene));
    },
    { services: providers.services },
  );
  const { app, folder } = board;
  const { page } = app;
  const library = join(app.userData, '3d-library');
  await mkdir(library, { recursive: true });
  // Every stage has this one model in its library, which the tests on moved and imported models
  // rely on.
  await writeFile(join(library, 'chair.gltf'), JSON.stringify(MODEL));
  const click = (selector: string): Promise<void> => page.locator(selector).click();
  return {
    ...board, page, click,
    says: board.app.tells,
    async open(): Promise<void> {
      // The menu is opened by an event sent to the first card, with a position of its own, as no
      // real pointer is involved.
      await page.$eval('.card', (card) => card.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, clientX: 90, clientY: 90 })));
      await click('#pq-ctx [data-click=openSceneEditor]');
      await page.waitForSelector('.scene-overlay canvas');
    },
    // Leaves out the first option, the one for no selection. Position 0 is then the camera, and an
    // option's value equals its position here.
    things: (): Promise<string[]> => page.$$eval('#scn-thing option', (all) => all.slice(1).map(({ textContent }) => textContent)),
    /** Fills fields of the panel by their names. */
    async fill(values: Readonly<Record<string, string>>): Promise<void> {
      // One field after the other, since an input may make the panel write its values anew.
      for (const [name, value] of Object.entries(values)) await page.locator(`[name="${name}"]`).fill(value);
    },
    value: (selector: string): Promise<string> => page.$eval(selector, (field) => (field as HTMLInputElement).value),
    saved: async (): Promise<SceneFile> => JSON.parse(await readFile(join(folder, `scenes/${SHOT}.json`), 'utf8')) as SceneFile,
  };
}

test('a shot is blocked, saved, opened again and rendered', async (t) => {
  const { app, click, fill, folder, open, page, press, saved, says, things, value } = await stageOf(t);
  await open();
  await click('[data-id=human-male]');
  await until('he stands there', async () => (await things()).includes('Male'));
  const { x, y, width, height } = (await (await page.$('.scene-overlay canvas'))!.boundingBox())!;
  // Near the corner of the canvas there is only air; its centre, clicked next, meets the man in
  // front of the camera.
  await page.mouse.click(x + 20, y + 20);
  assert.equal(await value('#scn-thing'), '', 'a click into the air selects nothing');
  await page.mouse.click(x + width / 2, y + height / 2);
  assert.equal(await value('#scn-thing'), '1');
  // A scale of zero would flatten him to nothing. The saved scene must hold 0.01 instead.
  await fill({ 'position.z': '1.5', 'rotation.y': '90', 'scale.x': '0' });
  // The drag is sent over the DevTools protocol, which lets it carry the library's own data type
  // just as a drag from the tiles would.
  const line = await page.createCDPSession();
  const data = { items: [{ mimeType: 'zolt/libitem', data: '{"source":"light","id":"spot"}' }], dragOperationsMask: 1 };
  // The order is that of a real drag.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) await line.send('Input.dispatchDragEvent', { type, x: x + 200, y: y + 300, data });
  await until('the lamp hangs', async () => (await things()).includes('Spot Light'));
  // The lamp just dropped is the selected thing, so the colour goes to it.
  await fill({ color: '#ff0000' });
  await page.select('#scn-body', 'alexa-65');
  await page.locator('#scn-focal').fill('28');
  await fill({ 'camera.x': '0.5' });
  // Keys must reach the editor and not the number field filled last, where Delete would merely
  // erase text.
  await page.focus('.scene-overlay');
  await page.keyboard.press('w');
  await page.keyboard.press('Delete');
  // Declined, so nothing may go: man and lamp are both expected in the saved scene.
  assert.match(await answer(page, false), /Delete object/);

  // The scene has changes by now. Closing the window and leaving for the projects must each be
  // stopped, and the editor must still be there to save from.
  assert.equal(await app.close(), false, 'the window asks before an unsaved scene is lost');
  await press('goProjects');
  assert.match(await answer(page, false), /Leave the board without saving/);
  await page.keyboard.down('Control');
  await page.keyboard.press('s');
  await page.keyboard.up('Control');
  await says('✓ SCENE SAVED');
  const scene = await saved();
  const [camera, man, lamp] = scene.objects as Record<string, unknown>[];
  // Only x of the camera was typed; height and distance keep their starting values. The camera is
  // stored twice, under cam and as the first object, and both must agree.
  assert.deepEqual([scene.cam.preset, scene.cam.focal, scene.cam.position], ['alexa-65', 28, [0.5, 1.7, 5]]);
  assert.deepEqual([camera!.id, camera!.position], ['__camera__', [0.5, 1.7, 5]]);
  assert.deepEqual([man!.libRef, man!.position, man!.scale], [{ source: 'prim', id: 'human-male' }, [0, 0, 1.5], [0.01, 1, 1]]);
  assert.deepEqual([lamp!.light, (lamp!.position as number[])[1]], [{ type: 'spot', color: '#ff0000', intensity: 6 }, 2.5]);

  // After saving, Escape closes the editor without a question.
  await page.keyboard.press('Escape');
  assert.equal(await page.$eval('.scene-overlay', (sheet) => sheet.checkVisibility()), false, 'nothing is unsaved');
  await open();
  // Three are the camera, the man and the lamp.
  await until('everything is back', async () => (await things()).length === 3);
  assert.deepEqual([await value('#scn-focal'), await value('[name="camera.x"]')], ['28', '0.50']);
  await page.select('#scn-thing', '1');
  // The panel shows the angle in degrees again, with one decimal, after the way through the file.
  assert.equal(await value('[name="rotation.y"]'), '90.0');

  await click('[data-a0="s:schematic"]');
  await click('[data-click=renderSceneToShot]');
  await says('✓ SCHEMATIC → SHOT');
  // The editor closes itself when the picture has been handed over, and only then is the film
  // read.
  await page.waitForFunction(() => !document.querySelector('.scene-overlay canvas'));
  const shot = (await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!;
  assert.match(shot.src, /^scenes\/s01_schema_shot00000_\w+\.jpg$/);
  // The new picture takes the old clip's place: the shot has no video now, but the clip stays
  // among its versions, as the old still does.
  assert.deepEqual([shot.video, shot.status, shot.model], ['', 'wip', 'SCENE-SCHEMA']);
  assert.deepEqual(shot.versions.map(({ path }) => path), ['old.jpg', shot.src]);
  assert.deepEqual(shot.videoVersions.map(({ path }) => path), ['old.mp4']);
  const picture = sharp(join(folder, shot.src));
  const [size, { channels }] = [await picture.metadata(), await picture.stats()];
  assert.deepEqual([size.width, size.height], FRAME_SIZES[(await readFilm(folder)).workspace.aspect]);
  // A blank picture would pass the check of its size. Dark and bright pixels together show that
  // something was drawn.
  assert.ok(channels[0]!.min < 90 && channels[0]!.max > 240, 'it shows the dark ground and something white');
});

test('a lens shows on its sensor what it shows in front of a camera', async (t) => {
  const straight = { rotation: [0, 0, 0], scale: [1, 1, 1] };
  // The box's centre lies half a metre behind zero, so its front face is at zero, exactly five
  // metres from the camera at z = 5.
  const { click, folder, open, page } = await stageOf(t, {
    cam: { preset: 'alexa-mini', focal: 35, position: [0, 2, 5], ...straight },
    objects: [{ libRef: { source: 'prim', id: 'box' }, position: [0, 2, -0.5], ...straight }],
  });
  for (const look of ['render', 'schematic']) {
    await open();
    // Rendering before the scene has loaded could give a picture without the box.
    await page.waitForSelector('#scn-loading[hidden]');
    await click(`[data-a0="s:${look}"]`);
    await click('[data-click=renderSceneToShot]');
    await page.waitForFunction(() => !document.querySelector('.scene-overlay canvas'));
    const { data, info } = await sharp(join(folder, (await readFilm(folder)).acts[0]!.layers[0]!.shots[0]!.src))
      .raw().toBuffer({ resolveWithObject: true });
    // Five metres in front of 35 mm, a sensor of 13.8 mm takes in 1.97 m: a box of one metre is half as high as the picture.
    const half = (info.height * 35) / 13.8 / 5 / 2;
    // Reads the first channel of the pixel at this offset from the centre. Pixels lie row by row,
    // with info.channels bytes each.
    const brightness = (right: number, down: number): number =>
      data[((info.height / 2 + down) * info.width + info.width / 2 + Math.round(right)) * info.channels]!;
    // Eight pixels outside and inside the left edge, then the same at the right edge. That margin
    // allows for soft edges, yet a wrong sensor or field of view would miss it.
    const row = [-half - 8, -half + 8, half - 8, half + 8].map((right) => brightness(right, 150) > 80);
    // Inside the box is bright, outside dark. The last two samples do the same for the lower edge,
    // and the name of the look tells which round failed.
    assert.deepEqual([...row, brightness(0, Math.round(half) - 8) > 80, brightness(0, Math.round(half) + 8) > 80], [false, true, true, false, true, false], look);
  }
});

test('a model is found by its name when its library has moved, and one that is gone stays in the file', async (t) => {
  const pose = { position: [1, 0, 2], rotation: [0, 0.1, 0], scale: [1, 1, 1] };
  // Neither its path nor its name leads to a model. The additional note must survive saving.
  const gone = { note: 'kept', id: 'a', libRef: { source: 'glb', id: 'gone.glb', path: 'C:/models/gone.glb' }, label: 'gone.glb', ...pose };
  // A source the editor does not know, with a field of its own, such as a different version might
  // write.
  const newer = { id: 'b', libRef: { source: 'hologram', id: 'x' }, size: 3 };
  const chair = { id: 'c', libRef: { source: 'glb', id: 'chair.gltf', path: '/moved/chair.gltf' }, label: 'My chair', ...pose };
  const cam = { preset: 'alexa-65', focal: 20, position: [0, 1, 4], rotation: [0, 0, 0] };
  const { app, click, open, page, saved, says, things, value } = await stageOf(t, { version: 1, cam, objects: [gone, newer, chair] });
  await open();
  // At once: the save waits for the models.
  await click('[data-click=saveSceneOnly]');
  await says('✓ SCENE SAVED');
  assert.deepEqual(await things(), ['📷 Camera', '⚠ gone.glb', '⚠ Unknown', 'My chair']);
  const path = join(app.userData, '3d-library', 'chair.gltf');
  assert.deepEqual([await value('#scn-body'), await value('#scn-focal')], ['alexa-65', '20']);
  // The camera entry is skipped. What could not be loaded goes back into the file unchanged; only
  // the chair's path is replaced by the place where it was found.
  assert.deepEqual((await saved()).objects.slice(1), [gone, newer, { ...chair, libRef: { ...chair.libRef, path } }]);

  // Position 3 counts from the camera: camera, gone model, unknown thing, chair.
  await page.select('#scn-thing', '3');
  // The copy is an unsaved change, which is why Escape brings up the question below.
  await click('[data-click=duplicateSelectedSceneObj]');
  await says('✓ Model duplicated');
  await page.keyboard.press('Escape');
  assert.match(await answer(page, true), /Close scene without saving/);
});

test('models of one’s own come into the library, and go again', async (t) => {
  const { app, click, folder, open, page, says, things } = await stageOf(t);
  await writeFile(join(app.userData, '3d-library', 'broken.gltf'), '{ "asset": { "version": "2.0" }, "scenes": [');
  await writeFile(join(app.userData, '3d-library', 'film.glb'), '');
  // Stretches the empty file to 4 GiB of zero bytes, so a model of absurd size can be tried
  // without writing its contents.
  await truncate(join(app.userData, '3d-library', 'film.glb'), 2 ** 32);
  const pack = join(folder, 'pack');
  await mkdir(pack);
  await writeFile(join(pack, 'pack.json'), '{ "name": "City", "author": "Ann" }');
  // One of each outcome: a good model, one whose name the library already has, and one that is no
  // model. The message must count 1, 1 and 1.
  for (const [name, text] of Object.entries({ 'bus truck.gltf': JSON.stringify(MODEL), 'chair.gltf': '{}', 'fake.glb': 'no' })) {
    await writeFile(join(pack, name), text);
  }
  await open();
  // Empty before the import. The bus must turn up under this heading afterwards, though the pack
  // says nothing about kinds.
  await click('[data-a0="s:vehicles"]');
  await until('there is none', () => page.$eval('#scn-tiles', (tiles) => tiles.textContent.startsWith('No vehicles in the library')));
  await click('[data-a0="s:props"]');
  await click('[data-id="broken.gltf"]');
  await says('GLB Error: the file is damaged');
  await click('[data-id="film.glb"]');
  await says('GLB Error: the file is no 3D model');
  await click('[data-a0="s:vehicles"]');
  // The answer is laid ready first, since the click opens the folder dialog.
  app.dialogs.answers.push(pack);
  await click('[data-click=importPack]');
  await says('✓ "City" by Ann — 1 Models installed, 1 skipped (already exists) · ⚠ 1 failed: fake.glb (');
  await click('[data-id="bus truck.gltf"]');
  await until('it is placed', async () => (await things()).includes('bus truck.gltf'));
  await page.locator('[data-id="bus truck.gltf"]').click({ button: 'right' });
  assert.match(await answer(page, true), /Remove "bus truck.gltf" from library/);
  await page.waitForFunction(() => !document.querySelector('[data-id="bus truck.gltf"]'));
});

test('a scene that can’t be read is not written over unasked', async (t) => {
  // JSON cut off in the middle, written to the file as it stands.
  const { click, folder, open, page, says } = await stageOf(t, '{ "objects": [');
  await open();
  await says('SCENE FILE COULD NOT BE READ');
  // Rendering would also save the scene, and so overwrite the file that could not be read.
  await click('[data-click=renderSceneToShot]');
  assert.match(await answer(page, false), /destroys whatever is still in it/);
  await says('Not saved');
  // After the refusal the folder holds just the old file: no picture was left there either.
  assert.deepEqual(await readdir(join(folder, 'scenes')), [`${SHOT}.json`]);
});

test('a scene shows again after its graphics card was lost, also when the browser gave its canvas up', async (t) => {
  const { click, open, page, things } = await stageOf(t);
  await open();
  await click('[data-id=car-basic]');
  await until('it stands there', async () => (await things()).includes('Car'));
  const viewport = (await page.$('.scn-viewport'))!;
  const seen = async (): Promise<string> => viewport.screenshot({ encoding: 'base64' });
  // Takes the pointer away from the scene, so that no hover effect gets into the pictures being
  // compared.
  await page.mouse.move(0, 0);
  let before = '';
  // The left side is read before the new picture is taken, so this compares each picture with the
  // one before it and holds when two in a row are equal. The empty start matches no picture.
  await until('it stands still', async () => before === (before = await seen()));
  // First the lost context is given back, then it is not, and the editor has to manage with a new
  // canvas.
  for (const comesBack of [true, false]) {
    const isTold = await page.evaluate(async (comesBack) => {
      // Looked up afresh in each round, as the canvas may have been replaced.
      const canvas = document.querySelector<HTMLCanvasElement>('.scene-overlay canvas')!;
      const card = canvas.getContext('webgl2')!.getExtension('WEBGL_lose_context')!;
      // The listener is in place before the context is lost, so the event cannot be missed.
      const isLost = new Promise((resolve) => canvas.addEventListener('webglcontextlost', resolve));
      card.loseContext();
      await isLost;
      const isTold = document.querySelector('.scn-lost')!.checkVisibility();
      // Given back a moment later, after the notice has been looked at; the notice must show in
      // both rounds.
      if (comesBack) setTimeout(() => card.restoreContext());
      return isTold;
    }, comesBack);
    assert.ok(isTold);
    await until('it looks as before', async () => (await seen()) === before);
  }
});

test('a scene becomes the base of a picture', async (t) => {
  const { app, click, open, page, value } = await stageOf(t);
  // The key is stored before the editor opens, so that a picture service is there to be used.
  await app.api('saveProviderKey', 'atlas', 'a-good-key-0000');
  await open();
  await click('[data-click=renderSceneToRealistic]');
  await page.waitForSelector('#ie-instruction');
  assert.match(await value('#ie-instruction'), /^Photorealistic cinematic render of THIS exact scene/);
  // The scene's picture is handed over inside the page as a data address, not as a file of the
  // film.
  assert.match(await page.$eval('#ie-base', (image) => (image as HTMLImageElement).src), /^data:image\/jpeg/);
});

test('without its library the editor says why it does not open', async (t) => {
  const { app, page, says } = await stageOf(t);
  await page.setRequestInterception(true);
  // With interception on, each request waits for a decision, so all others have to be let through
  // explicitly.
  page.on('request', (request) => void (request.url().includes('OrbitControls') ? request.abort() : request.continue()));
  // The page is loaded again, because the first load took place before requests were intercepted.
  await app.go('storyboard');
  await says('3D SCENE unavailable — ');
  // Clears the first message away, so that the second wait can only be met by a new one.
  await page.evaluate(() => document.querySelector('.toasts')!.remove());
  // Clicked from within the page, which works even if the button is not in view.
  await page.$eval('.card [data-click=openSceneEditor]', (button) => (button as HTMLElement).click());
  await says('3D SCENE unavailable — ');
});
