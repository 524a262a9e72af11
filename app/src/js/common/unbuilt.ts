import { notBuiltYet } from '../../../core/answers.ts';
import { publish } from './operations.ts';
import { toast } from './toast.ts';

const READING_MS = 5000;

/** Operations that controls of a page already name and the studio is still to learn. */
export const publishUnbuilt = (...names: string[]): void =>
  publish(Object.fromEntries(names.map((name) => [name, () => toast(notBuiltYet().error, READING_MS)])));
