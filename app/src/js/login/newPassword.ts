/*
 * Makes whoever signed in with a temporary password choose a new one before the studio opens.
 * `enter` is the gate after each successful sign-in: it either leaves at once or opens a dialog
 * whose one button leads to `confirmMustChange`, which leaves when the password has been changed.
 */
import { answering } from '../../../core/answers.ts';
import { html } from '../../../core/escape.ts';
import { api } from '../common/api.ts';
import { openDialog } from '../common/dialog.ts';
import { byId } from '../common/elements.ts';
import { passwordFault } from './accountRules.ts';
import { leaveForStudio } from './leave.ts';

const say = (message: string): void => void (byId('new-password-error').textContent = message);

/** Holds whoever signed in with a temporary password until it is replaced. */
function showMustChange(): void {
  openDialog({
    title: 'SET A NEW PASSWORD',
    body: html`
      <p>You signed in with a <strong>temporary password</strong>. Choose a new one now.</p>
      <label class="field">
        <span>NEW PASSWORD <small>· AT LEAST 8 CHARACTERS</small></span>
        <input class="input" id="new-password" type="password" autocomplete="off" />
      </label>
      <label class="field">
        <span>REPEAT</span>
        <input class="input" id="new-password-repeat" type="password" autocomplete="off" />
      </label>
      <p class="error-text" id="new-password-error" role="alert"></p>`,
    footer: html`<button class="button accent" id="save-password" data-click="confirmMustChange">SAVE &amp; CONTINUE</button>`,
    // There is no way around it, and nothing behind it can be reached.
    closesBy: [],
  });
  // Takes the page behind out of reach of keyboard and mouse. Nothing here lifts this again, as
  // the way on is to leave the page.
  byId('fit').inert = true;
}

export async function confirmMustChange(): Promise<void> {
  const key = byId<HTMLButtonElement>('save-password');
  const password = byId<HTMLInputElement>('new-password').value;
  const fault = passwordFault(password, byId<HTMLInputElement>('new-password-repeat').value);
  // With no fault this empties the line, so an old complaint doesn't stand beside a new attempt.
  say(fault);
  if (fault) return;
  // Keeps a second click from sending the change again; it is set back below so that a refused
  // password can be followed by another.
  key.disabled = true;
  const answer = await answering(() => api.changeOwnPassword(password));
  if (answer.ok) await leaveForStudio();
  else say(answer.error || 'Could not set password.');
  key.disabled = false;
}

/** Lets somebody who has signed in go on. */
export async function enter({ mustChangePw }: { mustChangePw: boolean }): Promise<void> {
  if (mustChangePw) showMustChange();
  else await leaveForStudio();
}
