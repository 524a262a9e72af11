import { html } from '../../../core/escape.ts';

const SHOWN_MS = 12_000;

type Failure = { message: string; source: string; line?: number; stack?: string };

/** Errors nobody has caught are shown, so that a user can tell what happened. The console reports them as well. */
function showError({ message, source, line = 0, stack = '' }: Failure): void {
  const box = document.createElement('div');
  box.className = 'js-error';
  box.setAttribute('role', 'alert');
  box.innerHTML = html`<strong>JS ERROR: ${message}</strong><br />Line ${line}: ${source}${stack && html`<pre>${stack}</pre>`}`.toString();
  document.body.append(box);
  setTimeout(() => box.remove(), SHOWN_MS);
}

const messageIn = (reason: unknown): string =>
  (reason instanceof Error && reason.message) || String(reason);

const stackIn = (reason: unknown): string => (reason instanceof Error && reason.stack) || '';

/** Shows what a rejected promise or a caught exception says. */
export const showReason = (reason: unknown, source: string): void =>
  showError({ message: messageIn(reason), source, stack: stackIn(reason) });

export function watchErrors(): void {
  window.addEventListener('error', ({ message, filename, lineno, error }) =>
    showError({ message, source: filename, line: lineno, stack: stackIn(error) }),
  );
  window.addEventListener('unhandledrejection', ({ reason }) => showReason(reason, 'promise'));
}
