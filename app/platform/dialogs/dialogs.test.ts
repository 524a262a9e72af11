/*
 * Tests the dialogs at three depths. Commands and answers are first compared as plain data,
 * without starting a program. The macOS script then runs in a node:vm context against a made-up
 * application. On Linux, shell scripts finally take the place of zenity and kdialog, so that a
 * question goes the whole way through real processes; those tests change PATH for the process and
 * put it back afterwards.
 */
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { runInNewContext } from 'node:vm';
import { when } from '../../../test/support/gate.ts';
import type { MessageQuestion } from './dialogs.ts';
import { kdialog, zenity } from './linux.ts';
import { osascript } from './macos.ts';
import type { DialogProgram, Question } from './program.ts';
import { systemDialogs, withEnding } from './systemDialogs.ts';
import { windowsDialogs } from './windows.ts';

const KINDS = [{ name: 'Images', extensions: ['png', 'mp4'] }, { name: 'All files', extensions: ['*'] }];
/**
 * The title looks like an option on purpose: it has to stay joined to "--title=".
 */
const FILES: Question = { ask: 'files', title: '-x', kinds: KINDS, startIn: '/film', several: true };
/**
 * A leading dash, a space and pattern characters in one question. The extension "a]*" becomes
 * "[aA]??" for zenity and "a??" for kdialog, since each character that could belong to a pattern
 * turns into "?".
 */
const SAVE: Question = { ask: 'save', title: 'Save', suggested: '/film/-a b.png', kinds: [{ name: 'Original', extensions: ['a]*'] }] };
const MESSAGE: MessageQuestion = {
  kind: 'warning',
  title: 'Not saved',
  message: 'C:\\new <b>',
  detail: 'Disk full',
  buttons: ['Try again', 'Close'],
};

test('Linux programs are asked with arguments that cannot be options or patterns', () => {
  // Zenity takes its values behind an equals sign, so a dash in front does no harm. Kdialog takes
  // the path as an argument of its own, which is why "--" has to come before it. Zenity's start
  // folder gets a slash at its end, "/film" becoming "/film/".
  const cases: [DialogProgram, Question, string[]][] = [
    [zenity, FILES, [
      '--title=-x', '--file-selection', '--separator=//', '--multiple', '--filename=/film/',
      '--file-filter=Images | *.[pP][nN][gG] *.[mM][pP]4', '--file-filter=All files | *',
    ]],
    [zenity, SAVE, [
      '--title=Save', '--file-selection', '--separator=//', '--save', '--confirm-overwrite',
      '--filename=/film/-a b.png', '--file-filter=Original | *.[aA]??',
    ]],
    [zenity, { ask: 'message', ...MESSAGE }, [
      '--title=Not saved', '--warning', '--no-markup', '--text=C:\\new <b>\n\nDisk full', '--ok-label=Try again', '--extra-button=Close',
    ]],
    [kdialog, FILES, [
      '--title=-x', '--getopenurl', '--multiple', '--separate-output', '--', '/film', 'Images (*.png *.mp4)\nAll files (*)',
    ]],
    [kdialog, SAVE, ['--title=Save', '--getsavefilename', '--', '/film/-a b.png', 'Original (*.a??)']],
    [kdialog, { ask: 'message', ...MESSAGE }, [
      '--title=Not saved', '--yes-label=Try again', '--no-label=Close', '--warningyesno=<qt>C:\\\\new &lt;b&gt;<br><br>Disk full</qt>',
    ]],
  ];
  for (const [program, question, args] of cases) assert.deepEqual(program.command(question).args, args);
});

test('answers of Linux programs are read whatever the files are called', () => {
  const message: Question = { ask: 'message', ...MESSAGE };
  // Each row holds the exit code, the output and the expected answer, where null means that
  // reading must fail. Only the last line break is the program's: of the two after "break ", one
  // belongs to the file's name. Kdialog's addresses are decoded, "%23" to "#", but a plain path
  // from its save dialog keeps its "%25".
  const cases: [DialogProgram, Question, number | null, string, string[] | null][] = [
    [zenity, FILES, 0, '/f/-ä "b".png///f/line\nbreak \n\n', ['/f/-ä "b".png', '/f/line\nbreak \n']],
    [zenity, FILES, 10, '', []],
    [zenity, FILES, 1, '', null],
    [zenity, message, 0, '', []],
    [zenity, message, 10, 'Close\n', ['Close']],
    [kdialog, FILES, 0, 'file:///f/a ä%23%0Ab.png\nfile:///f/end \n', ['/f/a ä#\nb.png', '/f/end ']],
    [kdialog, SAVE, 0, '/f/100%25.png\n', ['/f/100%25.png']],
    [kdialog, FILES, 1, '', []],
    [kdialog, FILES, null, '', null],
    [kdialog, message, 0, '', []],
    [kdialog, message, 1, '', ['Close']],
    [kdialog, message, 2, '', []],
  ];
  for (const [program, question, code, output, expected] of cases) {
    const read = (): string[] => program.read({ code, output, errors: 'no display' }, question);
    if (expected) assert.deepEqual(read(), expected);
    else assert.throws(read, /no display/);
  }
});

