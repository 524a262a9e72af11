/*
 * Starts the sign-in page: it makes the operations named in the page's markup available, lets
 * Enter press the main key, shows the app's version and hands over to `startupFlow`, which picks
 * first account, saved sign-in or waiting for the user.
 */
import './common/window.ts';
import './common/agreement.ts';
import { api } from './common/api.ts';
import { closeDialogsByClick, pressMainButton, topDialog } from './common/dialog.ts';
import { byId } from './common/elements.ts';
import { publish } from './common/operations.ts';
import { closeForgot, openForgot, submitForgot } from './login/forgotten.ts';
import { doRegister, doSetup, switchToLogin, switchToRegister } from './login/newAccount.ts';
import { confirmMustChange } from './login/newPassword.ts';
import { doLogin, startupFlow } from './login/signIn.ts';

publish({
  openForgot, closeForgot, submitForgot, switchToRegister, switchToLogin, confirmMustChange,
  doLogin, doSetup, doRegister,
});

closeDialogsByClick();

document.addEventListener('keydown', ({ key, repeat, isComposing, target }) => {
  // A key or link in focus answers Enter itself; one held down must not run through every step.
  if (key !== 'Enter' || repeat || isComposing || (target as Element).closest('button, a')) return;
  // An open dialog comes first. While the account sheet hides `#sign-in`, the selector finds
  // nothing and Enter does nothing here; that sheet's fields name their own operation for Enter.
  if (topDialog()) pressMainButton();
  else document.querySelector<HTMLElement>('#sign-in:not([hidden]) .accent')?.click();
});

byId('user').focus();
api.getAppVersion().then(
  (version) => version && (byId('version').textContent = `ZEMRO · v${version}`),
  () => undefined,
);
void startupFlow();
