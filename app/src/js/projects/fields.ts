import { byId } from '../common/elements.ts';

/** What is typed or chosen in a field of the open dialog, without the blanks around it. */
export const fieldText = (id: string): string => byId<HTMLInputElement>(id).value.trim();
