/*
 * Runs the project file functions against real folders: saving and loading, recovery, thinning and
 * restoring of backups, and the lock between running copies. Each test starts with a fresh
 * `folder`, a shared variable that the helpers read when they are called, so a test can point them
 * elsewhere halfway. Results are checked twice, by the answers returned and by what then lies on
 * the disk. Damage, outside edits and other running copies are imitated by writing files directly,
 * past the functions under test.
 */
import assert from 'node:assert/strict';
import {
  existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, statSync, utimesSync, writeFileSync,
} from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { after, beforeEach, mock, test } from 'node:test';
import { bigFilm } from '../../../test/support/bigFilm.ts';
import type { Project, Shot } from '../records.ts';
import { outdatedBackups } from './backups.ts';
import {
  acquireLock, changeProject, checkLock, getDisplayInfo, listBackups, loadProject, openFilm, releaseLock, restoreBackup,
  saveProject, takeRecovery,
} from './index.ts';

const root = mkdtempSync(join(tmpdir(), 'zemro-project-'));
after(() => rmSync(root, { recursive: true, force: true }));
// Recovery and shrinking films are told on the console.
mock.method(console, 'warn', () => undefined);

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(root, 'film-'));
});

const file = (): string => join(folder, 'zolt-project.json');
/**
 * Reads the file directly, so that nothing the functions keep in memory can hide what was really
 * written.
 */
const onDisk = (): Project => JSON.parse(readFileSync(file(), 'utf8')) as Project;
const names = (): string[] => readdirSync(folder).sort();
/**
 * The backup folder is made only with the first backup, so a missing one counts as empty.
 */
const backups = (): string[] => {
  const directory = join(folder, '.zemro-backups');
  return existsSync(directory) ? readdirSync(directory) : [];
};
const film = (name: string, shots = 2): Project => bigFilm({ shots, name });

/** A backup as an earlier day left it; a copied one has another time than its name says. */
function putBackup(stamp: string, content: unknown, time = stamp, directory = '.zemro-backups'): string {
  mkdirSync(join(folder, directory), { recursive: true });
  // The hour is fixed: `2024-01-05` becomes the stamp 2024-01-05T10:00:00.000Z. Content given as
  // text is written unchanged, which allows broken JSON.
  const name = `zolt-project-${stamp}T10-00-00-000Z.json`;
  const path = join(folder, directory, name);
  writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content));
  // Name and file time can be set apart, to show which of them decides the order.
  utimesSync(path, new Date(time), new Date(time));
  return name;
}

const putLock = (lock: object): void => writeFileSync(join(folder, '.zemro-lock'), JSON.stringify(lock));
/**
 * Neither pid nor host is meant to match this process, so the lock reads as that of another copy;
 * `ageMs` moves its time back.
 */
const foreignLock = (ageMs = 0): object => ({
  pid: 7,
  host: 'studio-2',
  ts: new Date(Date.now() - ageMs).toISOString(),
});

test('what is saved is what is loaded, without runtime values', async () => {
  const saved = film('Lower Line', 30);
  const shot: Shot & { _thumb?: string } = saved.acts[0]!.layers[0]!.shots[0]!;
  shot._thumb = 'blob:1';
  const answer = await saveProject(folder, { ...saved, _folder: folder });
  assert.ok(!readFileSync(file(), 'utf8').includes('"_'));
  // Also fixes the form of the file: an indent of two spaces and no newline at the end.
  assert.equal(readFileSync(file(), 'utf8'), JSON.stringify(onDisk(), null, 2));
  delete shot._thumb;
  // The revision belongs to the reading, not to the film. It is taken out for the comparison and
  // must equal the one the save answered with.
  const { _rev, ...loaded } = await loadProject(folder);
  assert.deepEqual(loaded, saved);
  assert.deepEqual(answer, { ok: true, _rev });
});

test('an empty folder is a new film named after it, and nothing is written', async () => {
  // The first reading must leave nothing behind that changes the second.
  for (let time = 0; time < 2; time++) {
    const { name, acts, _rev } = await loadProject(folder);
    assert.deepEqual({ name, acts, _rev }, { name: basename(folder), acts: [], _rev: '' });
  }
  assert.deepEqual(names(), []);
  // Grey marks a folder without a film; a file that cannot be read would give the red error card.
  assert.deepEqual(await getDisplayInfo(folder), { name: basename(folder), subtitle: '', color: '#666666' });
});

