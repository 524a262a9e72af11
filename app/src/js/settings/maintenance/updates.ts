/*
 * Checks for a newer version and shows the outcome in the status line. Both the check on request
 * and the notice that arrives through onUpdateStatus end in tell, which also keeps the address
 * that downloadUpdate opens later.
 */
import { messageOf } from '../../../../core/answers.ts';
import type { UpdateCheck } from '../../../../shell/types.ts';
import { api } from '../../common/api.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';

let address = '';

/**
 * A message without an address clears the former one and hides the button, so an old download
 * can't be opened under a newer message.
 */
function tell(message: string, downloadUrl = ''): void {
  byId('update-status').textContent = message;
  address = downloadUrl;
  byId('update-download').hidden = !downloadUrl;
}

function show(found: UpdateCheck): void {
  if ('disabled' in found) tell('Update checks are turned off in this build.');
  else if ('error' in found) tell(`✕ ${found.error}`);
  else if (found.available) tell(`↓ Update available: v${found.version} (you have v${found.currentVersion}).`, found.downloadUrl);
  else tell('✓ You are on the latest version.');
}

api.onUpdateStatus(({ version, downloadUrl }) => tell(`↓ Update available: v${version} — click Download.`, downloadUrl));

publish({
  async checkForUpdates() {
    tell('⏳ Checking…');
    await api.updateCheck().then(show, (error: unknown) => tell(`✕ ${messageOf(error)}`));
  },
  downloadUpdate: () => api.updateOpenDownload(address),
});
