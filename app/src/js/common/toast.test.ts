import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isErrorNotice, notice, tellUntilRead, toast } from './toast.ts';

type Notice = { textContent: string; className: string; remove(): void };

test('at most three notices show at once, and errors stay longer', (context) => {
  context.mock.timers.enable({ apis: ['setTimeout'] });
  const page: Notice[] = [];
  const container = { append: (notice: Notice) => page.push(notice) };
  const createElement = (): Notice => {
    const notice = { textContent: '', className: '', remove: () => void page.splice(page.indexOf(notice), 1) };
    return notice;
  };
  Object.assign(globalThis, { document: { querySelector: () => container, createElement } });
  const texts = () => page.map(({ textContent }) => textContent);

  for (const message of ['SAVE FAILED: disk full', '⚠ Not saved', 'Saved', 'THEME: Dark']) toast(message);
  toast('Sample installed', 5000);
  assert.deepEqual(texts(), ['Saved', 'THEME: Dark', 'Sample installed']);
  toast('Render-Fehler');
  context.mock.timers.tick(2200);
  assert.deepEqual(texts(), ['Sample installed', 'Render-Fehler']);
  context.mock.timers.tick(2800);
  assert.deepEqual(page.map(({ className }) => className), ['toast error']);
  context.mock.timers.tick(3000);
  assert.deepEqual(texts(), []);

  // What must not be missed waits for its reader, whatever else is told.
  const takeBack = tellUntilRead('⚠ Not kept');
  for (const message of ['1', '2', '3', '4']) toast(message);
  assert.deepEqual(texts(), ['⚠ Not kept', '2', '3', '4']);
  context.mock.timers.tick(600_000);
  assert.deepEqual(texts(), ['⚠ Not kept']);
  takeBack();

  // How the last step went takes no other news away.
  notice('Saved');
  toast('VIDEO FINISHED');
  notice('Renamed');
  assert.deepEqual(texts(), ['VIDEO FINISHED', 'Renamed']);
});

test('what went well is no error because of what it is called', () => {
  assert.ok(!isErrorNotice('✓ FILM FINISHED\n/films/The Failure.mp4'));
  assert.ok(isErrorNotice('✓ BATCH DONE — 2 ok, 1 failed'));
  assert.ok(isErrorNotice('EXPORT STOPPED\nError: disk full'));
});