test('a name that was typed without its ending gets it', () => {
  const [film, still] = [['mp4'], ['png', 'jpg']].map((extensions) => [{ name: '', extensions }]);
  // A dot alone doesn't make an ending: "v1.2" still gets ".mp4". A known one in capitals stays,
  // and so does ".webp", though it isn't among the kinds offered. Of several, the first is added.
  const cases: [typed: string, kinds: typeof film, path: string][] = [
    ['/none/Film v1.2', film, '/none/Film v1.2.mp4'],
    ['/none/Film.MP4', film, '/none/Film.MP4'],
    ['/none/shot', still, '/none/shot.png'],
    ['/none/shot.webp', still, '/none/shot.webp'],
    ['/none/Dr. No', [{ name: 'All files', extensions: ['*'] }], '/none/Dr. No'],
  ];
  for (const [typed, kinds, path] of cases) assert.equal(withEnding(typed, kinds), path);
});

test('on macOS the script asks the system and reads its answer', () => {
  const calls: unknown[][] = [];
  const ask = (question: Question, answer: () => unknown): string[] => {
    const command = (name: string) => (...args: unknown[]) => {
      // Objects made inside the vm context have other prototypes than those here, and a strict
      // comparison would tell them apart. The way through JSON makes them anew.
      calls.push([name, ...(JSON.parse(JSON.stringify(args)) as unknown[])]);
      return answer();
    };
    const app = Object.fromEntries(['chooseFile', 'chooseFileName', 'displayAlert'].map((name) => [name, command(name)]));
    const { args } = osascript.command(question);
    const context = { Application: { currentApplication: () => ({ ...app, activate() {} }) }, Path: (path: string) => ({ path }), given: [args.at(-1)] };
    // The last argument is the question's data and the one before it the script, whose run
    // function receives the data in a list.
    const output = String(runInNewContext(`${args.at(-2)}; run(given)`, context));
    return osascript.read({ code: 0, output: `${output}\n`, errors: '' }, question);
  };
  const fail = (errorNumber: number) => () => {
    throw Object.assign(new Error('no'), { errorNumber });
  };
  assert.deepEqual(ask({ ...FILES, kinds: KINDS.slice(0, 1) }, () => ['/f/a\n"ä".png', '/f/b']), ['/f/a\n"ä".png', '/f/b']);
  assert.deepEqual(ask(SAVE, () => '/f/a'), ['/f/a']);
  assert.deepEqual(ask({ ask: 'message', ...MESSAGE }, () => ({ buttonReturned: 'Close' })), ['Close']);
  // Error -128 is how macOS reports a cancelled dialog, so it gives an empty answer; another
  // number has to fail.
  assert.deepEqual(ask(FILES, fail(-128)), []);
  assert.throws(() => ask(FILES, fail(-1)));
  // The failing calls were recorded too, hence the slice. The alert gets its buttons in reverse
  // order, with the first of the question still the default.
  assert.deepEqual(calls.slice(0, 3), [
    ['chooseFile', { withPrompt: '-x', defaultLocation: { path: '/film' }, multipleSelectionsAllowed: true, ofType: ['png', 'mp4'] }],
    ['chooseFileName', { withPrompt: 'Save', defaultName: '-a b.png', defaultLocation: { path: '/film' } }],
    ['displayAlert', 'Not saved', { message: 'C:\\new <b>\n\nDisk full', as: 'warning', buttons: ['Close', 'Try again'], defaultButton: 'Try again' }],
  ]);
});

test('on Windows the question stays outside the script', () => {
  const { command } = windowsDialogs({});
  const save = command({ ...SAVE, suggested: "D:\\Film\\'; calc #.png", kinds: KINDS });
  // The quote and semicolon in the name would mean something to PowerShell, so the name may only
  // travel in the environment variable, as JSON.
  assert.ok(!save.args.join('\n').includes('calc'));
  assert.deepEqual(JSON.parse(save.env!.ZEMRO_GIVEN!), {
    title: 'Save',
    folder: 'D:\\Film',
    name: "'; calc #.png",
    filter: 'Images (*.png;*.mp4)|*.png;*.mp4|All files (*.*)|*.*',
  });
});

