import { signal } from '../../core/signal.ts';
import type { Bought } from '../types.ts';

/** Told where an agent has bought something for a shot that is gone: the board may yet bring that back. */
export const boughtForGone = signal<{ folder: string; shotId: string; bought: Bought }>();
