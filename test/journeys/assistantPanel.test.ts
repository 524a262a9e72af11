/*
 * Drives the assistant's panel in a browser page while the model behind it speaks from a script.
 * Entries pushed to `script` are the model's next answers: one with `blocks` uses a tool, and the
 * entry after it is said once the tool's result has gone back. An entry with `until` is held until
 * its gate opens, which keeps a turn running while the test types, changes pages or stops it. The
 * tests then compare the panel's rows, the requests gathered in `asked`, and what became of the
 * board or was ordered. Answers are pushed before the question that uses them.
 */
import assert from 'node:assert/strict';
import { test, type TestContext } from 'node:test';
import { gate } from '../support/gate.ts';
import { languageModels } from '../support/languageModels.ts';
import { openBoard, readFilm, until } from '../support/openBoard.ts';
import { startProviders } from '../support/providers.ts';
import { strictModels } from '../support/strictModels.ts';

/** A board with the assistant's panel open, and services that say and make what the test scripts. */
async function openPanel(t: TestContext) {
  const [models, ears, providers] = await Promise.all([strictModels(t), languageModels(t), startProviders(t)]);
  // The conversation's model and the speech service come after the spread, so they win over
  // entries of the same name from `providers`.
  const services = { ...providers.services, anthropic: models.services.anthropic, openai: ears.services.openai };
  const board = await openBoard(t, undefined, { services, pace: 0 });
  const { app } = board;
  const { page } = app;
  await app.api('saveApiKey', 'claude-key');
  await app.api('saveProviderKey', 'atlas', 'a-key');
  await page.locator('[data-click=openAgent]').click();
  // Runs of white space shrink to one space, so the template's indentation doesn't matter to
  // comparisons. The order is that of the conversation, so `at(-1)` is the newest row.
  const rows = (): Promise<string[]> => page.$$eval('.agent-msg', (all) => all.map(({ textContent }) => textContent.replace(/\s+/g, ' ').trim()));
  return {
    ...board,
    ...models,
    ears,
    providers,
    page,
    rows,
    // A part of any row is enough, old rows included. Words that were said before satisfy this at
    // once, so an answer that repeats needs another sign, as the second 'Done.' below does by way
    // of the card.
    says: (words: string) => until(`the panel says: ${words}`, async () => (await rows()).some((row) => row.includes(words))),
    async ask(text: string): Promise<void> {
      // The field is read-only during a turn. Waiting for one that isn't makes a question wait for
      // the end of the turn before it.
      await page.locator('#agent-input:not(:read-only)').fill(text);
      await page.keyboard.press('Enter');
    },
  };
}

const call = (name: string, input: object) => ({ type: 'tool_use', name, input });

test('a film that is made by asking stands on the shelf at once', async (t) => {
  const { app, page, script, ask } = await openPanel(t);
  await app.go('projects');
  await page.locator('[data-click=openAgent]').click();
  await until('it says in which film it works', () => page.$eval('#agent-film', ({ textContent }) => textContent === 'Film: The Lower Line'));
  script.push({ blocks: [call('create_project', { name: 'Night Ferry' })] }, { text: 'There it is.' });
  await ask('Make a film called Night Ferry');
  // Nothing loads the page again between the question and this look, so the shelf has to take up
  // the new film by itself.
  await until('it is on the shelf', () => page.$$eval('.film h3', (names) => names.some(({ textContent }) => textContent === 'Night Ferry')));
});