test('a folder that vanished is no new film, and a save does not bring it back', async () => {
  await saveProject(folder, film('A'));
  const { _rev } = await loadProject(folder);
  await acquireLock(folder);
  rmSync(folder, { recursive: true });
  await assert.rejects(loadProject(folder), { message: `Project folder is not reachable: ${folder}` });
  await assert.rejects(saveProject(folder, film('B'), _rev), { message: `Project folder is not reachable: ${folder}` });
  assert.ok(!existsSync(folder));
  // An unmounted drive leaves its empty mount point.
  mkdirSync(folder);
  await assert.rejects(loadProject(folder), /not reachable/);
  // Loading will not take the empty folder for a new film, but a save brings the whole film along
  // and may write it there.
  await saveProject(folder, film('B'), _rev);
  assert.equal((await loadProject(folder)).name, 'B');
});

test('an unchanged save writes nothing', async () => {
  await saveProject(folder, film('A'));
  utimesSync(file(), 1000, 1000);
  const loaded = await loadProject(folder);
  assert.deepEqual(await saveProject(folder, loaded), { ok: true, _rev: loaded._rev });
  // No backup folder has appeared either, since nothing was replaced.
  assert.deepEqual(names(), ['zolt-project.json']);
  // `utimesSync` takes seconds and `mtimeMs` gives milliseconds, so 1000 has become 1_000_000. Any
  // rewrite would have set the current time.
  assert.equal(statSync(file()).mtimeMs, 1_000_000);
  writeFileSync(file(), JSON.stringify(film('outside')));
  // The save that had nothing to do a moment ago is refused now that the file holds other content.
  await assert.rejects(saveProject(folder, loaded), /^Error: Project changed outside this window/);
  assert.equal(onDisk().name, 'outside');
});

test('what a save cut short left behind is removed, but not what may still be written', async () => {
  const young = join(folder, 'zolt-project.json.young.tmp');
  const old = join(folder, 'zolt-project.json.old.tmp');
  const talk = join(folder, 'agent-session.json.old.tmp');
  const backup = join(folder, '.zemro-backups', 'zolt-project-2024-01-01T10-00-00-000Z.json.tmp');
  mkdirSync(dirname(backup));
  for (const path of [young, old, talk, backup]) writeFileSync(path, '{');
  // Age alone decides: these three are dated back to 1970 and go, while the young one keeps its
  // fresh time and stays.
  for (const path of [old, talk, backup]) utimesSync(path, 1000, 1000);
  await saveProject(folder, film('A'));
  assert.deepEqual(names(), ['.zemro-backups', 'zolt-project.json', basename(young)]);
  assert.deepEqual(backups(), []);
});

test('a save on top of an older reading is stale and writes nothing', async () => {
  await saveProject(folder, film('A'));
  const page = await loadProject(folder);
  // This write falls between the reading of the page and its save, which makes the revision of the
  // page an old one.
  await changeProject(folder, (project) => {
    project.name = 'from the main side';
  });
  page.subtitle = 'from the page';
  const answer = await saveProject(folder, page, page._rev);
  assert.ok(!answer.ok && answer.stale);
  assert.equal(onDisk().name, 'from the main side');

  const fresh = await loadProject(folder);
  fresh.subtitle = 'from the page';
  const saved = await saveProject(folder, fresh, fresh._rev);
  fresh.subtitle = 'again';
  // The revision that a save returns serves for the next save, without loading again.
  assert.ok(saved.ok && (await saveProject(folder, fresh, saved._rev)).ok);
  assert.equal(onDisk().subtitle, 'again');
});

test('changes of one film run in turn; a refused or failed one leaves it as it was', async () => {
  await saveProject(folder, film('A'));
  const add = (by: number) => changeProject(folder, (project) => void (project.budget.total += by));
  const before = onDisk().budget.total;
  // Both forms count as a refusal, with `ok: false` or with nothing but an error, and both come
  // back to the caller unchanged.
  const refusals = [{ ok: false, error: 'No such shot' }, { error: 'No such shot' }];
  const refused = refusals.map((refusal) =>
    changeProject(folder, (project) => {
      project.name = 'refused';
      return refusal;
    }),
  );
  // The added slash spells the same folder differently; it is still the same film.
  const failed = changeProject(`${folder}/`, (project) => {
    project.name = 'failed';
    throw new Error('broken');
  });
  // An async change is refused with a TypeError: the edit has to be complete when the function
  // returns.
  const waiting = changeProject(folder, async () => undefined);
  // Nine additions start without waiting for each other. If two of them worked on the same
  // reading, the total would end below `before + 9`.
  const added = Array.from({ length: 9 }, () => add(1));
  await Promise.all([...added, assert.rejects(failed, /broken/), assert.rejects(waiting, TypeError)]);
  assert.deepEqual(await Promise.all(refused), refusals);
  assert.equal(onDisk().budget.total, before + 9);
  assert.equal(onDisk().name, 'A');
});

