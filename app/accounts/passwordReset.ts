/*
 * Answers a forgotten password by mailing a temporary one through the relay and then storing it.
 * `forgotPassword` brings the address to one spelling and passes it to `reset`, which counts
 * mailed resets in `resets` and marks requests under way in `waiting`. The account is changed
 * after the relay has accepted the mail, so a refusal leaves the old password valid. Both records
 * live in memory and belong to one call of `passwordResetHandlers`.
 */
import { randomBytes } from 'node:crypto';
import { messageOf } from '../core/answers.ts';
import { textOrEmpty } from '../core/values.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import type { BuildSettings } from '../buildSettings.ts';
import type { Studio } from '../studio.ts';
import type { ResetReply } from './types.ts';

const HOUR_MS = 3_600_000;
const RESETS_AN_HOUR = 3;
const RELAY_LIMIT_MS = 20_000;
const ADDRESS = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

/** The same words whether or not the address is known, so that nobody can ask who has an account. */
const RESET_NEUTRAL: ResetReply = Object.freeze({
  ok: true,
  sent: true,
  message:
    'If an account with that email exists, a temporary password has been sent. Check your inbox (and spam), then log in and set a new password.',
});

const resetFailed = (supportAddress: string): ResetReply => ({
  ok: false,
  unavailable: true,
  message:
    'The reset email could not be sent right now — nothing was changed, and your old password still works. Try again later. ' +
    'On a shared install an admin can reset it on the Projects page → ADMIN → User Management' +
    `${supportAddress && `; otherwise write to ${supportAddress}`}.`,
});

/** Whether the relay took the temporary password to mail it. */
async function sendResetViaRelay(build: BuildSettings, email: string, code: string): Promise<boolean> {
  if (!build.mailRelay) return false;
  try {
    const answer = await fetch(`${build.mailRelay}/pw-reset`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${build.mailRelayToken}` },
      body: JSON.stringify({ email, code, ts: Date.now() }),
      // The password goes to the relay alone, not to wherever it points.
      redirect: 'manual',
      signal: AbortSignal.timeout(RELAY_LIMIT_MS),
    });
    // `fetch` rejects on a lost connection or the timeout, but not on an error status. `ok` holds
    // for 200 to 299, so a redirect, which is not followed, counts as a refusal.
    return answer.ok;
  } catch (error) {
    console.warn(`The mail relay could not be reached: ${messageOf(error)}`);
    return false;
  }
}

export function passwordResetHandlers({ build, database }: Studio): Handlers<'forgotPassword'> {
  /** When the resets that were mailed to an address had been asked for. */
  const resets = new Map<string, number[]>();
  const waiting = new Set<string>();

  async function reset(address: string): Promise<ResetReply> {
    const now = Date.now();
    const recent = (resets.get(address) ?? []).filter((time) => now - time < HOUR_MS);
    // No `await` may come between this check and `waiting.add`: two requests at once would both
    // pass and mail two passwords, of which the later one stored would win.
    if (!ADDRESS.test(address) || recent.length >= RESETS_AN_HOUR || waiting.has(address)) return RESET_NEUTRAL;
    const account = database.getUserByEmail(address);
    if (!account) return RESET_NEUTRAL;

    // Nine bytes make exactly twelve base64url characters, without padding.
    const password = randomBytes(9).toString('base64url');
    waiting.add(address);
    const accepted = await sendResetViaRelay(build, address, password);
    // A failed `fetch` comes back as false instead of throwing, so this line is still reached and
    // the address can be tried again.
    waiting.delete(address);
    if (!accepted) return resetFailed(build.supportAddress);
    // Times that have left the window are dropped here, so a list never holds more than three.
    resets.set(address, [...recent, now]);
    database.changePassword(account.id, password, true);
    return RESET_NEUTRAL;
  }

  return {
    forgotPassword: (email) =>
      reset(textOrEmpty(email).trim().toLowerCase()).catch((error: unknown) => {
        console.error(`A password reset failed: ${messageOf(error)}`);
        return RESET_NEUTRAL;
      }),
  };
}
