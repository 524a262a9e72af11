/*
 * Signs a user in, by hand through `doLogin` or with saved credentials when the page starts. Both
 * ways end in `enter`, which may still ask for a new password first.
 */
import { answering } from '../../../core/answers.ts';
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { offerRegistration, showSetup } from './newAccount.ts';
import { enter } from './newPassword.ts';

/**
 * Looked up once as the module loads, so the page has to hold these elements by then.
 */
const user = byId<HTMLInputElement>('user');
const password = byId<HTMLInputElement>('password');
const remember = byId<HTMLInputElement>('remember');
const key = byId<HTMLButtonElement>('sign-in-key');

const say = (message: string): void => void (byId('error').textContent = message);
const setLoginLabel = (caption: string): void => void (key.querySelector('span')!.textContent = caption);

export async function doLogin(): Promise<void> {
  const name = user.value.trim();
  // The name is trimmed, the password is not: one made of blanks gets past this check.
  if (!name || !password.value) return say('Fill in fields');
  setLoginLabel('CHECKING …');
  key.disabled = true;
  const answer = await answering(() => api.login(name, password.value, remember.checked));
  setLoginLabel('SIGN IN');
  key.disabled = false;
  say(answer.ok ? '' : answer.error || 'LOGIN FAILED');
  if (answer.ok) await enter(answer.user);
}

async function useSavedSignIn(): Promise<void> {
  const saved = await api.getSavedCreds();
  if (!saved) return;
  user.value = saved.username;
  // Ticked because this sign-in was remembered. A refusal unticks it below, so signing in by hand
  // is then remembered only if the user asks for it again.
  remember.checked = true;
  const answer = await api.loginWithSaved();
  if (answer.ok) return enter(answer.user);
  say(answer.error || 'Please sign in again.');
  remember.checked = false;
}

/** Finds out who is in front of the page: the first user ever, one who is remembered, or anybody. */
export async function startupFlow(): Promise<void> {
  // An error is only logged, which leaves the form there for signing in by hand.
  try {
    if (await api.isFirstRun()) return showSetup();
    // If the question itself fails, registration is just not offered, and the saved sign-in is
    // still tried.
    if (await api.canSelfRegister().catch(() => false)) offerRegistration();
    await useSavedSignIn();
  } catch (error) {
    console.error('startup error', error);
  }
}