test('what is no project never replaces a film', async () => {
  await saveProject(folder, film('A'));
  for (const data of [null, [], { acts: {} }, { acts: [null] }]) {
    await assert.rejects(saveProject(folder, data as object));
  }
  assert.equal(onDisk().name, 'A');
});

test('a damaged or lost file gives way to the newest backup that opens', async () => {
  // Each row pairs the content of the file with the error expected when no backup helps. Undefined
  // stands for a lost file; that row skips the first part, so its pattern is not used.
  const damages: [content: string | undefined, error: RegExp][] = [
    ['{"acts": [', /^Error: Project file is corrupted and no valid backup was found \(/],
    ['null', /^Error: Project file is not a valid project object and no valid backup was found\.$/],
    ['{"acts": {}}', /^Error: The project is damaged/],
    [undefined, /./],
  ];
  for (const [content, error] of damages) {
    folder = mkdtempSync(join(root, 'film-'));
    if (content !== undefined) {
      writeFileSync(file(), content);
      // Neither of these two backups opens: one has an act that is no record, the other has format
      // 5 where this build reads 4. The error must still be the one about the file itself.
      putBackup('2024-01-09', '{"acts": [null]}');
      putBackup('2024-01-08', { schemaVersion: 5 });
      await assert.rejects(loadProject(folder), error);
      assert.deepEqual(names(), ['.zemro-backups', 'zolt-project.json'], 'nothing usable, nothing touched');
      assert.equal(readFileSync(file(), 'utf8'), content);
    }
    // By their names the usable backups rank 2024-01-05, then 2024-01-01, with 2099 last because
    // it lies in the future. The file times say otherwise: they would put `older` before `newest`.
    putBackup('2024-01-01', film('older'), '2024-01-09');
    putBackup('2099-01-01', film('from while the clock was ahead'));
    putBackup('2024-01-05', film('newest'), '2023-01-01', '.planquet-backups');

    // While another running copy has the folder, the film opens but the disk is left alone.
    putLock(foreignLock());
    assert.equal((await loadProject(folder)).name, 'newest');
    assert.equal(await takeRecovery(folder), '2024-01-05T10:00:00.000Z');
    assert.equal(names().filter((name) => name.includes('corrupt')).length, 0);
    rmSync(join(folder, '.zemro-lock'));

    // With the lock gone, the same reading also repairs the disk: the backup becomes the project
    // file and the damaged one is put aside.
    const loaded = await loadProject(folder);
    assert.equal(await takeRecovery(folder), undefined, 'told once');
    assert.equal(onDisk().name, 'newest');
    const aside = names().find((name) => name.startsWith('zolt-project.json.corrupt-'));
    // A lost file leaves nothing to put aside; then both sides are undefined and the comparison
    // still holds.
    assert.equal(aside && readFileSync(join(folder, aside), 'utf8'), content);
    assert.ok((await saveProject(folder, { ...loaded, name: 'on' }, loaded._rev)).ok);
  }
});

test('a recovery is told at the next opening, also by another running copy', async () => {
  writeFileSync(file(), '{');
  putBackup('2024-01-05', film('A'));
  // Here a change comes upon the damage, not an opening. The film is recovered, and the notice
  // waits until somebody takes it.
  await changeProject(folder, () => undefined);
  // Nothing is remembered of a folder under a new name.
  renameSync(folder, `${folder} moved`);
  folder = `${folder} moved`;
  // The path is new to this process, so the answer has to come from something the recovery left in
  // the folder.
  assert.equal(await takeRecovery(folder), '2024-01-05T10:00:00.000Z');
  assert.equal(await takeRecovery(folder), undefined);
});

test('a film damaged while it is open is whole again with the next save', async () => {
  await saveProject(folder, film('backed up'));
  // This second save puts `backed up` into a backup. If the damage below were mended from there,
  // the film would come back with the older name.
  await saveProject(folder, film('saved last'));
  const page = await loadProject(folder);
  writeFileSync(file(), '{"acts": [');
  // The revision dates from before the damage, yet the save is accepted, for no newer film has
  // taken its place.
  assert.ok((await saveProject(folder, { ...page, subtitle: 'on' }, page._rev)).ok);
  assert.deepEqual([onDisk().name, onDisk().subtitle], ['saved last', 'on']);
  const aside = names().find((name) => name.includes('.corrupt-'));
  assert.equal(readFileSync(join(folder, aside!), 'utf8'), '{"acts": [');
});

test('a film that comes back from a backup made before it had an id keeps its id', async () => {
  // `JSON.stringify` leaves out undefined, so the file has no id at all.
  writeFileSync(file(), JSON.stringify({ ...film('old'), id: undefined }));
  const { id } = await openFilm(folder);
  assert.ok(id);
  writeFileSync(file(), '{');
  // Reading a film without an id makes a new one each time, so an equal id shows that the first
  // was kept and carried over to the recovered film.
  assert.equal((await openFilm(folder)).id, id);
  await releaseLock(folder);
});

test('a film that another program is just writing is neither damaged nor lost', async () => {
  await saveProject(folder, film('backed up'));
  // Leaves the file half written or missing and completes it 100 ms later. A reading that begins
  // in between has to wait for the whole film instead of reporting damage.
  const writeSlowly = (name: string, half?: string): void => {
    if (half) writeFileSync(file(), half);
    else rmSync(file());
    setTimeout(writeFileSync, 100, file(), JSON.stringify(film(name)));
  };
  writeSlowly('written in place', '{"acts": [');
  const page = await loadProject(folder);
  assert.equal(page.name, 'written in place');
  writeSlowly('taken away first');
  assert.equal((await loadProject(folder)).name, 'taken away first');
  const { _rev } = await loadProject(folder);
  writeSlowly('while a page saves', '{"acts": [');
  // The revision belongs to the film before the slow write, so the save is stale once that write
  // is complete. Only the keys are compared, which leaves the wording of the error open.
  assert.deepEqual(Object.keys(await saveProject(folder, page, _rev)), ['ok', 'error', 'stale']);
  // No backup folder and no copy put aside: the half-written file was not treated as damaged.
  assert.deepEqual([onDisk().name, names()], ['while a page saves', ['zolt-project.json']]);
});

test('a film of a newer version is refused and left alone', async () => {
  const content = JSON.stringify({ schemaVersion: 5 });
  writeFileSync(file(), content);
  // This backup would open, but it must not be used: a newer format is no damage, and the older
  // film would take the place of newer work.
  const backup = putBackup('2024-01-01', film('old'));
  await assert.rejects(loadProject(folder), /newer version of ZEMRO \(project format 5, this build reads 4\)/);
  await assert.rejects(changeProject(folder, () => undefined), /newer version/);
  assert.equal(readFileSync(file(), 'utf8'), content);
  assert.deepEqual(backups(), [backup]);
});

test('a folder whose film is lost and whose backups do not open is no new film', async () => {
  putBackup('2024-01-01', { schemaVersion: 5 });
  // The reason why the backup does not open is passed on, instead of an empty film being shown.
  await assert.rejects(loadProject(folder), /newer version/);
  assert.deepEqual(names(), ['.zemro-backups']);
});

test('a file saved with a byte-order mark opens', async () => {
  // `JSON.parse` refuses the mark, so it has to be removed first. The title stands under `project`
  // here and is taken as the name.
  writeFileSync(file(), `\uFEFF${JSON.stringify({ project: 'By hand' })}`);
  assert.equal((await loadProject(folder)).name, 'By hand');
  // The card reads the bytes by a way of its own, so it has to cope with the mark separately.
  assert.equal((await getDisplayInfo(folder)).name, 'By hand');
});

test('backups are taken once a minute, before big losses and before outside work is replaced', async () => {
  // Only `Date` is mocked; real timers and the disk go on working while the test moves the clock.
  mock.timers.enable({ apis: ['Date'], now: Date.parse('2024-05-01T10:00:00Z') });
  try {
    // Counts names that end right after the stamp; copies with a reason in their name are left
    // out.
    const plain = (): number => backups().filter((name) => /Z\.json$/.test(name)).length;
    const kept = (): string[] => backups().map((name) => (JSON.parse(readFileSync(join(folder, '.zemro-backups', name), 'utf8')) as Project).name);
    await saveProject(folder, film('A', 10));
    assert.equal(plain(), 0, 'there was nothing to back up');
    await saveProject(folder, film('B', 10));
    assert.equal(plain(), 1);
    // The last backup was made at 10:00:00. At 10:00:30 the minute is not over and C adds none; at
    // 10:01:00 D adds the second.
    mock.timers.tick(30_000);
    await saveProject(folder, film('C', 10));
    assert.equal(plain(), 1);
    mock.timers.tick(30_000);
    await saveProject(folder, film('D', 10));
    assert.equal(plain(), 2);

    writeFileSync(file(), JSON.stringify(film('outside', 10)));
    // No time has passed since the last backup, but the content came from outside, so it is copied
    // before E replaces it.
    await saveProject(folder, film('E', 10));
    assert.equal(plain(), 3);
    assert.ok(kept().includes('outside'));

    // The save in 2031 leaves a backup stamped in the future. Back in 2024 that stamp must not
    // hold off the next backup, so the count goes from 3 to 5.
    mock.timers.setTime(Date.parse('2031-05-01T10:00:00Z'));
    await saveProject(folder, film('while the clock is ahead', 10));
    mock.timers.setTime(Date.parse('2024-05-01T10:01:30Z'));
    await saveProject(folder, film('right again', 10));
    assert.equal(plain(), 5);

    const deleteOne = (): Promise<void> => changeProject(folder, ({ acts }) => void acts[0]!.layers[0]!.shots.pop());
    // The clock stands still, so it is the loss of a shot that calls for a copy. The second
    // deletion in a row adds no other: 5 becomes 6, not 7.
    await deleteOne();
    await deleteOne();
    assert.equal(plain(), 6, 'one copy of everything that a tool deletes in a row');
    await saveProject(folder, film('whole again', 10));
    // There are still 10 shots, but one id is gone; counting the shots alone would miss this loss.
    await changeProject(folder, ({ acts }) => void (acts[0]!.layers[0]!.shots[0]!.id = 'another in its place'));
    assert.ok(kept().includes('whole again'), 'a copy also of what a tool replaces');

    await saveProject(folder, bigFilm({ shots: 10, history: 0 }));
    await saveProject(folder, film('F', 4));
    await saveProject(folder, film('G', 2));
    await saveProject(folder, film('H', 0));
    // The names give the shots before and after: 10 to 10 for a loss that the number does not
    // show, then 10 to 4 and 2 to 0. The step from 4 to 2 leaves no such copy.
    const drops = backups().map((name) => /-(drop-.*)\.json$/.exec(name)?.[1]).filter(Boolean).sort();
    assert.deepEqual(drops, ['drop-10to10', 'drop-10to4', 'drop-2to0']);
  } finally {
    // Runs after a failed check too, so that later tests get the real clock back.
    mock.timers.reset();
  }
});

test('backups thin out with age', () => {
  const at = (time: number): string => `zolt-project-${new Date(time).toISOString().replace(/[:.]/g, '-')}.json`;
  // One minute before the full hour, so six backups a minute apart, 10:59 back to 10:54, share one
  // hour.
  const start = Date.parse('2024-05-20T10:59:00Z');
  const every = (ms: number, count: number): string[] =>
    Array.from({ length: count }, (_, index) => at(start - index * ms));
  // The newest five stay. The sixth falls in an hour and a day that the newest already stands for,
  // so it goes.
  assert.deepEqual(outdatedBackups(every(60_000, 6)), [at(start - 5 * 60_000)]);
  // A day apart, each is the first of its hour, so the twelve hourly places reach furthest, beyond
  // the five recent and seven daily ones. The thirteenth and older go.
  assert.deepEqual(outdatedBackups(every(86_400_000, 20)), every(86_400_000, 20).slice(12));
  const ahead = at(start + 9 * 86_400_000);
  // Twelve daily backups fill all hourly places, so the one from the future, ranked last, goes.
  // With eleven it gets the twelfth place and stays.
  const full = every(86_400_000, 12);
  assert.deepEqual(outdatedBackups([...full, ahead], start), [ahead], 'whatever a wrong clock made takes no place of the newest');
  assert.deepEqual(outdatedBackups([...full.slice(1), ahead], start), []);
  // These carry the oldest stamp possible here, 1970, and still stay: a reason after the stamp, or
  // no stamp at all, keeps a name out of the thinning.
  const old = at(0).replace('.json', '');
  const protectedCopies = [`${old}-drop-9to1.json`, `${old}-pre-restore.json`, 'notes.json'];
  assert.deepEqual(outdatedBackups([...every(60_000, 6), ...protectedCopies]), [at(start - 5 * 60_000)]);
});

test('a restored backup replaces the film, which is kept', async () => {
  const wanted = putBackup('2024-01-01', film('wanted'));
  const broken = putBackup('2024-01-02', '{"acts": 1}');
  // Its file time is earlier than its name says. The name decides, so it is listed first.
  const tie = putBackup('2024-01-03', film('tie'), '2024-01-02');
  assert.deepEqual((await listBackups(folder)).map(({ filename }) => filename), [tie, broken, wanted]);

  const now = film('now');
  await saveProject(folder, now);
  await assert.rejects(restoreBackup(folder, broken), /damaged and was not restored/);
  await assert.rejects(restoreBackup(folder, '../../zolt-project.json'), /Backup nicht gefunden/);
  // Ten minutes is old enough for a lock to count as stale, but restoring does not take it over by
  // itself.
  putLock(foreignLock(600_000));
  await assert.rejects(restoreBackup(folder, wanted), /another instance\. Reopen the project before restoring/);
  rmSync(join(folder, '.zemro-lock'));
  // Three refused attempts, for a damaged backup, an unknown one and a foreign lock, have left the
  // film as it was.
  assert.equal(onDisk().name, 'now');

  // The folder in front of the name is ignored; the backup is found by the last part.
  assert.equal((await restoreBackup(folder, `somewhere/${wanted}`)).name, 'wanted');
  assert.equal(onDisk().name, 'wanted');
  // The replaced film lies in a copy with a reason in its name, which thinning leaves alone.
  assert.equal(backups().filter((name) => name.endsWith('-pre-restore.json')).length, 1);
  await saveProject(folder, now);
  assert.equal(onDisk().name, 'now');
});

test('one running copy writes a folder, until it lets go or another takes over', async (t) => {
  // With the clock standing still, a lock dated 60,000 ms back is exactly 60 seconds old.
  t.mock.timers.enable({ apis: ['Date'], now: Date.now() });
  assert.deepEqual(await checkLock(folder), { ok: true });
  assert.ok(await acquireLock(folder));
  assert.ok(await acquireLock(folder), 'refreshing');
  assert.deepEqual(await checkLock(folder), { ok: true, own: true });
  await saveProject(folder, film('A'));
  await releaseLock(folder);
  assert.deepEqual(names(), ['zolt-project.json']);

  const lock = foreignLock(60_000);
  putLock(lock);
  assert.deepEqual(await checkLock(folder), { ok: false, conflict: lock, ageSeconds: 60 });
  assert.ok(!(await acquireLock(folder)));
  // Releasing leaves the lock of another copy in place, as the refused save after it shows.
  await releaseLock(folder);
  await assert.rejects(saveProject(folder, film('B')), /another instance\. Reopen the project before saving/);
  const old = foreignLock(301_000);
  putLock(old);
  // At 60 seconds a foreign lock is a conflict; at 301 it is only stale and the check passes. A
  // plain save still does not take it over.
  assert.deepEqual(await checkLock(folder), { ok: true, stale: old });
  await assert.rejects(saveProject(folder, film('B')), /belongs to another instance/);

  // The other copy has left the film, or has ended without a word.
  for (const leave of [() => rmSync(join(folder, '.zemro-lock')), () => putLock({ ...lock, pid: 2 ** 30, host: hostname() })]) {
    assert.ok(await acquireLock(folder, { force: true }));
    // The other copy takes over in its turn by putting its own lock in place of this one.
    putLock(lock);
    await assert.rejects(saveProject(folder, film('B')), /belongs to another instance/);
    // The lock is either gone or names a process on this very host that is not running, so its
    // holder can be seen to have ended.
    leave();
    // No force is needed now: the save goes through, and this copy holds the lock again.
    await saveProject(folder, film('B'));
    assert.deepEqual(await checkLock(folder), { ok: true, own: true });
  }

  // An empty lock file names no holder. It counts as stale, and only force takes it, since nothing
  // shows that its holder has ended.
  writeFileSync(join(folder, '.zemro-lock'), '');
  assert.deepEqual(await checkLock(folder), { ok: true, stale: { pid: null, ts: null, host: 'unknown' } });
  assert.ok(!(await acquireLock(folder)));
  assert.ok(await acquireLock(folder, { force: true }));
  assert.ok((await saveProject(folder, film('B'))).ok);
});
