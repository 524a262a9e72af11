import { clearToasts, toast } from '../common/toast.ts';

/** One at a time: each tells how the last step went, and the one before it is history. */
export function notice(message: string, durationMs?: number): void {
  clearToasts();
  toast(message, durationMs);
}
