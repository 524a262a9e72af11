/*
 * Asks for an email address in a dialog and has the main process send a temporary password.
 * `openForgot` builds the form, `submitForgot` sends it and then turns the same dialog into the
 * result, so asking and answer share one window.
 */
import { SUPPORT_ADDRESS } from '../../../buildSettings.ts';
import { html, type Markup } from '../../../core/escape.ts';
import { api } from '../common/api.ts';
import { closeDialog, openDialog, topDialog } from '../common/dialog.ts';
import { byId } from '../common/elements.ts';

/**
 * Stands in for the answer when the call itself fails; it carries `unavailable`, so it takes the
 * same branch as a reset that can't be had.
 */
const NOT_STARTED = {
  unavailable: true,
  message: 'The reset could not be started. Close this window and try again.',
};

export function openForgot(): void {
  openDialog({
    title: 'RESET PASSWORD',
    body: html`
      <p>
        Enter your registered email address. If an account exists, we'll email you a temporary password — log in with
        it, then set a new one.
      </p>
      <label class="field">
        <span>Email address</span>
        <input class="input" id="reset-email" type="email" placeholder="name@example.com" />
      </label>
      <p class="error-text" id="reset-error" role="alert"></p>`,
    footer: html`
      <button class="button" data-click="closeForgot">Cancel</button>
      <button class="button accent" id="send-reset" data-click="submitForgot">SEND RESET</button>`,
  });
}

export const closeForgot = closeDialog;

/** What to do when no mail arrives. */
const helpNote = (): Markup => html`
  <p class="quiet">
    No email? Check spam. If you set up ZEMRO without an email — or you're offline — an admin can reset it on the
    <strong>Projects page → ADMIN → User Management</strong
    >${SUPPORT_ADDRESS && html`, or write to <strong>${SUPPORT_ADDRESS}</strong>`}.
  </p>`;

export async function submitForgot(): Promise<void> {
  // Fetched before the wait, so that the result lands in this dialog even if another one lies on
  // top by then.
  const dialog = topDialog()!;
  const field = byId<HTMLInputElement>('reset-email');
  const key = byId<HTMLButtonElement>('send-reset');
  const address = field.value.trim();
  // The same line takes an earlier complaint away once there is an address.
  byId('reset-error').textContent = address ? '' : 'Email address missing';
  if (!address) return;
  // Neither caption nor `disabled` is set back: the update below replaces the footer, key and all.
  key.textContent = 'SENDING…';
  key.disabled = true;
  const outcome = await api.forgotPassword(address).catch(() => NOT_STARTED);
  // That the field is there decides, not what it holds. Without it the result reads as sent, and
  // the note about missing mail is added.
  const unavailable = 'unavailable' in outcome;
  dialog.update({
    body: html`
      <h3 class="${unavailable ? 'not-sent' : 'sent'}">${unavailable ? '⚠ NOT AVAILABLE' : '✓ CHECK YOUR EMAIL'}</h3>
      <p>${outcome.message || 'If an account with that email exists, a temporary password has been sent.'}</p>
      ${!unavailable && helpNote()}`,
    footer: html`<button class="button accent" data-click="closeForgot" autofocus>OK</button>`,
  });
}
