import './common/window.ts';
import { api } from './common/api.ts';
import { byId } from './common/elements.ts';
import { publish } from './common/operations.ts';
import { closeEula, openEula } from './login/agreement.ts';
import { closeDialog, shownDialog } from './login/dialog.ts';
import { closeForgot, openForgot, submitForgot } from './login/forgotten.ts';
import { doRegister, doSetup, switchToLogin, switchToRegister } from './login/newAccount.ts';
import { confirmMustChange } from './login/newPassword.ts';
import { doLogin, startupFlow } from './login/signIn.ts';

publish({
  openForgot, closeForgot, submitForgot, openEula, closeEula, switchToRegister, switchToLogin, confirmMustChange,
  doLogin, doSetup, doRegister,
});

function onEnter(): void {
  const dialog = shownDialog();
  if (dialog === 'password') void confirmMustChange();
  else if (dialog === 'reset') void submitForgot();
  else if (!dialog && !byId('sign-in').hidden) void doLogin();
}

document.addEventListener('keydown', (event) => {
  if (event.key === 'Escape' && shownDialog() && shownDialog() !== 'password') closeDialog();
  // A key or link in focus answers Enter itself; one held down must not run through every step.
  const answersItself = event.target instanceof Element && event.target.closest('button, a');
  if (event.key === 'Enter' && !event.repeat && !event.isComposing && !answersItself) onEnter();
});

byId('user').focus();
api.getAppVersion().then(
  (version) => version && (byId('version').textContent = `ZEMRO · v${version}`),
  () => undefined,
);
void startupFlow();