test('a question is answered, a wish is seen on the cards at once, and typing goes on meanwhile', async (t) => {
  const { app, page, script, asked, ask, says, rows, describe, shown, folder, refusals } = await openPanel(t);
  script.push({ blocks: [call('project_status', {})] }, { text: 'Five shots have <b>no</b> still.' });
  await ask('How many shots have no still?');
  // `textContent` holds the tags only if the panel shows them as text. Had they become markup, the
  // row would read 'have no still'.
  await says('Five shots have <b>no</b> still.');

  const [first, second] = [await shown(0), await shown(1)];
  const typed = gate();
  // The tool runs at once, but the closing words wait for the gate. The turn is thus still open
  // while the card is checked and the second shot is described.
  script.push({ blocks: [call('set_shot_title', { code: first.code, prompt: 'Colder' })] }, { text: 'Done.', until: typed.opened });
  await ask('Make the first shot colder');
  await until('the card shows it', () => page.$eval(`[data-sid="${first.id}"]`, ({ textContent }) => textContent.includes('Colder')));
  assert.equal(await page.$eval('#agent-input', (field) => (field as HTMLTextAreaElement).readOnly), true);
  await describe(1, 'typed meanwhile');
  typed.open();
  await says('Done.');
  // The tool wrote the title of one shot and the hand the description of another during the same
  // turn. Both in one reading of the file show that neither save has overwritten the other.
  await until('both are on disk', async () => {
    const [one, two] = (await readFilm(folder)).acts[0]!.layers[0]!.shots;
    return one!.title === 'Colder' && two!.id === second.id && two!.desc === 'typed meanwhile';
  });

  // Another page, in the middle of a turn: the conversation is there, and the turn can be stopped.
  script.push({ text: 'Never heard', until: gate().opened });
  await ask('Think for long');
  await until('it thinks', async () => (await rows()).includes('🤔 thinking …'));
  await app.go('settings');
  await page.locator('[data-click=openAgent]').click();
  await says('🤔 thinking …');
  assert.ok((await rows()).includes('Make the first shot colder'));
  await page.locator('.agent-stop').click();
  await says('⏹ Gestoppt.');

  // The board comes before the assistant writes, and shows it all the same.
  const shownBoard = gate();
  // The count is taken before asking. Once it has grown, the request is with the model, and the
  // change of page surely falls into the middle of the turn.
  const before = asked.length;
  script.push({ text: 'At once.', blocks: [call('set_shot_title', { code: first.code, prompt: 'Warmer' })], until: shownBoard.opened }, { text: 'Done.' });
  await ask('Warmer again');
  await until('it was asked', () => asked.length > before);
  await app.go('storyboard');
  await page.waitForSelector('.card');
  // Opened only after the cards stand there with the old title, so the new one must reach a board
  // that is already drawn.
  shownBoard.open();
  await until('the card shows it', () => page.$$eval(`[data-sid="${first.id}"]`, (cards) => cards.some(({ textContent }) => textContent.includes('Warmer'))));
  assert.deepEqual(refusals, []);
});

test('a card is confirmed once, skipped, or clicked too late, and nothing else is spent', async (t) => {
  const { app, page, script, asked, ask, describe, says, rows, shown, providers, refusals } = await openPanel(t);
  const ids = await Promise.all([0, 1].map(async (index) => (await shown(index)).id));
  const making = { blocks: [call('generate_images', { shots: ids, ignorePreflight: true })] };
  // Decided cards stay in the conversation and are left out here. Otherwise a later step could
  // find the buttons of an earlier card.
  const card = (button: string) => `.agent-confirm:not(.decided) ${button}`;
  // The newest request carries the whole exchange, with the result of the last tool. It is worth
  // reading only after the model's next words, which prove that this request was made.
  const answered = (): string => JSON.stringify(asked.at(-1)!.body.messages);

  script.push(making, { text: 'Both are there.' });
  await ask('Make the first two stills');
  await page.waitForSelector(card('.accent'));
  assert.match((await rows()).at(-1)!, /^The agent wants to generate 2 images: shots S01, S02\. This costs money at your provider\./);
  assert.equal(providers.orders.length, 0);
  // Two clicks on one card must count as one consent: the two shots give 2 orders, not 4.
  await page.locator(card('.accent')).click({ count: 2 });
  await says('Both are there.');
  assert.equal(providers.orders.length, 2);
  await until('the board has them', async () => Boolean((await shown(0)).src && (await shown(1)).src));

  // A page that comes while a card waits shows it.
  script.push(making, { text: 'As you wish.' });
  await ask('Again');
  await page.waitForSelector(card('.danger'));
  await app.go('storyboard');
  await page.locator('[data-click=openAgent]').click();
  await page.waitForSelector('.agent-confirm:focus');
  // The card itself has the focus, so two steps of Tab reach the button that refuses, as 'user
  // declined' below confirms.
  for (const key of ['Tab', 'Tab', 'Enter'] as const) await page.keyboard.press(key);
  await says('As you wish.');
  assert.match(answered(), /user declined/);

  // One entry is enough here: the turn is stopped at the card, so no closing words are called for.
  script.push(making);
  await ask('And again');
  await page.waitForSelector(card('.accent'));
  // Stopped and confirmed in one moment: the panel can't know yet that it is too late.
  await page.evaluate((button) => {
    document.querySelector<HTMLElement>('.agent-stop')!.click();
    document.querySelector<HTMLElement>(button)!.click();
  }, card('.accent'));
  await says('⏹ Gestoppt.');
  await says('⏹ Abgebrochen — nichts generiert.');
  assert.equal((await rows()).some((row) => row.startsWith('✅ Confirmed')), false);
  // Still the 2 orders from the first card: neither the declined one nor the stopped one has added
  // any.
  assert.equal(providers.orders.length, 2);

  // Whoever stops hears what was paid for by then.
  const { id } = await shown(2);
  script.push({ blocks: [call('generate_images', { shots: [id], ignorePreflight: true })] }, { text: 'a long answer', until: gate().opened });
  const heard = asked.length;
  await ask('The third');
  await page.waitForSelector(card('.accent'));
  await page.locator(card('.accent')).click();
  // One request brings the question and the second brings the tool's result, so at two more the
  // picture has been made. The held answer then keeps the turn open for the stop.
  await until('it is made', () => asked.length === heard + 2);
  await page.locator('.agent-stop').click();
  await says('Gestoppt. Bis dahin erzeugt: 1.');

  // Stopped while the board is still being saved for the turn, which then never begins.
  const before = asked.length;
  // Leaves a fresh change on the board, so that sending has something to save before the turn can
  // begin.
  await describe(0, 'A quay.');
  await page.locator('#agent-input:not(:read-only)').fill('Once more');
  await page.evaluate(async () => {
    const stopped = document.querySelectorAll('.agent-msg').length;
    document.querySelector<HTMLElement>('.agent-send')!.click();
    // Waiting on resolved promises gives way to microtasks only. No reply from outside can be
    // handled before the stop is clicked. It also requires the new row to appear without a timer
    // or an event, or the loop would never end.
    while (document.querySelectorAll('.agent-msg').length === stopped) await Promise.resolve();
    document.querySelector<HTMLElement>('.agent-stop')!.click();
  });
  await until('the field is free', () => page.$eval('#agent-input', (field) => !(field as HTMLTextAreaElement).readOnly));
  assert.match((await rows()).at(-1)!, /Gestoppt/);
  assert.equal(asked.length, before);
  assert.deepEqual(refusals, []);
});

