import { SUPPORT_ADDRESS } from '../../../../buildSettings.ts';
import { html } from '../../../../core/escape.ts';
import { api } from '../../common/api.ts';
import { byId } from '../../common/elements.ts';
import { card, line, outsideLink, type Section } from '../section.ts';
import { LEGAL_TEXTS } from './legal.ts';

const versionLine = (version: string): string => `Version ${version} · Indie Filmmaking Toolkit`;

export const about: Section = {
  id: 'about',
  label: 'About',
  icon: 'info',
  words: 'about version zemro info license',
  title: 'About',
  line: 'ZEMRO — Indie filmmaking toolkit.',
  content: html`
    <header class="product">
      <span class="mark"></span>
      <div><strong>ZEMRO</strong><p id="version">${versionLine('—')}</p></div>
    </header>
    ${card(
      { title: 'Features' },
      line(
        'From a script to a storyboard, from there to pictures, clips and voices, and on the timeline to the finished film. ' +
          'Every film is one folder on your disk.',
      ),
    )}
    ${card({ title: 'License' }, line('What you make with ZEMRO is yours. The terms stand in the license agreement below.'))}
    ${card(
      { title: 'Trademarks & Third-Party Services', words: 'trademark marken anthropic claude atlas cloud third party' },
      line(
        'Names of outside services and their models belong to their owners. ZEMRO calls these services with your own keys and is not affiliated with any of them.',
      ),
      line(html`What you may make with Claude stands in Anthropic's ${outsideLink('https://www.anthropic.com/legal/aup', 'usage policy')}.`),
    )}
    ${card(
      { title: 'Report a Bug / Contact Support', words: 'bug report support contact help email feedback issue' },
      line('Hit a problem? Send a short description plus the latest crash log (if any) — opens your default email client with everything pre-filled.'),
      html`<div class="buttons start">
        <button class="button accent" data-click="sendBugReport">REPORT A BUG</button>
        <button class="button" data-click="openCrashFolder">VIEW CRASH LOGS</button>
      </div>
      ${SUPPORT_ADDRESS && html`<small>Default support address: ${SUPPORT_ADDRESS}</small>`}`,
    )}
    ${card(
      { title: 'Legal', words: 'impressum legal disclosure tmg pflicht imprint agb widerruf widerrufsbelehrung datenschutz' },
      line('The texts of whoever distributes this build: legal disclosure, privacy policy, terms and right of withdrawal. And the license agreement.'),
      html`<div class="buttons start">
        ${Object.keys(LEGAL_TEXTS).map((name) => html`<button class="button" data-click="openLegal" data-a0="s:${name}">${name}</button>`)}
        <button class="button" data-click="openEula">EULA</button>
      </div>`,
    )}`,
};

export async function showVersion(): Promise<void> {
  const version = await api.getAppVersion();
  if (version) byId('version').textContent = versionLine(version);
}
