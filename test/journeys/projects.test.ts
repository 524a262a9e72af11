/*
 * Works the projects page and its account dialogs in a real window, and compares what is shown
 * with the film files on disk. Each test starts an app of its own with a signed-in user and throws
 * it away at the end. Within a test the steps build on each other: films made, linked or renamed
 * early are sorted, searched, locked and moved later, so their order matters. Names with markup in
 * them run through both tests, to show that they appear as plain text.
 */
import assert from 'node:assert/strict';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { isDeepStrictEqual } from 'node:util';
import { answer } from '../support/answer.ts';
import { bigFilm } from '../support/bigFilm.ts';
import { until } from '../support/openBoard.ts';
import { startApp } from '../support/startApp.ts';

/**
 * Just the fields these tests compare; the file itself may hold more.
 */
type Film = { name: string; subtitle: string; color: string; acts: { layers: { shots: object[] }[] }[] };

const readFilm = (folder: string): Film => JSON.parse(readFileSync(join(folder, 'zolt-project.json'), 'utf8')) as Film;

/**
 * Shots lie two levels down, in the layers of each act, so both levels are flattened before
 * counting.
 */
const shotsOf = ({ acts }: Film): number => acts.flatMap(({ layers }) => layers).flatMap(({ shots }) => shots).length;

/**
 * Puts a film on disk behind the app's back, which then has to be linked or scanned for. Returns
 * the folder, so that it can be handed on directly.
 */
function writeFilm(folder: string, name: string, shots: number): string {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'zolt-project.json'), JSON.stringify(bigFilm({ shots, name })));
  return folder;
}

/** The projects page as its user sees and works it. */
async function openShelf(t: TestContext) {
  const app = await startApp({ user: true });
  t.after(() => app.dispose());
  const { page } = app;
  return {
    app,
    page,
    // The locator waits until the control can be clicked, so callers need no wait of their own
    // after a dialog opens.
    click: (control: string) => page.locator(control).click(),
    /** Clicks a control on the card of one film. */
    clickOn: (title: string, control: string) =>
      page.locator(`::-p-xpath(//li[.//h3[text()="${title}"]]//button[@data-click="${control}"])`).click(),
    fill: (field: string, text: string) => page.locator(field).fill(text),
    says: app.tells,
    /** Waits until these films are on the shelf, in this order. */
    shows: (...titles: string[]) =>
      until(`the shelf shows ${titles.join(', ')}`, async () => isDeepStrictEqual(await page.$$eval('.film h3', (names) => names.map(({ textContent }) => textContent)), titles)),
    // The path alone is not enough: the page counts as reached when its api is there too, because
    // tests call it next.
    arrives: (name: string) => page.waitForFunction((path) => location.pathname === path && 'api' in window, {}, `/${name}.html`),
  };
}

