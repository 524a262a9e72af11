const MOST = 3;
const ERROR_MS = 8000;
const NOTICE_MS = 2200;

/** Notices on screen, oldest first, each with what takes it away. */
const shown: (() => void)[] = [];

export const isErrorNotice = (message: string): boolean => /fehler|error|fail|[✕⚠]/i.test(message);

function container(): Element {
  const found = document.querySelector('.toasts');
  if (found) return found;
  const made = document.createElement('div');
  made.className = 'toasts';
  made.setAttribute('role', 'status');
  document.body.append(made);
  return made;
}

export function clearToasts(): void {
  for (const drop of [...shown]) drop();
}

/** Tells the user something in passing; a duration of 0 means the usual one. */
export function toast(message: string, durationMs = 0): void {
  const isError = isErrorNotice(message);
  while (shown.length >= MOST) shown[0]!();
  const notice = document.createElement('div');
  notice.className = isError ? 'toast error' : 'toast';
  notice.textContent = message;
  container().append(notice);
  const drop = () => {
    clearTimeout(timer);
    shown.splice(shown.indexOf(drop), 1);
    notice.remove();
  };
  const timer = setTimeout(drop, durationMs || (isError ? ERROR_MS : NOTICE_MS));
  shown.push(drop);
}