test('keys and pasted words stay in the conversation, and a message waits for its picture', async (t) => {
  const { page, script, asked, says } = await openPanel(t);
  await page.locator('#agent-log').click();
  await page.keyboard.down('Control');
  await page.keyboard.press('a');
  await page.keyboard.up('Control');
  // The selection begins with the greeting and no card is ticked: Ctrl+A has gone to the
  // conversation, not to the board.
  assert.match(await page.evaluate(() => String(getSelection())), /^Hi! I am the ZEMRO agent/);
  assert.equal((await page.$$('.card-pick:checked')).length, 0);

  script.push({ text: 'I see.' });
  await page.type('#agent-input', 'Look');
  const isLeftToBrowser = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(2400, 600);
    canvas.getContext('2d')!.fillRect(0, 0, 9, 9);
    const picture = new File([await canvas.convertToBlob()], 'a.png', { type: 'image/png' });
    const paste = (words: Record<string, string>): boolean => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(picture);
      for (const [type, text] of Object.entries(words)) clipboardData.setData(type, text);
      // `dispatchEvent` returns false when a handler has called `preventDefault`. So true means
      // that the paste is left to the browser, and false that the panel has taken it.
      return document.getElementById('agent-input')!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    };
    // The first paste is like a copied table cell, with words beside its picture, and counts as
    // text. The second has a picture and markup but no plain text, so the picture is taken.
    const answers = [paste({ 'text/plain': 'A1', 'text/html': '<td>A1</td>' }), paste({ 'text/html': '<img>' })];
    // Enter follows in the same run of script, before the work on the pasted picture can have
    // finished. The message must hold back until the picture is ready.
    document.getElementById('agent-input')!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
    return answers;
  });
  assert.deepEqual(isLeftToBrowser, [true, false]);
  await says('I see.');
  // Cutting at the marker gives one piece more than there are pictures. Exactly 1 is sent, from
  // the second paste.
  assert.equal(JSON.stringify(asked[0]!.body.messages).split('"type":"image"').length - 1, 1);
});

