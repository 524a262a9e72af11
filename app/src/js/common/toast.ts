const MOST = 3;
const ERROR_MS = 8000;
const NOTICE_MS = 2200;

/** Notices on screen, oldest first, each with what takes it away. */
const shown: (() => void)[] = [];

/** Below what went well stands where it lies, and a film may be called "The Failure". */
export const isErrorNotice = (message: string): boolean => /fehler|error|fail|[✕⚠]/i.test(message.startsWith('✓') ? message.split('\n')[0]! : message);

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

type Notice = { element: HTMLElement; drop(): void };

/** Without a duration it stays until it is dropped, or makes room for newer ones. */
function show(message: string, durationMs?: number): Notice {
  while (shown.length >= MOST) shown[0]!();
  const element = document.createElement('div');
  element.className = isErrorNotice(message) ? 'toast error' : 'toast';
  element.textContent = message;
  container().append(element);
  const drop = () => {
    clearTimeout(timer);
    if (shown.includes(drop)) shown.splice(shown.indexOf(drop), 1);
    element.remove();
  };
  const timer = durationMs === undefined ? undefined : setTimeout(drop, durationMs);
  shown.push(drop);
  return { element, drop };
}

/** Tells the user something in passing; a duration of 0 means the usual one. */
export function toast(message: string, durationMs = 0): void {
  show(message, durationMs || (isErrorNotice(message) ? ERROR_MS : NOTICE_MS));
}

/** One notice about work in progress, which says what it was told last until the work ends. */
export function progressToast() {
  let notice: Notice | undefined;
  return {
    tell(message: string): void {
      if (notice?.element.isConnected) notice.element.textContent = message;
      else notice = show(message);
    },
    end: (): void => notice?.drop(),
  };
}
