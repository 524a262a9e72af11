import type { Session } from '../../../accounts/types.ts';
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { mayLeaveFilm } from '../common/leavingFilm.ts';
import { publish } from '../common/operations.ts';
import { markWayBack } from '../common/wayBack.ts';
import { notice } from './notice.ts';

export function greet({ username }: Session): void {
  byId('user').textContent = `⬡ ${username.toUpperCase()}`;
}

async function goTo(page: 'create' | 'settings'): Promise<void> {
  const refused = await api.navigate(page);
  if (refused) notice(refused.error);
}

publish({
  openCreateMode: () => goTo('create'),
  openSettings() {
    markWayBack('projects');
    return goTo('settings');
  },
  async doLogout() {
    if (await mayLeaveFilm()) await api.logout();
  },
});