test('pictures and spoken words go along with a message, and none of it is sent before its user says so', async (t) => {
  const { app, page, script, asked, says, ears, refusals } = await openPanel(t);
  await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(2400, 600);
    canvas.getContext('2d')!.fillRect(0, 0, 9, 9);
    const picture = await canvas.convertToBlob();
    const dropped = new DataTransfer();
    dropped.items.add(new File(['words'], 'notes.txt', { type: 'text/plain' }));
    dropped.items.add(new File(['no picture'], 'broken.png', { type: 'image/png' }));
    // With these 21 there are 23 files. The text and the broken picture take none of the 20
    // places, and one good picture is too many.
    for (let number = 0; number < 21; number += 1) dropped.items.add(new File([picture], `${number}.png`, { type: picture.type }));
    document.getElementById('agent-input')!.dispatchEvent(new DragEvent('drop', { dataTransfer: dropped, bubbles: true, cancelable: true }));
  });
  await until('the pictures wait', async () => (await page.$$('#agent-atts img')).length === 20);
  await app.tells(/Max\. 20 Referenzbilder pro Nachricht\./);
  await page.locator('#agent-atts li:nth-child(2) button').click();
  // Removing the second of '0.png', '1.png', '2.png' leaves '0.png' before '2.png'. The size is
  // halved from 2400x600 to 1200x300, which keeps the proportions.
  const names = await page.$$eval('#agent-atts img', (all) => all.map(({ alt, naturalWidth, naturalHeight }) => `${alt} ${naturalWidth}x${naturalHeight}`));
  assert.deepEqual([names.length, ...names.slice(0, 2)], [19, '0.png 1200x300', '2.png 1200x300']);

  // A microphone that hums, once the page may listen.
  await page.evaluate(() => {
    const { start } = MediaRecorder.prototype;
    MediaRecorder.prototype.start = function () {
      this.addEventListener('dataavailable', ({ data }) => data.size && Object.assign(window, { hasSound: true }));
      // Asking for data every 50 ms makes sound arrive during the recording, so the test can wait
      // for `hasSound` before it ends it.
      start.call(this, 50);
    };
    const leave = new Promise<void>((resolve) => Object.assign(window, { giveLeave: resolve }));
    // Stands in for the system's question. Each call waits for the same promise, then yields a
    // humming stream and adds its track to `heard`, where the test can see whether it was let go.
    navigator.mediaDevices.getUserMedia = async () => {
      await leave;
      const sound = new AudioContext();
      const tone = sound.createOscillator();
      const { stream } = tone.connect(sound.createMediaStreamDestination()) as MediaStreamAudioDestinationNode;
      tone.start();
      Object.assign(window, { heard: [...((window as { heard?: object[] }).heard ?? []), stream.getTracks()[0]] });
      return stream;
    };
  });
  await app.api('saveOpenaiKey', 'gpt-key');
  ears.reply(/(?:)/, { text: ' like these ' });
  await page.type('#agent-input', 'Make Anna look  ');
  const microphone = page.locator('#agent-mic');
  // Given up before the system has let the page listen, then used.
  await microphone.click();
  await microphone.click();
  await microphone.click();
  await page.evaluate(() => (window as unknown as { giveLeave(): void }).giveLeave());
  await page.waitForSelector('#agent-mic.recording');
  await page.waitForFunction(() => 'hasSound' in window);
  await microphone.click();
  // The field ended in two spaces and the spoken words came with spaces around them; what remains
  // is a single space at the join.
  await until('the words are in the field', () => page.$eval('#agent-input', (field) => (field as HTMLTextAreaElement).value === 'Make Anna look like these'));
  // Two tracks, both ended: the abandoned request must also release the microphone that it got too
  // late.
  assert.deepEqual(await page.evaluate(() => (window as unknown as { heard: MediaStreamTrack[] }).heard.map(({ readyState }) => readyState)), ['ended', 'ended']);
  assert.equal(asked.length, 0);

  script.push({ text: 'I see.' });
  await page.locator('.agent-send').click();
  await says('I see.');
  const sent = JSON.stringify(asked[0]!.body.messages);
  // The same 19 pictures are in the request and in the user's row, and none is left waiting beside
  // the field.
  assert.deepEqual([sent.split('"type":"image"').length - 1, (await page.$$('.agent-user img')).length, (await page.$$('#agent-atts img')).length], [19, 19, 0]);
  assert.match(sent, /Make Anna look like these/);
  assert.deepEqual(refusals, []);
});
