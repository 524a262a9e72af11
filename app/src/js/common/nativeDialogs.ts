import { api } from './api.ts';

/** A native box can leave a field with its caret but without the keys. */
export const refocus = (): void => void api.refocus().catch(() => undefined);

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
