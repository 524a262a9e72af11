import type { Handlers } from '../bridge/requests/index.ts';
import { listCutTemplates } from './cutting/cutTemplates.ts';
import { listStyleLooks } from './looks/promptStyles.ts';

/** The catalogues that pages offer as choices. */
export const catalogueHandlers: Handlers<'listCutTemplates' | 'listStyleLooks'> = {
  listCutTemplates: () => ({ ok: true, templates: listCutTemplates() }),
  listStyleLooks: () => ({ ok: true, looks: listStyleLooks() }),
};
