import './common/window.ts';
import { api } from './common/api.ts';
import { closeModalEasily, isModalOpen, modalData } from './common/dialog.ts';
import { byId } from './common/elements.ts';
import { publish } from './common/operations.ts';
import { closeEula, openEula } from './login/agreement.ts';
import { closeForgot, openForgot, submitForgot } from './login/forgotten.ts';
import { doRegister, doSetup, switchToLogin, switchToRegister } from './login/newAccount.ts';
import { confirmMustChange } from './login/newPassword.ts';
import { doLogin, startupFlow } from './login/signIn.ts';

publish({
  openForgot, closeForgot, submitForgot, openEula, closeEula, switchToRegister, switchToLogin, confirmMustChange,
  doLogin, doSetup, doRegister,
});

closeModalEasily((by) => modalData<{ closesBy: string[] }>().closesBy?.includes(by) ?? true);

document.addEventListener('keydown', ({ key, repeat, isComposing, target }) => {
  // A key or link in focus answers Enter itself; one held down must not run through every step.
  if (key !== 'Enter' || repeat || isComposing || (target as Element).closest('button, a')) return;
  const main = document.querySelector<HTMLElement>(isModalOpen() ? '#modal-ftr .accent' : '#sign-in:not([hidden]) .accent');
  main?.click();
});

byId('user').focus();
api.getAppVersion().then(
  (version) => version && (byId('version').textContent = `ZEMRO · v${version}`),
  () => undefined,
);
void startupFlow();
