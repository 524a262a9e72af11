import assert from 'node:assert/strict';
import { test } from 'node:test';
import { dispatcher } from './dispatch.ts';
import { publish } from './operations.ts';

type Fake = { attributes: Record<string, string>; parent?: Element; value?: string; checked?: boolean };

const element = ({ attributes, parent, ...rest }: Fake): Element =>
  ({
    parentElement: parent ?? null,
    hasAttribute: (name: string) => name in attributes,
    getAttribute: (name: string) => attributes[name] ?? null,
    ...rest,
  }) as unknown as Element;

const event = (type: string, target: Element, key?: string, isComposing = false): Event =>
  Object.defineProperties(new Event(type, { cancelable: true }), { target: { value: target }, key: { value: key }, isComposing: { value: isComposing } });

let calls: unknown[][] = [];
const notices: string[] = [];
const { walk } = dispatcher((message) => notices.push(message));
publish({
  note: (...args: unknown[]) => void calls.push(args),
  refuse: () => false,
  breaks() {
    throw new Error('broken');
  },
  breaksLater: () => Promise.reject(new Error('broken')),
  desk: { note: (...args: unknown[]) => void calls.push(['desk', ...args]) },
});

const fire = (type: string, attributes: Record<string, string>, more: Partial<Fake> = {}, key?: string) => {
  calls = [];
  const target = element({ attributes, ...more });
  const fired = event(type, target, key);
  walk(target, fired);
  return { calls, fired, target };
};

test('arguments reach an operation as what they are written to be', () => {
  const cases: [Record<string, string>, unknown[]][] = [
    [{ 'data-a0': 's:n:1', 'data-a1': 'n:2.5', 'data-a2': 'plain' }, ['n:1', 2.5, 'plain']],
    [{ 'data-a0': 'n:', 'data-a1': 'n:many' }, [0, NaN]],
    [{ 'data-a0': 'b:true', 'data-a1': 'b:false', 'data-a2': 'b:null', 'data-a3': 'b:maybe' }, [true, false, null, 'maybe']],
    [{ 'data-a0': '@tv', 'data-a1': '@tc' }, ['typed', true]],
    [{ 'data-a0': 's:one', 'data-a2': 's:three' }, ['one']],
    [{ 'data-a0': 's:shared', 'data-a1': 's:second', 'data-click-a0': 's:own' }, ['own']],
    [{ 'data-a0': 's:shared', 'data-drop-a0': 's:other event' }, ['shared']],
  ];
  for (const [attributes, expected] of cases) {
    assert.deepEqual(fire('click', { 'data-click': 'note', ...attributes }, { value: 'typed', checked: true }).calls, [expected]);
  }
  const { calls: [[first, second] = []], fired, target } = fire('click', { 'data-click': 'note', 'data-a0': '@e', 'data-a1': '@t' });
  assert.ok(first === fired && second === target);
});

test('nested controls act from the inside out until one stops the event', () => {
  const outer = element({ attributes: { 'data-click': 'note', 'data-a0': 's:outer' } });
  const between = element({ attributes: {}, parent: outer });
  const inner = { 'data-click': 'note', 'data-a0': 's:inner' };
  assert.deepEqual(fire('click', inner, { parent: between }).calls, [['inner'], ['outer']]);
  assert.deepEqual(fire('click', { ...inner, 'data-stop': '' }, { parent: between }).calls, [['inner']]);
  assert.deepEqual(fire('click', { 'data-click': '', 'data-click-stop': '' }, { parent: between }).calls, []);
});

test('a control can keep to itself, to one key, and from the event’s usual effect', () => {
  const backdrop = element({ attributes: { 'data-click': 'note', 'data-self': '', 'data-prevent': '' } });
  const inside = fire('click', {}, { parent: backdrop });
  assert.deepEqual([inside.calls, inside.fired.defaultPrevented], [[], false]);

  const field = { 'data-keydown': 'note', 'data-key': 'Enter', 'data-prevent': '', 'data-stop': '' };
  const letter = fire('keydown', field, {}, 'a');
  assert.deepEqual([letter.calls, letter.fired.defaultPrevented, letter.fired.cancelBubble], [[], false, false]);
  const enter = fire('keydown', field, {}, 'Enter');
  assert.deepEqual([enter.calls, enter.fired.defaultPrevented, enter.fired.cancelBubble], [[[]], true, true]);
  calls = [];
  const typing = element({ attributes: field });
  walk(typing, event('keydown', typing, 'Enter', true));
  assert.deepEqual(calls, []);

  assert.equal(fire('click', { 'data-click': 'refuse' }).fired.defaultPrevented, true);
});

test('markup reaches what the page published and nothing else', (context) => {
  const warn = context.mock.method(console, 'warn', () => undefined);
  assert.deepEqual(fire('click', { 'data-click': 'desk.note', 'data-a0': 'n:1' }).calls, [['desk', 1]]);
  assert.deepEqual(fire('click', { 'data-click': 'window.desk.note' }).calls, [['desk']]);
  const unreachable = ['fetch', 'desk.missing.note', 'desk', 'constructor', 'note.constructor', 'desk.toString'];
  for (const name of unreachable) fire('click', { 'data-click': name, 'data-a0': 's:1' });
  assert.equal(warn.mock.callCount(), unreachable.length);
});

test('a control that fails is logged every time and shown to the user once', async (context) => {
  const log = context.mock.method(console, 'error', () => undefined);
  const outer = element({ attributes: { 'data-click': 'note' } });
  assert.equal(fire('click', { 'data-click': 'breaks' }, { parent: outer }).calls.length, 1);
  fire('click', { 'data-click': 'breaks' });
  fire('click', { 'data-click': 'breaksLater' });
  await new Promise(setImmediate);
  assert.equal(log.mock.callCount(), 3);
  assert.deepEqual(notices, ['breaks', 'breaksLater'].map(
    (name) => `⚠ Something went wrong in "${name}" — see the console for details.`,
  ));
});
