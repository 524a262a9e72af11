/*
 * Shortly after this script loads, the app's version is compared with the one kept in the
 * preferences, and the releases newer than that are told in a dialog. The stored version moves on
 * when the dialog closes, or at once when there is nothing to tell.
 */
import { html } from '../../../core/escape.ts';
import { isNewer } from '../../../core/versions.ts';
import { api } from '../common/api.ts';
import { openDialog } from '../common/dialog.ts';
import { readPreference, writePreference } from '../common/preferences.ts';
import { WHATS_NEW } from './releases.ts';

const LAST_SEEN = 'zemro-last-seen-version';
/** The page comes first. */
const AFTER_MS = 600;

const release = ({ version, date, items }: (typeof WHATS_NEW)[number]) => html`
  <section class="release">
    <h3>VERSION ${version} · ${date}</h3>
    <dl>${items.map(({ icon, title, text }) => html`<dt><span>${icon}</span>${title}</dt><dd>${text}</dd>`)}</dl>
  </section>`;

/** After an update, once: what has changed since the user last saw it. */
async function tellWhatsNew(): Promise<void> {
  // With 0.9.0 stored and 1.0.0 running, the 1.0.0 entry is shown. A first start has nothing
  // stored, so its version is remembered without a dialog.
  const version = await api.getAppVersion();
  const lastSeen = readPreference(LAST_SEEN);
  if (!version || (lastSeen && !isNewer(version, lastSeen))) return;
  const remember = (): void => writePreference(LAST_SEEN, version);
  const news = lastSeen ? WHATS_NEW.filter((entry) => isNewer(entry.version, lastSeen)) : [];
  if (!news.length) return remember();
  openDialog({
    title: `✨ You've been upgraded to v${version}`,
    body: html`<p>Here's what's landed since you last opened ZEMRO.</p>${news.map(release)}`,
    footer: html`<button class="button accent" data-click="closeDialog" autofocus>GOT IT</button>`,
    closesBy: ['escape'],
    onClose: remember,
  });
}

setTimeout(() => void tellWhatsNew().catch(() => undefined), AFTER_MS);
