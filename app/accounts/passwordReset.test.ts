import assert from 'node:assert/strict';
import { test, type TestContext } from 'node:test';
import { standIn } from '../../test/support/standIn.ts';
import { testStudio, type TestStudio } from '../../test/support/studio.ts';
import { BUILD_SETTINGS } from '../buildSettings.ts';
import { passwordResetHandlers } from './passwordReset.ts';

type Mail = { email: string; code: string; ts: number };

/** A relay that answers with `status`, and a studio in which Ann has an account. */
async function withRelay(t: TestContext): Promise<{
  studio: TestStudio;
  relay: { status: number; mails: Mail[] };
  ask: (email: string) => Promise<'neutral' | 'failed'>;
}> {
  const relay = { status: 202, mails: [] as Mail[] };
  const { address } = await standIn(t, ({ request, headers, body }) => {
    assert.deepEqual([request, headers.authorization], ['POST /mail/pw-reset', 'Bearer secret']);
    // Recorded before the status is answered, so a mail that the relay refuses counts in `mails`
    // too.
    relay.mails.push(JSON.parse(body) as Mail);
    return { status: relay.status, headers: { Location: '/elsewhere' } };
  });
  const studio = await testStudio(t, {
    build: { ...BUILD_SETTINGS, mailRelay: `${address}/mail`, mailRelayToken: 'secret', supportAddress: 'help@x.org' },
  });
  studio.database.createInitialAdmin('ann', 'password', 'Ann@x.org');
  const { forgotPassword } = passwordResetHandlers(studio);
  return {
    studio,
    relay,
    ask: async (email) => {
      const reply = await forgotPassword(email);
      assert.match(reply.message, reply.ok ? /^If an account with that email exists/ : /write to help@x\.org\.$/);
      return reply.ok ? 'neutral' : 'failed';
    },
  };
}

test('the mailed password signs in and must be replaced', async (t) => {
  const { studio, relay, ask } = await withRelay(t);
  // Two at once mail one password: a second would make the first useless.
  assert.deepEqual(await Promise.all([ask('  ANN@X.org '), ask('ann@x.org')]), ['neutral', 'neutral']);
  assert.equal(relay.mails.length, 1);
  const [mail] = relay.mails;
  assert.equal(mail?.email, 'ann@x.org');
  assert.match(mail.code, /^[\w-]{12}$/);
  assert.equal(studio.database.login('ann', 'password'), null);
  assert.equal(studio.database.login('ann', mail.code)?.mustChangePw, true);
});

test('unknown and malformed addresses get the same reply, and no mail', async (t) => {
  const { studio, relay, ask } = await withRelay(t);
  // This address has an account, so it is the missing dot that keeps it from a mail.
  studio.database.createUser('odd', 'password', 'user', 'odd@nodot');
  for (const address of ['bob@x.org', 'odd@nodot', 'a@b@x.org', 'a n@x.org', '@x.org', 'a@.org', 'a@x.', '', undefined]) {
    assert.equal(await ask(address as string), 'neutral', address);
  }
  assert.equal(relay.mails.length, 0);
});

test('a relay that does not take the mail leaves the old password, and the attempt uncounted', async (t) => {
  const { studio, relay, ask } = await withRelay(t);
  // Four failures are one more than the hourly limit: had they counted, the last would get the
  // neutral reply and mail nothing. The 307 shows that a redirect is taken as a refusal.
  for (const status of [500, 403, 307, 500]) {
    relay.status = status;
    assert.equal(await ask('ann@x.org'), 'failed');
  }
  assert.equal(relay.mails.length, 4);
  assert.ok(studio.database.login('ann', 'password'));

  const silent = passwordResetHandlers({ ...studio, build: BUILD_SETTINGS });
  const reply = await silent.forgotPassword('ann@x.org');
  assert.match(reply.message, /User Management\.$/);
});

test('an address gets three mails in any hour', async (t) => {
  const { relay, ask } = await withRelay(t);
  t.mock.timers.enable({ apis: ['Date'], now: 0 });
  // The window slides: at 60 the mail of minute 0 is exactly an hour old and drops out, at 61
  // those of 20, 40 and 60 fill it, and at 80 the one of 20 makes room.
  const minutes: [number, number][] = [[0, 1], [20, 2], [40, 3], [59, 3], [60, 4], [61, 4], [80, 5]];
  for (const [minute, mails] of minutes) {
    t.mock.timers.setTime(minute * 60_000);
    assert.equal(await ask('ann@x.org'), 'neutral');
    assert.equal(relay.mails.length, mails, `minute ${minute}`);
  }
});
