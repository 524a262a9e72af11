import { api } from './api.ts';

/**
 * A native box can leave a field with its caret but without the keys. While the user works in
 * another program, nothing here may call the window to the front.
 */
export function refocus(): void {
  if (document.hasFocus()) api.refocus().catch(() => undefined);
}

const { alert, confirm } = window;

window.alert = (message?: unknown) => {
  alert.call(window, message);
  refocus();
};

window.confirm = (message) => {
  const answer = confirm.call(window, message);
  refocus();
  return answer;
};
