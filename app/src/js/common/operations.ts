import { valueAt } from '../../../core/values.ts';

type Operation = (...args: never[]) => unknown;

const published: Record<string, unknown> = {};

/** Lets markup call these operations by name; nothing else of a page can be reached from markup. */
export function publish(operations: Readonly<Record<string, Operation | Readonly<Record<string, Operation>>>>): void {
  for (const [name, operation] of Object.entries(operations)) {
    if (Object.hasOwn(published, name)) throw new Error(`Two operations of the page are named ${name}.`);
    published[name] = operation;
  }
}

/** The operation a control names, by a dotted path where it belongs to a published object. */
export function findOperation(name: string): ((...args: unknown[]) => unknown) | undefined {
  const found = valueAt(published, ...name.replace(/^window\./, '').split('.'));
  return typeof found === 'function' ? (found as (...args: unknown[]) => unknown) : undefined;
}

/** Calls an operation as a control would, for keys that do the same. */
export function callOperation(name: string, ...args: unknown[]): void {
  const operation = findOperation(name);
  if (operation) operation(...args);
  else console.warn('[keys] no operation is named', name);
}