test('films come onto the shelf, are found, renamed, opened and taken off it', async (t) => {
  const { app, page, click, clickOn, fill, says, shows, arrives } = await openShelf(t);
  const home = dirname(app.documents);
  const disk = join(home, 'disk');
  const films = join(app.documents, 'ZEMRO');

  // An empty shelf invites to a first film.
  await page.locator('.sample').wait();
  await click('[data-click=openNewProjectModal]');
  await page.locator('#project-name:focus').wait();
  // Sent with an empty name, which must be refused while the dialog stays open for the fields
  // below.
  await page.keyboard.press('Enter');
  await says('PROJECT NAME REQUIRED');
  // The blanks around the name must be cut off, as both the folder and the saved name are compared
  // without them.
  await fill('#project-name', ' The Last Harbour ');
  await fill('#project-subtitle', 'A crossing');
  await page.select('#project-template', 'short-film.json');
  // Enter is pressed in the name field again, since choosing the template came last.
  await page.focus('#project-name');
  await page.keyboard.press('Enter');
  await shows('The Last Harbour');
  const harbour = readFilm(join(films, 'The Last Harbour'));
  assert.deepEqual(
    [harbour.name, harbour.subtitle, harbour.color, shotsOf(harbour)],
    ['The Last Harbour', 'A crossing', '#00F8FF', 12],
  );

  await click('[data-click=openNewProjectModal]');
  await click('.modal [data-click=loadSampleProject]');
  await answer(page, true);
  await says(`✓ Sample installed at ${join(films, 'Sample Project')}`);
  await page.keyboard.press('Escape');

  const kite = writeFilm(join(disk, 'films', 'kite'), 'Kite', 3);
  // Two clicks take two answers, in this order: null is a cancelled dialog and links nothing, the
  // second gives the folder.
  app.dialogs.answers.push(null, kite);
  await click('[data-click=pickAndLink]');
  await click('[data-click=pickAndLink]');
  await says('✓ FOLDER LINKED');

  // The tags belong to the title. Lookups by text find the card only if the page shows them
  // literally instead of as bold type.
  writeFilm(join(disk, 'old', 'neon'), 'Neon <b>Rain</b>', 40);
  await click('[data-click=openScanModal]');
  await page.locator('.chip').wait();
  // Switches off each root except the home folder. The handles are fetched once, before the first
  // click.
  for (const chip of await page.$$(`.chip:not([data-root="${home}"])`)) await chip.click();
  await click('#scan-start');
  // Four lie under the home folder: the new film and the sample in the documents, Kite and the
  // neon film on the disk.
  await page.waitForFunction(() => document.getElementById('scan-title')?.textContent?.startsWith('Found 4 projects in '));
  await click('::-p-xpath(//li[.//h4[text()="Neon <b>Rain</b>"]]//button)');
  await says('✓ LINKED — 40 SHOTS');

  await page.select('#sort', 'name');
  await shows('Kite', 'Neon <b>Rain</b>', 'SAMPLE: SHORT FILM', 'The Last Harbour');
  // Most shots come first: 40, then 12, then the sample, then Kite with 3.
  await page.select('#sort', 'shots');
  await shows('Neon <b>Rain</b>', 'The Last Harbour', 'SAMPLE: SHORT FILM', 'Kite');
  // The word is in no title. It matches Kite's folder, disk/films/kite, with blanks trimmed and
  // case ignored.
  await fill('#search', ' FILMS ');
  await shows('Kite');
  // The search must survive loading the page anew.
  await app.go('projects');
  await shows('Kite');

  await clickOn('Kite', 'openEditProjectModal');
  await fill('#project-name', 'Kites');
  await click('.swatch[aria-label=purple]');
  await click('.modal-foot .accent');
  await shows('Kites');
  assert.deepEqual([readFilm(kite).name, readFilm(kite).color], ['Kites', '#7B61FF']);
  // Three clicks select the whole search text, so one Backspace empties it and all films show
  // again.
  await page.locator('#search').click({ count: 3 });
  await page.keyboard.press('Backspace');

  // First declined, then agreed to. That the second round still finds the card proves that
  // declining changed nothing.
  for (const isSure of [false, true]) {
    await clickOn('Neon <b>Rain</b>', 'unlinkProject');
    assert.match(await answer(page, isSure), /^Unlink "Neon <b>Rain<\/b>"\?/);
  }
  await says('✓ UNLINKED');
  // The order by shots is still in force from above.
  await shows('The Last Harbour', 'SAMPLE: SHORT FILM', 'Kites');
  // Unlinking takes the film off the shelf and leaves its folder alone.
  assert.ok(existsSync(join(disk, 'old', 'neon', 'zolt-project.json')));

  await clickOn('The Last Harbour', 'openProject');
  await arrives('storyboard');
  await app.go('projects');

  // Somebody else is at work on the next one.
  const lock = join(kite, '.zemro-lock');
  // A lock with a fresh time from another machine, as a colleague's studio would leave it.
  writeFileSync(lock, JSON.stringify({ pid: 7, host: 'studio-2', ts: new Date().toISOString() }));
  await clickOn('Kites', 'openProject');
  assert.match(await answer(page, false), /Project is already open .*PID 7 on studio-2/);
  // A double click on the title opens the film too. This time the question is answered with yes,
  // and the lock must pass to this app.
  await page.locator('::-p-xpath(//h3[text()="Kites"])').click({ count: 2 });
  await answer(page, true);
  await arrives('storyboard');
  assert.notEqual((JSON.parse(readFileSync(lock, 'utf8')) as { pid: number }).pid, 7);

  await app.go('projects');
  // With its folder moved, the film opened last can no longer be resumed. The button must fall
  // back to the one opened before it, The Last Harbour.
  renameSync(kite, `${kite} (away)`);
  await app.go('projects');
  await page.locator('.missing ::-p-text(UNAVAILABLE)').wait();
  await click('#resume');
  await arrives('storyboard');
  assert.equal((await app.api('getSession'))?.projectFolder, join(films, 'The Last Harbour'));
});

test('an administrator manages the accounts', async (t) => {
  const { app, page, click, fill, says, arrives } = await openShelf(t);
  // Each row is read as one line with its button labels included, so the comparison also covers
  // which actions a row offers.
  const accounts = () => page.$$eval('#user-list li', (rows) => rows.map((row) => row.innerText.replace(/\s+/g, ' ').trim()));
  const save = () => click('.modal-foot .accent');

  await click('#admin');
  await page.locator('#user-list li').wait();
  // The owner's row has no ✕: this account cannot be deleted here.
  assert.deepEqual(await accounts(), ['Owner — no email — ADMIN EMAIL PW']);

  await click('[data-click=openCreateUser]');
  await save();
  await says('ERROR: ');
  await fill('#account-name', ' <i>Jo</i> ');
  await fill('#account-password', ' golden hour');
  await fill('#account-email', 'jo@example.com');
  await save();
  await says('USER CREATED');
  assert.deepEqual(await accounts(), ['Owner — no email — ADMIN EMAIL PW', '<i>Jo</i> jo@example.com USER EMAIL PW ✕']);

  await click('#user-list li:nth-child(2) [data-click=editEmail]');
  assert.equal(await page.$eval('#modal-ttl', (title) => title.textContent), 'EMAIL — <i>Jo</i>');
  // An empty address is allowed and removes the old one, while an empty password is refused
  // further down.
  await fill('#account-email', '');
  await save();
  await says('EMAIL SAVED');
  assert.match((await accounts())[1]!, /— no email —/);

  await click('#user-list li:nth-child(2) [data-click=changePw]');
  await save();
  await says('PASSWORD MISSING');
  await fill('#account-password', 'blue hour');
  await save();
  await says('PASSWORD CHANGED');

  await click('[data-click=doLogout]');
  await arrives('login');
  // Signing in with the changed password proves that it was stored.
  assert.equal((await app.api('login', '<i>Jo</i>', 'blue hour')).ok, true);
  await app.go('projects');
  await page.waitForFunction(() => document.getElementById('user')?.textContent === '⬡ <I>JO</I>');
  // The button is still in the page for an ordinary user, but hidden.
  assert.ok(await page.$('#admin[hidden]'));

  await app.api('login', 'Owner', 'long enough');
  await app.go('projects');
  await click('#admin');
  // No row needs to be named: the owner has no such button, so this one is Jo's.
  await click('[data-click=deleteUser]');
  assert.match(await answer(page, true), /^Delete user "<i>Jo<\/i>"\?/);
  await says('USER DELETED');
  assert.deepEqual(await accounts(), ['Owner — no email — ADMIN EMAIL PW']);
});
