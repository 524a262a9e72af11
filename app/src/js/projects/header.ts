/*
 * Shows who is signed in and publishes the ways out of the project page.
 */
import type { Session } from '../../../accounts/types.ts';
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { mayLeaveFilm } from '../common/leavingFilm.ts';
import { publish } from '../common/operations.ts';
import { markWayBack } from '../common/wayBack.ts';

export function greet({ username }: Session): void {
  byId('user').textContent = `⬡ ${username.toUpperCase()}`;
}

publish({
  openCreateMode: () => api.navigate('create'),
  openSettings() {
    // Noted before navigating, as this page is then left.
    markWayBack('projects');
    return api.navigate('settings');
  },
  async doLogout() {
    // Logging out waits for mayLeaveFilm and is dropped if that says no.
    if (await mayLeaveFilm()) await api.logout();
  },
});