/** Stand-ins for the system's programs, in a folder where no others are found. */
async function programs(t: TestContext) {
  const folder = await mkdtemp(join(tmpdir(), 'zemro-dialogs-'));
  const path = process.env.PATH;
  t.after(() => {
    process.env.PATH = path;
    return rm(folder, { recursive: true });
  });
  const install = async (name: string, script: string): Promise<void> => {
    await writeFile(join(folder, name), `#!/bin/sh\n${script}\n`);
    await chmod(join(folder, name), 0o755);
  };
  // With PATH replaced, the scripts have to name /bin/sh and /bin/sleep in full; echo and exit are
  // built into the shell.
  process.env.PATH = folder;
  return { folder, install, dialogs: systemDialogs('linux', {}) };
}

test('a dialog that waits is dismissed by Stop and by the next question, and no other program asks again', { skip: process.platform !== 'linux' }, async (t) => {
  const { dialogs, folder, install } = await programs(t);
  const isShown = join(folder, 'shown');
  // A title with "Later" is answered at once. Any other question leaves a file as a sign that it
  // is up, then waits. Through exec the sleep takes over the shell's process, so killing the child
  // ends the sleep itself.
  await install('zenity', `case "$*" in *Later*) echo /later;; *) : > "${isShown}"; exec /bin/sleep 60;; esac`);
  // If a dismissed zenity were taken for a failed one, this answer would turn up in place of null.
  await install('kdialog', 'echo /asked-again');
  const waiting = async (): Promise<void> => {
    await when(() => existsSync(isShown));
    // Without this, the next wait would be met by the sign of the dialog before.
    await rm(isShown);
  };
  const first = dialogs.saveFile({ title: 'Film', suggested: 'a.mp4' });
  await waiting();
  // The second question has to end the first, which would otherwise sleep for a minute.
  assert.deepEqual(await Promise.all([dialogs.openFolder({ title: 'Later' }), first]), ['/later', null]);

  const stop = new AbortController();
  const stopped = dialogs.saveFile({ title: 'Film', suggested: 'a.mp4', signal: stop.signal });
  await waiting();
  stop.abort();
  assert.equal(await stopped, null);
});

test('where one dialog program fails the other one asks', { skip: process.platform !== 'linux' }, async (t) => {
  const { dialogs, folder, install } = await programs(t);
  await assert.rejects(dialogs.openFolder({ title: 'Film' }), /could not show the dialog "Film".*zenity or kdialog/);
  await install('zenity', 'echo "cannot open display" >&2; exit 1');
  await assert.rejects(dialogs.message(MESSAGE), /could not show/);
  // Ends with the code given in ZENITY_EXTRA, which is 10, and with 1 only if none was given.
  // "Close" is the second button, so the position is 1.
  await install('zenity', 'echo Close; exit "${ZENITY_EXTRA:-1}"');
  assert.equal(await dialogs.message(MESSAGE), 1, 'a second button is an answer');
  // Code 1 isn't the one zenity was given for dismissal, so kdialog is asked next. There the same
  // code means the second button of a message, and a dismissed dialog when saving.
  await install('zenity', 'exit 1');
  await install('kdialog', 'case "$*" in *getexisting*) echo /film;; *) exit 1;; esac');
  assert.equal(await dialogs.openFolder({ title: 'Film', startIn: '/gone' }), '/film');
  assert.equal(await dialogs.message(MESSAGE), 1);
  assert.equal(await dialogs.saveFile({ title: 'Save', suggested: 'a.png' }), null);

  await writeFile(join(folder, 'film.mp4'), 'an earlier film');
  // The typed "film" becomes "film.mp4", which is there already, so the path moves on to
  // "film_2.mp4" and the earlier film stays. "other.mp4" is free and is kept as typed.
  for (const [typed, saved] of [['film', 'film_2.mp4'], ['other.mp4', 'other.mp4']] as const) {
    await install('zenity', `echo "${join(folder, typed)}"`);
    const path = await dialogs.saveFile({ title: 'Save', suggested: 'a.mp4', kinds: [{ name: 'Film', extensions: ['mp4'] }] });
    assert.equal(path, join(folder, saved));
  }
});
