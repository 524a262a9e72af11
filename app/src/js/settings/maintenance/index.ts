import { html, type Markup } from '../../../../core/escape.ts';
import { card, line, type Section } from '../section.ts';

const reach = (level: string, affects: string, note: string): Markup =>
  html`<p class="reach"><strong>${level}</strong> — affects: <code>${affects}</code><br>${note}</p>`;

const action = (caption: string, operation: string, argument = ''): Markup =>
  html`<div class="buttons"><button class="button danger" data-click="${operation}" data-a0="s:${argument}">${caption}</button></div>`;

export const maintenance: Section = {
  id: 'maintenance',
  label: 'Maintenance',
  icon: 'wrench',
  words: 'maintenance reset logout clear api keys danger admin first-run reset all',
  title: 'Maintenance',
  line:
    'Sign out, reset credentials or wipe all user data on this device. Your project folders are NEVER affected by any of this — ' +
    'only login state and stored keys.',
  content: html`
    ${card(
      { title: 'Allow Self-Registration', icon: 'users', words: 'self registration create account login allow new users' },
      line('When enabled, anyone on this machine can make a regular account on the login screen. Otherwise only the admin can create accounts.'),
      html`<label class="tick">
        <input type="checkbox" id="self-registration" data-change="toggleSelfRegistration" data-a0="@t">
        Show the “Create Account” button on the login page
      </label>`,
    )}
    ${card(
      { title: 'Sign Out & Forget Saved Login', icon: 'user', words: 'sign out logout forget credentials remember' },
      line('Logs you out and removes the remembered sign-in saved on this machine.'),
      reach('Mild', 'credentials.bin', 'Accounts and API keys stay. Other users can still sign in.'),
      action('SIGN OUT & FORGET', 'signOutAndForget'),
    )}
    ${card(
      { title: 'Clear API Keys', icon: 'key', words: 'clear api keys anthropic atlas cloud delete' },
      line('Removes every stored provider key from this device: Anthropic, OpenAI, ElevenLabs and every image provider.'),
      reach('Medium', '*-key.bin', "Login and accounts stay. Useful if a key was leaked or you're handing the machine to someone else."),
      action('CLEAR KEYS', 'confirmReset', 'clearApiKeys'),
    )}
    ${card(
      { title: 'Full Reset (First-Run State)', icon: 'warn', words: 'full reset wipe everything factory restore first-run' },
      line(html`Wipes ALL user data on this device: users, sessions, API keys, project links. The app then restarts and asks for a new admin account.
        <strong>Your project folders and images stay intact</strong>; link them again on the projects page.`),
      reach('Severe', 'user data', 'Restarts the app.'),
      action('FULL RESET…', 'confirmReset', 'fullReset'),
    )}
    ${card(
      { title: 'Crash Logs', icon: 'doc', words: 'crash log errors diagnostics debug' },
      line(
        'If ZEMRO ever hits an unexpected error, it writes a log file to disk and keeps it for 30 days. ' +
          'Attach the most recent one when you report a bug.',
      ),
      html`<ul class="log" id="crash-logs"><li>Loading…</li></ul>
        <div class="buttons">
          <button class="button" data-click="loadCrashLogs">REFRESH</button>
          <button class="button" data-click="openCrashFolder">OPEN LOGS FOLDER</button>
        </div>`,
    )}
    ${card(
      { title: 'App Updates', icon: 'download', words: 'update check version new release download' },
      line('ZEMRO looks for a newer version when it starts. Updates are downloaded from the website and replace your ZEMRO folder.'),
      html`<p id="update-status" role="status">—</p>
        <div class="buttons">
          <button class="button" data-click="checkForUpdates">CHECK FOR UPDATES</button>
          <button class="button accent" id="update-download" data-click="downloadUpdate" hidden>DOWNLOAD UPDATE</button>
        </div>`,
    )}
    ${card(
      { title: 'Where do my projects live?', icon: 'folder' },
      line(html`Each in a folder of its own, as <code>zolt-project.json</code> plus its images, with backups in <code>.zemro-backups/</code>.
        Nothing here touches those folders. After a reset they come back through LINK FOLDER on the projects page.`),
    )}`,
};
