/*
 * Checks how spending is limited, booked and announced, and how shots are picked for a paid run.
 * The purse tests need no provider: they pass `pay` small functions that succeed, fail, or send an
 * order to a local server that drops the connection. The price, key and scope tests run on the
 * real model catalogue, a test studio and small made-up films, so a changed price breaks the
 * figures here.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { test } from 'node:test';
import { filmOf } from '../../test/support/edits.ts';
import { testStudio } from '../../test/support/studio.ts';
import { sendOrder } from '../net/orders.ts';
import { UNSTOPPED, type Web } from '../net/web.ts';
import { CLOSED } from '../platform/secrets.ts';
import { boardShots } from '../project/boardOrder.ts';
import { saveProviderKey } from '../settings/keyVault.ts';
import { resolveScope, needsImage } from './scope.ts';
import { apiKeyFor, capFrom, createPurse, dryRunPlan, unitCostFor } from './spending.ts';

test('the cap is what the user wrote, or five dollars', () => {
  // `capFrom` itself asks only for a number of at least 0, which Infinity would pass, so that row
  // relies on `readNumber` not returning it. 0 must survive as 0, since it lifts the limit.
  const cases: [string | undefined, number][] = [
    [undefined, 5], ['', 5], ['  ', 5], ['abc', 5], ['3 dollars', 5], ['-1', 5], ['Infinity', 5], ['0', 0], [' 2.5 ', 2.5],
  ];
  for (const [setting, cap] of cases) assert.equal(capFrom(setting), cap, String(setting));
});

test('the cap stops the piece that would cross it, and no piece before', async () => {
  const purse = createPurse(0.12);
  // After two pieces, 0.12 - 0.08 comes out slightly below 0.04 in floating point. The third is
  // covered only thanks to the purse's tolerance of a millionth.
  for (let made = 0; made < 3; made++) {
    assert.ok(purse.covers(0.04), `piece ${made + 1}`);
    await purse.pay(0.04, async () => undefined);
  }
  assert.ok(!purse.covers(0.04));
  assert.ok(createPurse(0).covers(1e9));
});

test('an order counts once a service has taken it, also when its result is lost', async (t) => {
  const purse = createPurse(5);
  const lost = purse.pay(1, async (tell) => {
    tell({ phase: 'submitted' });
    throw new Error('lost');
  });
  await assert.rejects(lost);
  // No step was told and the error is a plain one, so nothing is booked and the sum stays at 1.
  await assert.rejects(purse.pay(1, async () => Promise.reject(new Error('refused'))));
  assert.equal(purse.spent, 1);

  // A service that never answers may have taken the order all the same.
  const silent = createServer((request) => request.socket.destroy()).listen(0, '127.0.0.1');
  t.after(() => silent.close());
  await once(silent, 'listening');
  const url = `http://127.0.0.1:${(silent.address() as AddressInfo).port}`;
  const web = { wait: async () => undefined } as unknown as Web;
  // `buy` passes no steps on here, so the booking depends on `mayBeBilled` recognising the error
  // alone.
  await assert.rejects(purse.pay(1, () => sendOrder(web, { method: 'POST', url, headers: {}, timeoutMs: 5000 }, {}, UNSTOPPED)), /may have arrived/);
  assert.equal(purse.spent, 2);
});

test('a plan names what services really charge, and what the user reads', () => {
  assert.equal(unitCostFor('image', 'seedream-v5-lite').cost, 0.032);
  assert.equal(unitCostFor('video', 'seedance-2-i2v', 10).cost, 2.4);
  assert.equal(unitCostFor('video', 'hailuo-2.3-pro-i2v', 10).cost, 2.94, 'it is told no length');
  // Plain objects inherit a property of this name, so a careless lookup by key would find
  // something.
  assert.throws(() => unitCostFor('image', 'constructor'), /zemro_list_models/);

  const film = filmOf(Array.from({ length: 55 }, (_, index) => ({ id: `s${index}`, code: index ? `S${index}` : '' })));
  const plan = dryRunPlan(createPurse(1), film, 'image', boardShots(film), { unit: 0.032 }, { model: 'm' });
  // 55 × 0.032 = 1.76, above the cap of 1. All shots are counted but only 40 listed, and the
  // first, having no code, goes by its id.
  assert.deepEqual([plan.shots, plan.codes.length, plan.codes[0], plan.estCost, plan.withinCap], [55, 40, 's0', 1.76, false]);
  assert.match(plan.note, /~1.76 on 55 shot/);
});

test('keys behind a closed key store are not said to be missing', async (t) => {
  const studio = await testStudio(t);
  assert.throws(() => apiKeyFor(studio, 'image', 'seedream-v5-lite'), /^Error: No Atlas Cloud key configured/);
  saveProviderKey(studio, 'atlas', 'a-key');
  assert.equal(apiKeyFor(studio, 'image', 'seedream-v5-lite'), 'a-key');
  // The saved key stays; only the store is swapped.
  const closed = { ...studio, platform: { ...studio.platform, secrets: CLOSED } };
  assert.throws(() => apiKeyFor(closed, 'image', 'seedream-v5-lite'), /key store is closed/);
});

test('a scope is what is missing, everything, or ids', () => {
  const film = filmOf([{ id: 'a', code: 'S01', src: 'a.png' }, { id: 'b', code: 'S02' }]);
  const ids = (scope?: unknown): string[] => resolveScope(film, scope, needsImage).map(({ id }) => id);
  // Ids come back in film order, not as asked.
  assert.deepEqual([ids(), ids('all'), ids(['b', 'a'])], [['b'], ['a', 'b'], ['a', 'b']]);
  assert.throws(() => ids(['a', 'S02', 'x']), /^Error: Unknown shot id\(s\): S02, x\. .* not its code/);
});
