import { html } from '../../../core/escape.ts';
import { api } from './api.ts';
import { publish } from './operations.ts';
import { readPreference, writePreference } from './preferences.ts';

/** Tells of a newer release until the user puts it off; the next release is told of again. */
const DISMISSED = 'zemro-update-dismissed';

const pill = document.createElement('aside');
pill.className = 'update-pill';

async function offerUpdate(): Promise<void> {
  const found = await api.updateCheck();
  if (!('available' in found) || !found.available || !found.downloadUrl) return;
  const { version, downloadUrl, notesUrl } = found;
  if (readPreference(DISMISSED) === version) return;
  pill.innerHTML = html`
    <span>⤓ New version available: <strong>v${version}</strong></span>
    ${notesUrl && html`<button class="link" data-click="openRelease" data-a0="s:${notesUrl}">What’s new</button>`}
    <button class="button accent" data-click="openRelease" data-a0="s:${downloadUrl}">DOWNLOAD</button>
    <button class="button quiet icon" data-click="putOffUpdate" data-a0="s:${version}" data-tip="Later" aria-label="Later">✕</button>
  `.toString();
  document.body.append(pill);
}

publish({
  openRelease: (address: string) => api.updateOpenDownload(address),
  putOffUpdate(version: string) {
    writePreference(DISMISSED, version);
    pill.remove();
  },
});

// Without an answer there is nothing to offer; the settings page tells why.
offerUpdate().catch(() => undefined);
